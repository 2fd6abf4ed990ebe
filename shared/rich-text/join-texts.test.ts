import { expect, test } from 'vitest';
import { joinTexts } from './join-texts.ts';
import type { RichTextValue } from './value.ts';

/** "a:one b:two" are two lines with their ids. */
const text = (lines: string): RichTextValue =>
  lines
    .split(' ')
    .filter(Boolean)
    .map((line) => {
      const [id = '', letters = ''] = line.split(':');
      return { type: 'p', ...(id && { id }), children: [{ text: letters }] };
    });

test.each([
  ['each changed another line', 'a:1 b:2', 'a:1x b:2', 'a:1 b:2y', 'a:1x b:2y'],
  ['one is further in the same line', 'a:1', 'a:1xyz', 'a:1xy', 'a:1xyz'],
  ['both wrote something else in one line', 'a:1', 'a:1x', 'a:1y', 'a:1y :1x'],
  ['each deleted a line', 'a:1 b:2 c:3', 'b:2 c:3', 'a:1 b:2', 'b:2'],
  ['a deleted line was changed by the other', 'a:1 b:2', 'a:1', 'a:1 b:2x', 'a:1 b:2x'],
  ['both added lines', 'a:1 b:2', 'a:1 c:3 d:4 b:2', 'a:1 b:2 e:5', 'a:1 c:3 d:4 b:2 e:5'],
  ['the other one is empty', 'a:1', 'a:1 b:2', 'z:', 'a:1 b:2'],
])('%s', (_, base, own, other, joined) => {
  expect(joinTexts({ base: text(base), own: text(own), other: text(other) })).toEqual(text(joined));
});
