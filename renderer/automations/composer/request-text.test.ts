/*
 * Checks how heard words join typed ones and how the arrow keys step through earlier requests.
 * Both functions are pure, so plain values stand in for the field.
 */
import { expect, test } from 'vitest';
import { insertHeard, MAX_REQUEST_CHARS, recallRequest } from './request-text.ts';

// After the name come before, after, heard, and the expected text and caret. In the second row a
// space is added: 4 + 1 + 9 = 14.
test.each([
  ['takes the place of a selected word', 'Tell ', ' about it', 'the class', 'Tell the class about it', 14],
  ['follows what was typed', 'Tell', '', 'everybody', 'Tell everybody', 14],
  ['stands alone in an empty field', '', '', 'Tell', 'Tell', 4],
  ['leaves all as it was while nothing was heard', 'Tell', 'me', '', 'Tellme', 4],
])('what was heard %s', (_, before, after, heard, text, caret) => {
  expect(insertHeard({ before, after }, heard)).toEqual({ text, caret });
});

// The heard words alone are 9 too long, so "x" is lost and the caret stops at the cut.
test('what was heard beyond the longest request is cut', () => {
  const { text, caret } = insertHeard({ before: '', after: 'x' }, 'a'.repeat(MAX_REQUEST_CHARS + 9));
  expect([text.length, caret]).toEqual([MAX_REQUEST_CHARS, MAX_REQUEST_CHARS]);
});

test('arrow keys walk through earlier requests, and leave a text alone that the user has written', () => {
  const history = ['first', 'second'];
  let shown: { text: string; place: number | undefined } = { text: '', place: undefined };
  // Feeds each result into the next press, as the field does.
  const press = (key: string) => {
    const next = recallRequest(key, shown.text, history, shown.place);
    if (next) shown = next;
    return next && shown.text;
  };
  expect(press('ArrowDown')).toBeUndefined();
  // The places are 1, 0, 0, 1 and undefined: it stops at the oldest, but leaves the latest for an
  // empty field.
  const walk = ['ArrowUp', 'ArrowUp', 'ArrowUp', 'ArrowDown', 'ArrowDown'].map(press);
  expect(walk).toEqual(['second', 'first', 'first', 'second', '']);
  expect(recallRequest('ArrowUp', 'second!', history, 1)).toBeUndefined();
});
