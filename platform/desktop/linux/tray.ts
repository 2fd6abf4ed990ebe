/*
 * Puts an icon with a menu into the desktop's panel and notices when the panel goes.
 * `createTrayHost` keeps one watch on the panel, started by the first listener or the first
 * `create`, and tells its listeners only changes of availability. `create` gives each item a bus
 * connection of its own, on which `createItem` exports menu and item, takes a name and registers
 * it with the watcher. When the panel goes, the item closes its connection and tells its `onLost`
 * listeners; it doesn't come back by itself.
 */
import type { MessageBus } from 'dbus-native';
import type { Stop } from '#shared/emitter.ts';
import type { Tray, TrayHost } from '../desktop.ts';
import { type Buses, call, onOwnerChanged, onSignal, readProperty } from './bus.ts';
import { readIcon } from './icon.ts';

/** The tray of panels that speak StatusNotifierItem: KDE, GNOME with its extension, Cinnamon, Xfce and others. */

const WATCHER = {
  destination: 'org.kde.StatusNotifierWatcher',
  path: '/StatusNotifierWatcher',
  interface: 'org.kde.StatusNotifierWatcher',
};
const ITEM_PATH = '/StatusNotifierItem';

/**
 * Shared by every host in this process, so two items never ask for the same bus name.
 */
let itemsMade = 0;

export function createTrayHost(buses: Buses): TrayHost {
  const listeners = new Set<(available: boolean) => void>();
  let watching: Promise<void> | null = null;
  let known = false;

  async function isAvailable(): Promise<boolean> {
    const bus = await buses.session();
    if (!bus) return false;
    // A watcher keeps the list of items; somebody must also draw them.
    return readProperty<boolean>(bus, WATCHER, 'IsStatusNotifierHostRegistered').then(
      (drawn) => drawn === true,
      () => false,
    );
  }

  function tell(now: boolean): void {
    if (now === known) return;
    known = now;
    for (const listener of [...listeners]) listener(now);
  }

  const look = async () => tell(await isAvailable());

  async function watch(): Promise<void> {
    const bus = await buses.session();
    if (!bus) return;
    await onOwnerChanged(bus, WATCHER.destination, (isPresent) => {
      // A panel that is back before anybody could look knows nothing of the items that the one before it had.
      if (!isPresent) tell(false);
      void look();
    });
    // Both signals lead to a fresh question: one host leaving doesn't mean that none is left.
    for (const member of ['StatusNotifierHostRegistered', 'StatusNotifierHostUnregistered']) {
      await onSignal(bus, { ...WATCHER, member }, look);
    }
    // Set without `tell`: the state at the start is no change, so listeners hear nothing of it.
    known = await isAvailable();
  }
  const watchOnce = () => {
    watching ??= watch().catch((error) => console.warn('[Tray] The panel is not watched:', error));
    return watching;
  };

  return {
    isAvailable,
    onAvailableChanged(listener) {
      listeners.add(listener);
      void watchOnce();
      return () => listeners.delete(listener);
    },
    async create({ icon, toolTip }) {
      // The watch comes first: while `known` is still false, `tell(false)` returns early, and a
      // new item would not learn that its panel is gone.
      await watchOnce();
      if (!(await isAvailable())) return null;
      const bus = await buses.separate();
      if (!bus) return null;
      try {
        return await createItem(bus, icon, toolTip, (listener) => {
          const whenGone = (available: boolean) => {
            if (!available) listener();
          };
          listeners.add(whenGone);
          return () => listeners.delete(whenGone);
        });
      } catch (error) {
        console.warn('[Tray] The panel refused the item:', error);
        // `createItem` adds its host listener last, so after a failure only the connection is left
        // to close.
        await bus.close();
        return null;
      }
    },
  };
}

