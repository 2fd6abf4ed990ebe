/*
 * Shows desktop notifications through the session bus and passes clicks and closings back to
 * whoever asked for them. `show` asks what the service can do, makes sure that its signals are
 * watched, sends the notification and files the callbacks in `shown` under the id it gets back.
 * The signal handlers find them there by that id, and an entry goes when its notification closes
 * or the service leaves the bus.
 */
import type { MessageBus } from 'dbus-native';
import type { Notifications } from '../desktop.ts';
import { type Buses, call, onOwnerChanged, onSignal } from './bus.ts';

const SERVICE = {
  destination: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
};

/** The action that a click on the notification itself stands for. */
const CLICK = 'default';

interface Shown {
  onClick?: () => void;
  onClose?: () => void;
}

export function createNotifications(buses: Buses): Notifications {
  const shown = new Map<number, Shown>();
  let watched: MessageBus | null = null;
  let labelOfClick = () => 'Orvo';

  async function watch(bus: MessageBus): Promise<void> {
    if (watched === bus) return;
    // Set before the first wait, so that a second `show` meanwhile doesn't subscribe again and
    // have each click reported twice.
    watched = bus;
    // After a busy moment a click comes together with the answer that tells the notification's id, which has to go first.
    await onSignal(bus, { ...SERVICE, member: 'ActionInvoked' }, (id, action) => {
      if (action === CLICK) setImmediate(() => shown.get(id as number)?.onClick?.());
    });
    // Put off just like the click: a closing that ran at once would delete the entry before the
    // click that came ahead of it is handled.
    await onSignal(bus, { ...SERVICE, member: 'NotificationClosed' }, (id) =>
      setImmediate(closed, id as number),
    );
    // A service that has gone sends no more closing signals, so its notifications are closed here.
    await onOwnerChanged(bus, SERVICE.destination, (present) => {
      if (!present) for (const id of [...shown.keys()]) closed(id);
    });
  }

  function closed(id: number): void {
    const notification = shown.get(id);
    // Deleted before the callback runs, so a repeated signal for this id finds nothing and
    // `onClose` isn't called twice.
    shown.delete(id);
    notification?.onClose?.();
  }

  /** What the service can do; asking also starts it where the session does so on demand. Null without a service. */
  async function capabilities(): Promise<{ bus: MessageBus; can: string[] } | null> {
    const bus = await buses.session();
    if (!bus) return null;
    try {
      return { bus, can: await call<string[]>(bus, SERVICE, 'GetCapabilities') };
    } catch {
      return null;
    }
  }

  return {
    isSupported: async () => (await capabilities()) !== null,

    nameClick(label) {
      labelOfClick = label;
    },

    async show({ title, body = '', icon = '', silent = false, onClick, onClose }) {
      const service = await capabilities();
      if (!service) return null;
      const { bus, can } = service;
      await watch(bus);
      const { default: dbus } = await import('dbus-native');
      let id: number;
      try {
        id = await call<number>(
          bus,
          SERVICE,
          'Notify',
          'susssasa{sv}i',
          'Orvo',
          0,
          icon,
          title,
          can.includes('body-markup') ? escapeMarkup(body) : body,
          onClick && can.includes('actions') ? [CLICK, labelOfClick()] : [],
          silent ? { 'suppress-sound': new dbus.Variant('b', true) } : {},
          -1,
        );
      } catch (error) {
        console.warn('[Notifications] A notification was refused:', error);
        return null;
      }
      shown.set(id, { onClick, onClose });
      return {
        // Leaves the entry in `shown`; `onClose` runs once the service signals the closing.
        async close() {
          // Fails when the user was faster.
          await call(bus, SERVICE, 'CloseNotification', 'u', id).then(undefined, () => {});
        },
      };
    },
  };
}

function escapeMarkup(text: string): string {
  // The ampersand goes first; otherwise `<` would become `&lt;` and then `&amp;lt;`.
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}
