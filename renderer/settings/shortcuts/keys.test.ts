/*
 * Checks, with a table of key presses, which ones become a shortcut and how it is written.
 */
import { expect, test } from 'vitest';
import { shortcutFromKeyboardEvent } from './keys.ts';

test('keys that write, move or cancel are no shortcut by themselves', () => {
  const cases: [held: string, code: string, shortcut: string | null][] = [
    ['', 'KeyA', null],
    ['shift', 'KeyA', null],
    ['shift', 'ArrowLeft', null],
    ['', 'Escape', null],
    ['alt', 'AltLeft', null],
    ['ctrl', 'MediaPlayPause', null],
    ['', 'F9', 'F9'],
    ['shift', 'Escape', 'Shift+Escape'],
    // A Korean keyboard types another letter there.
    ['meta shift ctrl', 'KeyA', 'Ctrl+Shift+Win+A'],
  ];
  for (const [held, code, shortcut] of cases) {
    // `key` is the same letter in every case, so the expected names can come from `code` alone.
    const event = {
      code,
      key: 'ㅁ',
      ctrlKey: held.includes('ctrl'),
      altKey: held.includes('alt'),
      shiftKey: held.includes('shift'),
      metaKey: held.includes('meta'),
    };
    // False asks for the names used outside macOS. Modifiers come out in a fixed order, whatever
    // order `held` has.
    expect(shortcutFromKeyboardEvent(event, false), `${held} ${code}`).toBe(shortcut);
  }
});
