/*
 * Checks the order in which a text's positions are revealed, and what scrambling has to leave in
 * place.
 */
import { expect, test } from 'vitest';
import { nextRevealedPosition, type RevealDirection, scramble } from './scramble.ts';

test.each<[RevealDirection, number, number[]]>([
  ['start', 4, [0, 1, 2, 3]],
  ['end', 4, [3, 2, 1, 0]],
  ['center', 6, [3, 2, 4, 1, 5, 0]],
  ['center', 5, [2, 1, 3, 0, 4]],
  ['center', 1, [0]],
])('a text is revealed from the %s', (direction, length, order) => {
  // A set lists its members in the order they were added, which here is the order of revealing.
  const revealed = new Set<number>();
  while (revealed.size < length) revealed.add(nextRevealedPosition(length, revealed, direction));
  expect([...revealed]).toEqual(order);
});

test('a scrambled text keeps its blanks and what is revealed', () => {
  const text = [...'ab cd ef'];
  // Blanks count as positions, so 7 is the `f`.
  const revealed = new Set([0, 7]);
  expect(scramble(text, revealed, '#').join('')).toBe('a# ## #f');
  const anagram = scramble(text, revealed, 'own');
  expect([anagram[0], anagram[2], anagram[5], anagram[7]]).toEqual(['a', ' ', ' ', 'f']);
  // Shuffling keeps the same characters, so the sorted texts agree whatever the random order.
  expect(anagram.toSorted()).toEqual(text.toSorted());
  expect(scramble([...'  '], new Set(), '#').join('')).toBe('  ');
});
