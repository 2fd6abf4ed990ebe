/*
 * Checks where a window is placed, what is remembered of it, when it is first shown and what
 * closing does, with plain objects in place of displays and windows. Timers are faked for each
 * test, so delayed saves and paint timeouts run only when a test advances the clock. Only the test
 * of remembering touches the disk, through a settings store in a temporary folder.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { DesktopWindow, Display } from '#platform/desktop/desktop.ts';
import type { Secrets } from '#platform/secrets/secrets.ts';
import { createFirstPaintGate } from './first-paint-gate.ts';
import { getMainWindowCloseAction, shouldQuitWhenAllWindowsClosed } from './main-window.ts';
import { isPositionVisible, placeWindow, saveWindowState } from './window-state.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const display = (id: number, x: number, y: number, width: number, height: number): Display => {
  const workArea = { x, y, width, height };
  return { id, bounds: workArea, workArea, scaleFactor: 1, isPrimary: id === 1 };
};

test('the window returns to its place while a display shows it, and else to the middle', () => {
  const all = [display(1, 0, 30, 1000, 770), display(2, 1000, 0, 800, 600)];
  const displays = { all: () => all, primary: () => all[0] as Display };
  const size = { width: 901, height: 670, isMaximized: false };
  // The size fits the primary work area, which starts at y 30: x is floor((1000 - 901) / 2) = 49
  // and y is 30 + (770 - 670) / 2 = 80.
  const middle = [49, 80];
  // The edges are tight: at x -900 a width of 901 ends at 1, so one column is still visible, while
  // at -901 it ends at 0 and merely touches the display. An x without a y counts as no place.
  const cases: [string, object, number[]][] = [
    ['first start', {}, middle],
    ['on its display', { x: 1700, y: 0, displayId: 2 }, [1700, 0]],
    ['its display is gone, another shows it', { x: -900, y: 700, displayId: 9 }, [-900, 700]],
    ['just outside of every display', { x: -901, y: 100, displayId: 9 }, middle],
    ['half a place', { x: 5 }, middle],
  ];
  for (const [name, place, [x, y]] of cases) {
    // The name stands on both sides so that a failure tells which case it was.
    expect([name, placeWindow({ ...size, ...place }, displays)]).toEqual([
      name,
      { x, y, width: 901, height: 670 },
    ]);
  }
  // The second display ends at 1000 + 800 = 1800, and a rectangle that starts exactly there shows
  // nothing.
  expect(isPositionVisible(all, 1800, 0, 10, 10)).toBe(false);

  // With its title bar within reach on a netbook.
  const netbook = { all: () => [], primary: () => display(1, 0, 0, 1024, 600) };
  // The height is cut to 600 - 48 = 552, which leaves 24 above; the width fits, and 123 / 2 is
  // rounded down to 61.
  expect(placeWindow(size, netbook)).toEqual({ x: 61, y: 24, width: 901, height: 552 });
});

test('a window that goes a moment after it was moved is remembered where it stood last', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-window-'));
  settingsStorage.open(folder, {} as Secrets);
  settingsStorage.registerNamespace({
    name: 'windowState',
    defaults: { width: 1, height: 1, isMaximized: false },
  });
  const listeners = new Map<string, () => void>();
  let isMaximised = true;
  const window = {
    on: (event: string, listener: () => void) => listeners.set(event, listener),
    isMaximised: () => isMaximised,
    normalBounds: () => ({ x: 5, y: 6, width: 700, height: 500 }),
    bounds: () => ({ x: 0, y: 0, width: 1000, height: 800 }),
  };
  const displays = { nearestTo: () => display(1, 0, 0, 1000, 800) };
  saveWindowState(window as unknown as DesktopWindow, displays);
  // This reads the state at once but only schedules the write. The clock is not advanced, so the
  // write has to come from 'closed'.
  listeners.get('resized')?.();
  // A window that is gone no longer knows.
  isMaximised = false;
  listeners.get('closed')?.();
  // The bounds are those of `normalBounds`, as the window was maximised when it was read.
  // `isMaximized` would be false if closing read it again.
  expect(settingsStorage.getAll('windowState')).toMatchObject({ x: 5, width: 700, isMaximized: true });
  rmSync(folder, { recursive: true });
});

test('a page is shown once: when it has drawn, or when that takes too long', () => {
  const reasons: string[] = [];
  const open = () => createFirstPaintGate({ timeoutMs: 3000, onShow: (reason) => reasons.push(reason) });
  const drawn = open();
  vi.advanceTimersByTime(2999);
  drawn.signalReady();
  drawn.signalReady();
  // Once shown, a restart must not arm the timer again, or the 9000 ms below would add a
  // 'timeout'.
  drawn.restartTimeout();
  vi.advanceTimersByTime(9000);
  expect([reasons, drawn.isShown()]).toEqual([['signal'], true]);

  const slow = open();
  vi.advanceTimersByTime(2000);
  // The restart at 2000 ms grants the full 3000 again: 4999 ms after opening the page is still
  // hidden, and one more shows it.
  slow.restartTimeout();
  vi.advanceTimersByTime(2999);
  expect(slow.isShown()).toBe(false);
  vi.advanceTimersByTime(1);
  expect(reasons).toEqual(['signal', 'timeout']);

  const closed = open();
  // After disposal neither the signal nor the timer may show the window, so the count of reasons
  // stays at 2.
  closed.dispose();
  closed.signalReady();
  vi.advanceTimersByTime(9000);
  expect([reasons.length, closed.isShown()]).toEqual([2, false]);
});

test('closing hides the window only where something can bring it back', () => {
  expect([
    getMainWindowCloseAction('linux', true),
    getMainWindowCloseAction('win32', false),
    getMainWindowCloseAction('darwin', false),
  ]).toEqual(['hide', 'quit', 'hide']);
  // Without a main window ever created, having no windows is no reason to quit; on darwin it never
  // is.
  expect([
    shouldQuitWhenAllWindowsClosed('linux', true),
    shouldQuitWhenAllWindowsClosed('linux', false),
    shouldQuitWhenAllWindowsClosed('darwin', true),
  ]).toEqual([true, false, false]);
});
