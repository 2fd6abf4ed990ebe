import { expect, test } from 'vitest';
import { opaqueRectangles } from './see-through.ts';

test('the outline of a picture is its opaque parts, as few rectangles as its rows allow', () => {
  const rows = ['..##..', '.####.', '.####.', '#.  .#', '......', '#.  .#'];
  const alpha = { '.': 0, ' ': 127, '#': 128 };
  const data = Buffer.alloc(6 * rows.length * 4);
  for (const [y, row] of rows.entries()) {
    for (const [x, sign] of [...row].entries()) data[(y * 6 + x) * 4 + 3] = alpha[sign as keyof typeof alpha];
  }
  expect(opaqueRectangles({ width: 6, height: rows.length, data })).toEqual([
    [2, 0, 2, 1],
    [1, 1, 4, 2],
    [0, 3, 1, 1],
    [5, 3, 1, 1],
    [0, 5, 1, 1],
    [5, 5, 1, 1],
  ]);
  expect(opaqueRectangles({ width: 6, height: 1, data: Buffer.alloc(24) })).toEqual([]);
});
