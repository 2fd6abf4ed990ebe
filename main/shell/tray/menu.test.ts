/*
 * Checks the menu as plain data, without a desktop, and the rule for showing the tray. The input
 * is fixed to one moment, one language and one locale, so that whole labels can be compared; each
 * test changes only what it is about.
 */
import { expect, test } from 'vitest';
import type { MenuItem } from '#platform/desktop/desktop.ts';
import { trayMenuLabels } from '#resources/texts/tray-menu.ts';
import { buildTrayMenuTemplate, chosenMeeting, type TrayMenuInput } from './menu.ts';
import { shouldShowTray } from './visibility.ts';

/**
 * Months count from 0, so this is 4 May at 9:30 local time. The meetings are made in local time
 * too, which keeps the days right in every time zone.
 */
const now = new Date(2026, 4, 4, 9, 30);
const at = (day: number, hour: number) => new Date(2026, 4, day, hour).toISOString();
const input: TrayMenuInput = {
  isRecording: false,
  shortcut: null,
  events: [],
  now,
  labels: trayMenuLabels('en'),
  locale: 'en-GB',
  isMac: false,
};
const labelsOf = (items: MenuItem[]) => items.map((item) => (item.type === 'separator' ? '—' : item.label));

// The start alone decides the day: the meeting from 23:00 to 1:00 stands under today, and the one
// at 0:00 under tomorrow.
test('meetings stand under their day, and lead back to themselves', () => {
  const events = [
    { id: 'physics', title: 'Physics', start: at(4, 9), end: at(4, 11) },
    { id: 'late', title: '', start: at(4, 23), end: at(5, 1) },
    { id: 'today', title: 'Seminar', start: at(5, 0), end: at(5, 2) },
  ];
  const items = buildTrayMenuTemplate({ ...input, events });
  expect(labelsOf(items)).toEqual([
    ...['Start recording', 'New note', '—'],
    ...['Today', '9:00  Physics', '23:00  Untitled meeting', 'Tomorrow', '0:00  Seminar', '—'],
    ...['Open Orvo', 'Quit Orvo'],
  ]);
  // Separators have no id. The other ids must differ, as a choice is told by its id alone.
  const ids = items.flatMap((item) => ('id' in item ? [item.id] : []));
  expect(new Set(ids).size).toBe(ids.length);
  // Headings and fixed items belong to no meeting and fall out here.
  expect(ids.map((id) => chosenMeeting(id, events)?.eventId).filter(Boolean)).toEqual([
    'physics',
    'late',
    'today',
  ]);
});

test('the recording item shows the shortcut, also one that no menu can show as keys', () => {
  const item = (change: Partial<TrayMenuInput>) => buildTrayMenuTemplate({ ...input, ...change })[0];
  expect(item({ isRecording: true, shortcut: 'Ctrl+Alt+R' })).toEqual({
    id: 'record',
    label: 'Stop recording',
    accelerator: 'Ctrl+Alt+R',
  });
  // A lone modifier stands for a double tap, so its name is written twice in the label and no
  // accelerator is set.
  expect(item({ shortcut: 'Ctrl' })).toEqual({ id: 'record', label: 'Start recording\tCtrl+Ctrl' });
  expect(item({ shortcut: 'Option', isMac: true })).toMatchObject({ label: 'Start recording\u2003\u2003⌥⌥' });
});

test('the tray shows where something needs it', () => {
  // Each row turns on one reason, and the last none. The shortcut counts on Linux, the meeting on
  // macOS, and the first reason on both.
  const shown = (platform: NodeJS.Platform) =>
    [
      [true, false, false],
      [false, true, false],
      [false, false, true],
      [false, false, false],
    ].map(([tray, shortcut, meeting]) =>
      shouldShowTray(platform, tray === true, shortcut === true, meeting === true),
    );
  expect(shown('linux')).toEqual([true, true, false, false]);
  expect(shown('darwin')).toEqual([true, false, true, false]);
});
