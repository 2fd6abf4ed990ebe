import { expect, test } from 'vitest';
import { formatShortcut, tappedModifier } from './shortcut.ts';

test('a shortcut reads as on the user’s own keyboard, wherever it was recorded', () => {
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
  expect(formatShortcut('Option', true, { doubleTap: false })).toBe('⌥');
});
