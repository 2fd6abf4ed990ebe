/*
 * Feeds a hand-drawn picture to the outline function and made-up mouse events to the function that
 * passes them to a page, then compares the exact results.
 */
import { expect, test } from 'vitest';
import { opaqueRectangles, passMouseOn } from './see-through.ts';

test('the outline of a picture is its opaque parts, as few rectangles as its rows allow', () => {
  const rows = ['..##..', '.####.', '.####.', '#.  .#', '......', '#.  .#'];
  // 127 and 128 sit on either side of the limit: only 128 counts as opaque.
  const alpha = { '.': 0, ' ': 127, '#': 128 };
  const data = Buffer.alloc(6 * rows.length * 4);
  for (const [y, row] of rows.entries()) {
    for (const [x, sign] of [...row].entries()) data[(y * 6 + x) * 4 + 3] = alpha[sign as keyof typeof alpha];
  }
  // Each entry is x, y, width, height. Rows 1 and 2 are alike and merge into one of height 2; the
  // empty row 4 keeps rows 3 and 5 apart.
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

test('a busy page hears how far it was dragged before it hears that the button is up', () => {
  const heard: unknown[] = [];
  const tell = (_: string, event: object) => void heard.push(event);
  const send = (method: string, event: object) => {
    tell(method, event);
    // Never settles, like a page too busy to answer, so the move to 40 is still waiting when 90
    // replaces it.
    return new Promise(() => {});
  };
  const pass = passMouseOn({ send, tell } as never, 1);
  const at = (name: string, x: number, buttons = 0) => pass({ name, x, y: 0, buttons, keycode: 1 } as never);
  at('MotionNotify', 1);
  at('ButtonPress', 1);
  at('MotionNotify', 40, 256);
  at('MotionNotify', 90, 256);
  at('ButtonRelease', 90, 256);
  expect(heard).toMatchObject([
    { type: 'mouseMoved', x: 1, button: 'none' },
    { type: 'mousePressed', x: 1 },
    { type: 'mouseMoved', x: 90, button: 'left', buttons: 1 },
    { type: 'mouseReleased', x: 90 },
  ]);
});
