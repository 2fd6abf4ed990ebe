/*
 * Puts tray items and notifications on a session bus and looks at them from the other side,
 * through a panel that the test starts and stops. What our side sends is read back as the panel
 * gets it, and clicks made there must arrive at our callbacks. Without a panel nothing may fail:
 * creating and showing then answer null. Session, buses and panel are made anew for each test,
 * which lets one begin with no panel at all.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { PNG } from 'pngjs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Buses, createBuses } from '#platform/desktop/linux/bus.ts';
import { createNotifications } from '#platform/desktop/linux/notifications.ts';
import { createTrayHost } from '#platform/desktop/linux/tray.ts';
import { type DesktopSession, startDesktopSession } from '#tests/desktop-session.ts';
import { type Panel, startPanel } from '#tests/panel.ts';

let session: DesktopSession;
let buses: Buses;
let panel: Panel | undefined;

beforeEach(async () => {
  session = await startDesktopSession({ windowManager: false });
  buses = createBuses();
});
afterEach(async () => {
  buses.close();
  // The last test has stopped its panel by now, so stop has to bear a second call.
  await panel?.stop();
  panel = undefined;
  await session.stop();
});

/**
 * One opaque pixel is enough to tell by its color whether the icon arrived with its bytes in the
 * right order.
 */
function icon(name: string, [red, green, blue]: [number, number, number]): string {
  const picture = new PNG({ width: 1, height: 1 });
  picture.data.set([red, green, blue, 255]);
  const file = join(session.folder, name);
  mkdirSync(session.folder, { recursive: true });
  writeFileSync(file, PNG.sync.write(picture));
  return file;
}

test('the tray item shows its icon, texts and menu, and tells clicks', async () => {
  panel = await startPanel();
  const tray = await createTrayHost(buses).create({ icon: icon('a.png', [1, 2, 3]), toolTip: 'Orvo' });
  if (!tray) throw new Error('The panel was not found');
  const name = panel.items[0] ?? '';
  // Width, height and the pixel with its alpha first: the PNG holds 1, 2, 3, 255, while the bus
  // wants 255, 1, 2, 3.
  expect(await panel.read(name, 'IconPixmap')).toEqual([[1, 1, Buffer.from([255, 1, 2, 3])]]);

  expect(await panel.read(name, 'ToolTip')).toEqual(['', [], 'Orvo', '']);
  // Until a title is set, the text of the tooltip stands in for it.
  expect(await panel.read(name, 'Title')).toBe('Orvo');
  await tray.setTitle('Physics · in 5 min');
  expect(await panel.read(name, 'Title')).toBe('Physics · in 5 min');

  const activated = vi.fn();
  tray.onActivated(activated);
  await panel.activate(name);
  expect(activated).toHaveBeenCalledOnce();

  const chosen = vi.fn();
  await tray.setMenu([{ id: 'old', label: 'Old' }], chosen);
  // Keeps the entry of the first menu to compare its id with those of the second.
  const [old] = await panel.menu(name);
  await tray.setMenu(
    [
      { id: 'record', label: 'Start_recording', accelerator: 'CommandOrControl+Shift+R' },
      { type: 'separator' },
      { id: 'chip', label: 'Chip', type: 'check', checked: true, enabled: false },
      { type: 'submenu', label: 'Sort', items: [{ id: 'az', label: 'A-Z', type: 'radio', checked: false }] },
    ],
    chosen,
  );
  const menu = await panel.menu(name);
  // The same menu as the panel receives it. An underscore is doubled, because a single one would
  // mark an access key, and CommandOrControl becomes Control.
  expect(menu.map(({ properties }) => properties)).toEqual([
    { label: 'Start__recording', enabled: true, shortcut: [['Control', 'Shift', 'R']] },
    { type: 'separator' },
    { label: 'Chip', enabled: false, 'toggle-type': 'checkmark', 'toggle-state': 1 },
    { label: 'Sort', enabled: true, 'children-display': 'submenu' },
  ]);
  // With a fresh id, a click that was still meant for the old menu can't choose something from the
  // new one.
  expect(menu.map(({ id }) => id)).not.toContain(old?.id);
  // The panel knows entries by the labels it was given, hence the doubled underscore in the next
  // click. The first one lies in the submenu.
  await panel.clickMenu(name, 'A-Z');
  await panel.clickMenu(name, 'Start__recording');
  expect(chosen.mock.calls).toEqual([['az'], ['record']]);

  await tray.destroy();
  await vi.waitFor(() => expect(panel?.items).toEqual([]));
});

test('a panel that comes late, goes and comes back is told', async () => {
  const host = createTrayHost(buses);
  const available = vi.fn();
  host.onAvailableChanged(available);
  expect(await host.create({ icon: icon('a.png', [0, 0, 0]), toolTip: 'Orvo' })).toBeNull();

  panel = await startPanel();
  await vi.waitFor(() => expect(available.mock.calls).toEqual([[true]]));
  // The attempt before the panel came isn't made up for, so the item has to be created now that
  // one is available.
  const tray = await host.create({ icon: icon('a.png', [0, 0, 0]), toolTip: 'Orvo' });
  const lost = vi.fn();
  tray?.onLost(lost);
  await panel.stop();
  await vi.waitFor(() => expect(lost).toHaveBeenCalledOnce());
  expect(await host.isAvailable()).toBe(false);

  panel = await startPanel();
  // The whole history: one call per change, and none for a state that was already known.
  await vi.waitFor(() => expect(available.mock.calls).toEqual([[true], [false], [true]]));
  expect(await host.create({ icon: icon('a.png', [0, 0, 0]), toolTip: 'Orvo' })).not.toBeNull();
  // Just the new item is there, so the lost one didn't come back by itself.
  expect(panel.items).toHaveLength(1);
});

test('notifications show their texts as they are, and tell click and close', async () => {
  const notifications = createNotifications(buses);
  expect(await notifications.isSupported()).toBe(false);
  expect(await notifications.show({ title: 'Nobody looks' })).toBeNull();

  // This panel reads markup in the body, so signs such as < must be escaped there to appear as
  // typed. The title stays as it is.
  panel = await startPanel({ bodyMarkup: true });
  expect(await notifications.isSupported()).toBe(true);
  const [onClick, onClose] = [vi.fn(), vi.fn()];
  notifications.nameClick(() => 'Open Orvo');
  await notifications.show({ title: 'Stopped', body: 'a < b & <i>c</i>', silent: true, onClick, onClose });
  const [first] = panel.notifications;
  expect(first).toMatchObject({
    title: 'Stopped',
    body: 'a &lt; b &amp; &lt;i&gt;c&lt;/i&gt;',
    silent: true,
    actions: ['default', 'Open Orvo'],
  });
  // One click has to lead to both callbacks, since the notification is gone afterwards.
  panel.clickNotification(first?.id ?? 0);
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(onClick).toHaveBeenCalledOnce();

  // Closing it ourselves counts as a close too and makes the second call of onClose.
  const second = await notifications.show({ title: 'Closed by Orvo', onClose });
  await second?.close();
  expect(panel.notifications).toEqual([]);

  await notifications.show({ title: 'Left behind', onClose });
  await panel.stop();
  // The third call comes from the panel's end: a notification that nobody can show any more is
  // reported as closed.
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledTimes(3));
});
