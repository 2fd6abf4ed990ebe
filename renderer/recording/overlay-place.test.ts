/*
 * Checks placeOverlay with a pill of 200 by 40 on a page of 1000 by 600, first against boxes alone
 * and then with docked rooms.
 */
import { expect, test } from 'vitest';
import { placeOverlay } from './overlay-place.ts';

const pill = { width: 200, height: 40 };
const page = { width: 1000, height: 600 };
const box = (left: number, top: number, right: number, bottom: number) => ({ left, top, right, bottom });

test('the pill stands in the corner, above the controls that are there', () => {
  const place = (...boxes: ReturnType<typeof box>[]) => placeOverlay(pill, [], boxes, page);
  expect(place()).toEqual({ bottom: 24, right: 24 });
  // The first box ends at 700, left of the pill's edge at 776; the second ends at 400, above its
  // top at 536.
  expect(place(box(0, 500, 700, 590), box(0, 100, 1000, 400))).toEqual({ bottom: 24, right: 24 });
  // The box is in the way, so the pill goes 8 above its top: 600 - 500 + 8 = 108.
  expect(place(box(700, 500, 990, 590))).toEqual({ bottom: 108, right: 24 });
  // One above the other, whichever came first.
  expect(place(box(700, 440, 990, 495), box(700, 500, 990, 590))).toEqual({ bottom: 168, right: 24 });
});

test('several screens keep room for what they have docked', () => {
  const rooms = [
    { bottom: 300, right: 0 },
    { bottom: 0, right: 400 },
  ];
  // The largest of each side counts, plus the margin of 24. Moved 424 in, the pill ends at 576 and
  // so clears the box that begins at 700.
  expect(placeOverlay(pill, rooms, [box(700, 500, 990, 590)], page)).toEqual({ bottom: 324, right: 424 });
});
