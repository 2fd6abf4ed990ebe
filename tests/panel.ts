/*
 * Plays the desktop's side of tray icons and notifications on the session bus, so that tests can
 * see and click what a program shows there. Programs call the two exported objects, which fill
 * `items` and `notifications`; the methods of the panel go the other way and call the program's
 * item and menu. Both arrays are live: entries vanish when a program leaves the bus or a
 * notification is closed.
 */
import dbus, { type MessageBus } from 'dbus-native';

/** A small panel of the tests' own: it keeps tray items and shows notifications, as the panels of desktops do. */
export interface Panel {
  /** Bus names of the tray items, in the order in which they came; a name leaves with its item. */
  readonly items: string[];
  readonly notifications: { id: number; title: string; body: string; actions: string[]; silent: boolean }[];
  read(item: string, property: string): Promise<unknown>;
  activate(item: string): Promise<void>;
  menu(item: string): Promise<PanelMenuEntry[]>;
  clickMenu(item: string, label: string): Promise<void>;
  clickNotification(id: number): void;
  stop(): Promise<void>;
}

export interface PanelMenuEntry {
  id: number;
  properties: Record<string, unknown>;
  children: PanelMenuEntry[];
}

/**
 * A menu entry as it comes over the bus, by position: id, properties, children. `[0, {}, [[1, {
 * label: 'Quit' }, []]]]` is a root with one entry.
 */
type Layout = [number, Record<string, unknown>, Layout[]];

export async function startPanel(options: { bodyMarkup?: boolean } = {}): Promise<Panel> {
  const bus: MessageBus = dbus.sessionBus();
  const items: string[] = [];
  const notifications: Panel['notifications'] = [];

  // Programs can read from this property that somebody shows tray items.
  const watcher = dbus.defineInterface({
    name: 'org.kde.StatusNotifierWatcher',
    properties: { IsStatusNotifierHostRegistered: { type: 'b', access: 'read', value: true } },
    methods: {
      RegisterStatusNotifierItem: {
        in: { service: 's' },
        // What is registered is used as a bus name later on, both to call the item and to notice
        // that it has left.
        handler: ({ service }) => void items.push(service),
      },
    },
  });
  // An unknown id is passed over, so a notification is reported as closed once at most. The reason
  // tells the program who closed it: 3 for its own call, 2 for the user.
  const closed = (id: number, reason: number) => {
    const index = notifications.findIndex((notification) => notification.id === id);
    if (index < 0) return;
    notifications.splice(index, 1);
    service.emit.NotificationClosed?.(id, reason);
  };
  let lastId = 0;
  const service = dbus.defineInterface({
    name: 'org.freedesktop.Notifications',
    signals: {
      ActionInvoked: { args: { id: 'u', action: 's' } },
      NotificationClosed: { args: { id: 'u', reason: 'u' } },
    },
    methods: {
      GetCapabilities: {
        out: { capabilities: 'as' },
        handler: () => ['actions', 'body', ...(options.bodyMarkup ? ['body-markup'] : [])],
      },
      CloseNotification: { in: { id: 'u' }, handler: ({ id }) => closed(id, 3) },
      Notify: {
        in: {
          program: 's',
          replaces: 'u',
          icon: 's',
          title: 's',
          body: 's',
          actions: 'as',
          hints: 'a{sv}',
          timeout: 'i',
        },
        out: { id: 'u' },
        handler({ title, body, actions, hints }) {
          // Counted up first, so ids begin at 1; 0 is no valid id for a notification.
          lastId += 1;
          notifications.push({ id: lastId, title, body, actions, silent: hints['suppress-sound'] === true });
          return lastId;
        },
      },
    },
  });
  // Objects and the watch come before the names. A program may call as soon as a name appears, and
  // must then find everything in place.
  await bus.export('/StatusNotifierWatcher', watcher);
  await bus.export('/org/freedesktop/Notifications', service);
  const left = { interface: 'org.freedesktop.DBus', member: 'NameOwnerChanged' };
  await bus.watch(`type='signal',interface='${left.interface}',member='${left.member}'`);
  bus.signals.on(
    bus.mangle('/org/freedesktop/DBus', left.interface, left.member),
    ([name, , owner]: [string, string, string]) => {
      // An empty new owner means that the name has left the bus. Without the `includes`, an
      // unknown name would give index -1, and `splice` would remove the last item.
      if (owner === '' && items.includes(name)) items.splice(items.indexOf(name), 1);
    },
  );
  await bus.ownName('org.freedesktop.Notifications');
  await bus.ownName('org.kde.StatusNotifierWatcher');

  const item = (destination: string) => ({
    destination,
    path: '/StatusNotifierItem',
    interface: 'org.kde.StatusNotifierItem',
  });
  // Each item says itself where its menu is, so the path is asked for on every call.
  const menuOf = async (destination: string) => ({
    destination,
    path: String(await panel.read(destination, 'Menu')),
    interface: 'com.canonical.dbusmenu',
  });
  const toEntry = ([id, properties, children]: Layout): PanelMenuEntry => ({
    id,
    properties,
    children: children.map(toEntry),
  });

  const panel: Panel = {
    items,
    notifications,
    // The interface after the spread replaces the item's own, since properties are read through
    // the general one; the item's interface goes into the body.
    read: async (name, property) =>
      bus.invoke({
        ...item(name),
        interface: 'org.freedesktop.DBus.Properties',
        member: 'Get',
        signature: 'ss',
        body: ['org.kde.StatusNotifierItem', property],
      }),
    async activate(name) {
      await bus.invoke({ ...item(name), member: 'Activate', signature: 'ii', body: [0, 0] });
    },
    async menu(name) {
      // Asks from the root (0), through all levels (-1), for all properties (an empty list). The
      // first value of the answer, a revision number, is skipped.
      const [, layout] = await bus.invoke<[number, Layout]>({
        ...(await menuOf(name)),
        member: 'GetLayout',
        signature: 'iias',
        body: [0, -1, []],
      });
      return toEntry(layout).children;
    },
    async clickMenu(name, label) {
      // Puts each entry before its children, so entries of submenus are found too, and of equal
      // labels the first one wins.
      const all = (entries: PanelMenuEntry[]): PanelMenuEntry[] =>
        entries.flatMap((entry) => [entry, ...all(entry.children)]);
      const entry = all(await panel.menu(name)).find(({ properties }) => properties.label === label);
      if (!entry) throw new Error(`The tray menu has no "${label}"`);
      await bus.invoke({
        ...(await menuOf(name)),
        member: 'Event',
        signature: 'isvu',
        body: [entry.id, 'clicked', new dbus.Variant('i', 0), 0],
      });
    },
    clickNotification(id) {
      // Sent before the closing, so that the program hears of the click while the notification
      // still exists for it.
      service.emit.ActionInvoked?.(id, 'default');
      closed(id, 2);
    },
    // The bus takes both names back when the connection closes, so they needn't be given up one by
    // one.
    stop: () => bus.close(),
  };
  return panel;
}
