/*
 * Checks which display `nearestDisplay` picks for points and windows, on a made-up layout with a
 * gap and uneven edges, so that no X server is needed.
 */
import { expect, test } from 'vitest';
import { nearestDisplay } from './displays.ts';

const display = (id: number, x: number, y: number, width: number, height: number) => {
  const bounds = { x, y, width, height };
  return { id, bounds, workArea: bounds, scaleFactor: 1, isPrimary: id === 1 };
};
const displays = [
  display(1, 0, 0, 1000, 800),
  display(2, 1000, 200, 2000, 1000),
  display(3, 0, 900, 500, 500),
];

// The gap lies between y 800 and 900: 860 is 61 below the first display's last row but 40 above
// the third.
test.each([
  ['a point on a display', { x: 1000, y: 300 }, 2],
  ['the last point before the next one', { x: 999, y: 300 }, 1],
  ['a point in a gap', { x: 100, y: 860 }, 3],
  ['a point far away', { x: 9000, y: -500 }, 2],
  ['a window that lies on two', { x: 800, y: 100, width: 300, height: 300 }, 1],
  ['a large window that covers two', { x: 0, y: 0, width: 3000, height: 1200 }, 2],
  ['a window off every display', { x: 100, y: 2000, width: 50, height: 50 }, 3],
])('%s', (_, place, id) => {
  expect(nearestDisplay(displays, place)?.id).toBe(id);
});