async function createItem(
  bus: MessageBus,
  icon: string,
  toolTip: string,
  onHostGone: (listener: () => void) => Stop,
): Promise<Tray> {
  // At the top `dbus-native` is imported only as a type, so this module doesn't load it before an
  // item is made.
  const [{ default: dbus }, { exportTrayMenu, TRAY_MENU_PATH }] = await Promise.all([
    import('dbus-native'),
    import('./tray-menu.ts'),
  ]);
  const activated = new Set<() => void>();
  const lost = new Set<() => void>();
  const pixmap = pixmapOf(icon);
  let title = '';
  let gone = false;

  const activate = () => {
    for (const listener of [...activated]) listener();
  };
  const place = { x: 'i', y: 'i' };
  const item = dbus.defineInterface({
    name: 'org.kde.StatusNotifierItem',
    properties: {
      Category: { type: 's', access: 'read', value: 'ApplicationStatus' },
      Id: { type: 's', access: 'read', value: 'orvo' },
      Title: { type: 's', access: 'read', get: () => title || toolTip },
      Status: { type: 's', access: 'read', value: 'Active' },
      WindowId: { type: 'i', access: 'read', value: 0 },
      IconName: { type: 's', access: 'read', value: '' },
      IconPixmap: { type: 'a(iiay)', access: 'read', value: [pixmap] },
      OverlayIconName: { type: 's', access: 'read', value: '' },
      OverlayIconPixmap: { type: 'a(iiay)', access: 'read', value: [] },
      AttentionIconName: { type: 's', access: 'read', value: '' },
      AttentionIconPixmap: { type: 'a(iiay)', access: 'read', value: [] },
      ToolTip: { type: '(sa(iiay)ss)', access: 'read', value: ['', [], toolTip, ''] },
      ItemIsMenu: { type: 'b', access: 'read', value: false },
      Menu: { type: 'o', access: 'read', value: TRAY_MENU_PATH },
    },
    signals: { NewIcon: {}, NewToolTip: {}, NewTitle: {}, NewStatus: { args: { status: 's' } } },
    methods: {
      Activate: { in: place, handler: activate },
      SecondaryActivate: { in: place, handler: activate },
      ContextMenu: { in: place, handler: () => {} },
      Scroll: { in: { delta: 'i', orientation: 's' }, handler: () => {} },
    },
  });
  // Registering comes last, since the panel may read item and menu as soon as it hears the name.
  // The first item of process 4711 is called `org.kde.StatusNotifierItem-4711-1`.
  const menu = await exportTrayMenu(bus);
  await bus.export(ITEM_PATH, item);
  itemsMade += 1;
  const name = `org.kde.StatusNotifierItem-${process.pid}-${itemsMade}`;
  await bus.ownName(name);
  await call(bus, WATCHER, 'RegisterStatusNotifierItem', 's', name);

  // `remove` sets `gone` before its first `await`, so the listeners already find `setTitle` and
  // `setMenu` without effect.
  const stopWatching = onHostGone(() => {
    void remove();
    for (const listener of [...lost]) listener();
  });
  // Both `destroy` and a vanished panel lead here; a second call does nothing.
  async function remove(): Promise<void> {
    if (gone) return;
    gone = true;
    stopWatching();
    // The panel takes the item away when its name leaves the bus.
    await bus.close();
  }
  return {
    async setTitle(text) {
      if (gone) return;
      title = text;
      // The signal carries no text: the panel reads `Title` again, whose getter falls back to the
      // tool tip when the title is empty.
      item.emit.NewTitle?.();
    },
    async setMenu(items, onChoice) {
      if (!gone) menu.set(items, onChoice);
    },
    onActivated(listener) {
      activated.add(listener);
      return () => activated.delete(listener);
    },
    onLost(listener) {
      lost.add(listener);
      return () => lost.delete(listener);
    },
    destroy: remove,
  };
}

/** Width, height and the picture as ARGB, the highest byte first. */
function pixmapOf(file: string): [number, number, Buffer] {
  const [width = 0, height = 0, ...pixels] = readIcon(file);
  const bytes = Buffer.alloc(pixels.length * 4);
  // Pixel 2 starts at byte 8, and `0xff112233` is stored as ff 11 22 33, whatever the byte order
  // of the machine.
  for (const [index, pixel] of pixels.entries()) bytes.writeUInt32BE(pixel, index * 4);
  return [width, height, bytes];
}
