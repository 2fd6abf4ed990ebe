/*
 * Checks how the app meets the desktop around it: handlers for addresses, the colour theme, and
 * suspend and resume. The code under test talks over its own buses, while a second connection to
 * the same session bus lets a test play the part of the desktop's services. The address of the
 * system bus is redirected after the session has started and before the buses are created, so that
 * everything meets on one bus.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import dbus, { type MessageBus } from 'dbus-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { System } from '#platform/desktop/desktop.ts';
import { type Buses, createBuses } from '#platform/desktop/linux/bus.ts';
import { createSystem } from '#platform/desktop/linux/system.ts';
import { registerUrlScheme } from '#platform/desktop/linux/url-schemes.ts';
import { type DesktopSession, startDesktopSession } from '#tests/desktop-session.ts';

let session: DesktopSession;
let buses: Buses;
let desktop: MessageBus;

beforeEach(async () => {
  session = await startDesktopSession({ windowManager: false });
  // The login manager's bus and the session's are one here.
  process.env.DBUS_SYSTEM_BUS_ADDRESS = process.env.DBUS_SESSION_BUS_ADDRESS;
  buses = createBuses();
  desktop = dbus.sessionBus();
});
afterEach(async () => {
  buses.close();
  await desktop.close();
  await session.stop();
});

const start = (): System => createSystem(buses, session.folder);

test('an address opens in its handler as one argument, and only where there is one', async () => {
  const system = start();
  // The quotes, spaces, dollar and percent signs in these two names mean something to a shell or
  // in a desktop entry, so a slip in quoting would show.
  const received = join(session.folder, 'received "1"');
  const handler = join(session.folder, 'handler $x %.mjs');
  writeFileSync(
    handler,
    `import { appendFileSync } from 'node:fs';
     appendFileSync(${JSON.stringify(received)}, JSON.stringify(process.argv.slice(2)) + '\\n');`,
  );
  expect(await system.hasHandler('orvo-test')).toBe(false);
  expect(await system.openAddress('orvo-test://note')).toBe(false);

  const command = [process.execPath, handler, `it's "quoted" \\ $x`];
  expect(await registerUrlScheme('orvo-test', { name: 'Test', command, icon: '' })).toBe(true);
  expect(await system.hasHandler('orvo-test')).toBe(true);
  const address = "orvo-test://note/1?a=$(id)&b='x'%20;touch%20y";
  expect(await system.openAddress(address)).toBe(true);
  // The handler is a process of its own, so its file appears some time later. It adds one line per
  // start, and a second line would no longer parse as JSON.
  await vi.waitFor(() => expect(JSON.parse(readFileSync(received, 'utf8'))).toEqual([command[2], address]));

  expect(await system.openAddress('--help')).toBe(false);
  expect(await system.openPath(join(session.folder, 'missing'))).toBe(false);

  expect(await system.registerUrlScheme('orvo')).toBe(true);
  expect(await system.hasHandler('orvo')).toBe(true);
});

test('the theme, suspending and resuming follow the desktop', async () => {
  let scheme = 1;
  const portal = dbus.defineInterface({
    name: 'org.freedesktop.portal.Settings',
    signals: { SettingChanged: { args: { namespace: 's', key: 's', value: 'v' } } },
    methods: {
      // The answer is wrapped twice, as in the real one.
      Read: {
        in: { namespace: 's', key: 's' },
        out: { value: 'v' },
        // The number is read at the time of the call: 1 makes the theme dark, and 2 makes it light
        // further down.
        handler: () => new dbus.Variant('v', new dbus.Variant('u', scheme)),
      },
    },
  });
  const login = dbus.defineInterface({
    name: 'org.freedesktop.login1.Manager',
    signals: { PrepareForSleep: { args: { start: 'b' } } },
  });
  await desktop.export('/org/freedesktop/portal/desktop', portal);
  await desktop.export('/org/freedesktop/login1', login);
  // The name is taken only after both objects are exported, so whoever finds the portal by name
  // also finds its object.
  await desktop.ownName('org.freedesktop.portal.Desktop');

  const system = start();
  const [suspended, resumed] = [vi.fn(), vi.fn()];
  system.onSuspend(suspended);
  system.onResume(resumed);
  await vi.waitFor(() => expect(system.theme()).toBe('dark'));
  scheme = 2;
  portal.emit.SettingChanged?.('org.freedesktop.appearance', 'color-scheme', new dbus.Variant('u', scheme));
  await vi.waitFor(() => expect(system.theme()).toBe('light'));

  // A signal that is sent before the system has subscribed is lost, so it is sent again on each
  // try. That may suspend more than once, which is why the count isn't checked here, unlike that
  // of the resume.
  await vi.waitFor(() => {
    login.emit.PrepareForSleep?.(true);
    expect(suspended).toHaveBeenCalled();
  });
  expect(resumed).not.toHaveBeenCalled();
  login.emit.PrepareForSleep?.(false);
  await vi.waitFor(() => expect(resumed).toHaveBeenCalledOnce());
});
