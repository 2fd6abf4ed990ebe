/*
 * Runs tables of shortcuts through display, comparison and the check for reserved keys, with the
 * Mac and the other platforms side by side in each row.
 */
import { expect, test } from 'vitest';
import {
  formatShortcut,
  isSameShortcut,
  isSystemShortcut,
  normalizeShortcut,
  tappedModifier,
} from './shortcut.ts';

test('a shortcut reads as on the user’s own keyboard, wherever it was recorded', () => {
  // "Command" and "Win" both mean Meta, so they show once. "constructor" guards the label and
  // modifier lookups: without the own-property check they would find what every object inherits.
  const cases: [shortcut: string, mac: string, other: string, tapped: string | null][] = [
    ['Shift+Ctrl+A', '⌃ + ⇧ + A', 'Ctrl + Shift + A', null],
    [' alt + CONTROL + alt + ArrowUp', '⌃ + ⌥ + ↑', 'Ctrl + Alt + ↑', null],
    ['Option', '⌥ + ⌥', 'Alt + Alt', 'Alt'],
    ['Command+Win+F5', '⌘ + F5', 'Win + F5', null],
    ['Fn', 'Fn', 'Fn', null],
    ['constructor', 'constructor', 'constructor', null],
    ['', '', '', null],
  ];
  for (const [shortcut, mac, other, tapped] of cases) {
    expect([formatShortcut(shortcut, true), formatShortcut(shortcut, false)]).toEqual([mac, other]);
    expect(tappedModifier(shortcut)).toBe(tapped);
  }
  // Without the double tap the lone modifier is written once.
  expect(formatShortcut('Option', true, { doubleTap: false })).toBe('⌥');
});

test('shortcuts are compared by their keys, and those that other programs need are left to them', () => {
  expect(normalizeShortcut(' shift + CONTROL + k')).toBe(normalizeShortcut('Control+Shift+K'));
  expect(isSameShortcut('Control+Alt+Space', 'Alt+Ctrl+Space')).toBe(true);
  expect(isSameShortcut('Ctrl+A', 'Ctrl+Shift+A')).toBe(false);
  // Editing keys are reserved with Meta on a Mac and with Control elsewhere, so Ctrl+C and
  // Command+C give opposite answers.
  const cases: [shortcut: string, mac: boolean, other: boolean][] = [
    ['Ctrl+C', false, true],
    ['Command+C', true, false],
    ['Shift+Alt+Tab', false, true],
    ['Ctrl+Shift+ArrowLeft', false, true],
    ['Ctrl+Alt+R', false, false],
    ['Shift+Escape', false, false],
    ['F9', false, false],
    ['Shift+Space', false, true],
    ['Ctrl+Space', true, true],
  ];
  for (const [shortcut, mac, other] of cases) {
    expect([isSystemShortcut(shortcut, true), isSystemShortcut(shortcut, false)], shortcut).toEqual([
      mac,
      other,
    ]);
  }
});
