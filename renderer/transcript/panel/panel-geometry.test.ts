/*
 * Pins down the panel's geometry with exact numbers: default place, docking, snapping, resizing,
 * reading a stored place, and the room the page gives up. The geometry reads the window's size at
 * each call, so the tests replace `window` with a plain object of two numbers and need no DOM.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import {
  collapseToRow,
  defaultState,
  displayedFrame,
  dockAgain,
  dockFrame,
  type Frame,
  frameForDock,
  readStoredState,
  resolveDockResize,
  resolveFreeResize,
  snapCandidate,
  undock,
} from './panel-geometry.ts';
import { reserveForPanel } from './panel-reserve.ts';

const resizeWindow = (innerWidth: number, innerHeight: number) =>
  vi.stubGlobal('window', { innerWidth, innerHeight });
// Also undoes the smaller window that a test may have set.
beforeEach(() => resizeWindow(1280, 800));

const frame = (x: number, y: number, width: number, height: number): Frame => ({ x, y, width, height });
const note = { left: 300, width: 700, contentTop: 160 };

test('the panel first lies below the note, as wide as its column', () => {
  // Height is 0.4 * 800 = 320 and y is 800 - 16 - 320 = 464; docked, the bottom margin of 20 gives
  // 460 instead.
  const first = defaultState();
  expect(first).toEqual({
    frame: frame(256, 464, 768, 320),
    dock: 'bottom',
    minimized: false,
    maximized: false,
  });
  expect(displayedFrame(first, note)).toEqual(frame(300, 460, 700, 320));
  // Maximized, the top is 160 + 64 = 224, which leaves 780 - 224 = 556.
  expect(displayedFrame({ ...first, maximized: true }, note)).toEqual(frame(300, 224, 700, 556));
  resizeWindow(600, 400);
  // 0.4 * 400 = 160 is raised to the least default height, 280. Docked in a window lower than 560,
  // the panel is held to 200.
  expect(defaultState().frame).toEqual(frame(16, 104, 568, 280));
  // The note can still be read and reached above it.
  expect(displayedFrame(first, { ...note, left: 20, width: 560 })).toEqual(frame(20, 180, 560, 200));
});

test('docks keep their distance, and their row stays where it is reached for', () => {
  const own = frame(0, 0, 380, 540);
  expect(dockFrame('right', own, note)).toEqual(frame(880, 56, 380, 540));
  // 800 - 56 - 20 = 724.
  expect(dockFrame('right', own, note, true).height).toBe(724);
  expect(dockFrame('left', own, note)).toEqual(frame(20, 44, 380, 736));
  expect(collapseToRow(dockFrame('right', own, note), 'right')).toEqual(frame(880, 56, 380, 56));
  expect(collapseToRow(dockFrame('bottom', own, note), 'bottom').y).toBe(724);
  // One that comes from a side leaves the note in sight.
  expect(frameForDock('bottom', own).height).toBe(320);
});

test('a dragged panel is offered the nearest edge, never the top', () => {
  // The gaps count from the 8 px margin, not from the window's edge.
  const withGaps = (left: number, right: number, bottom: number) =>
    frame(8 + left, 0, 1264 - left - right, 792 - bottom);
  expect(snapCandidate(withGaps(300, 50, 200))).toBe('right');
  // Left and right tie at 60, and left is looked up first.
  expect(snapCandidate(withGaps(60, 60, 100))).toBe('left');
  // 73 is one pixel past the snapping distance.
  expect(snapCandidate(withGaps(80, 90, 73))).toBeNull();
  expect(snapCandidate(frame(400, 44, 400, 300))).toBeNull();
});

test('resizing stops at the smallest size and at the window, and the other edge stays', () => {
  const start = frame(400, 300, 500, 400);
  // The right edge stays at 900 and the bottom at 700: x is 900 - 320, and the height ends at 700
  // - 44.
  expect(resolveFreeResize(start, 'nw', 900, -900)).toEqual(frame(580, 44, 320, 656));
  expect(resolveFreeResize(start, 'se', 900, -900)).toEqual(frame(400, 300, 872, 200));
  expect(resolveDockResize(start, 'bottom', 0, -50).height).toBe(450);
  expect(resolveDockResize(start, 'right', -50, 0).width).toBe(550);
  expect(resolveDockResize(start, 'left', -500, 0).width).toBe(320);
});

test('a stored place is taken only when it is one', () => {
  const read = (stored: unknown) => {
    vi.stubGlobal('localStorage', {
      getItem: () => (typeof stored === 'string' ? stored : JSON.stringify(stored)),
    });
    return readStoredState();
  };
  // Only a literal `true` counts for the flags, so 'yes' reads as false.
  const place = { frame: frame(1, 2, 3, 4), dock: null, minimized: true, maximized: 'yes' };
  expect(read(place)).toEqual({ ...place, maximized: false });
  for (const odd of [
    '{',
    null,
    { ...place, dock: 'top' },
    { frame: place.frame },
    { ...place, frame: { x: '1' } },
  ]) {
    expect(read(odd)).toBeUndefined();
  }
});

test('a panel that floats goes back to where it was docked', () => {
  const floating = undock({ ...defaultState(), dock: 'right' }, frame(50, 60, 700, 400));
  expect(floating).toMatchObject({ dock: null, frame: frame(50, 60, 700, 400) });
  // The second `undock` starts without a dock and must not wipe the remembered one.
  const moved = undock(floating, frame(80, 90, 700, 400));
  expect(dockAgain(moved)).toMatchObject({ dock: 'right', frame: { width: 380 } });
});

test('the note keeps its column in the middle beside a panel at the right, as long as there is room', () => {
  const reserve = (pageWidth: number, right: number) =>
    reserveForPanel(pageWidth, { bottom: 0, right }).right;
  // For 1000 the side margin is 116 and the shift 308 - 116 = 192; that exceeds the margin, so 192
  // + 116 = 308. For 1200 the shift of 92 fits within 216 and is doubled.
  expect([reserve(1000, 300), reserve(1200, 300), reserve(1400, 300), reserve(1000, 0)]).toEqual([
    308, 184, 0, 0,
  ]);
  expect(reserveForPanel(1000, { bottom: 340, right: 0 }).lift).toBe(348);
});
