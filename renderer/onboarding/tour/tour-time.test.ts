/*
 * Checks the tour's pure time functions with plain numbers, without a clock or rendering.
 */
import { expect, test } from 'vitest';
import { SECONDS_PER_CHAPTER, tourMoment, typedPart } from './tour-time.ts';

// At 4.92 seconds `k` is 2 * 4.92 / 5 = 1.968, and half of the 0.16 seconds of fading is over.
test.each([
  ['begins with nothing', 0, 'transcript', 0, 0],
  ['tells a chapter in two parts', SECONDS_PER_CHAPTER / 2, 'transcript', 1, 1],
  ['fades before the next one', SECONDS_PER_CHAPTER - 0.08, 'transcript', 1.968, 0.5],
  ['goes on with the next one', 1.5 * SECONDS_PER_CHAPTER, 'summary', 1, 1],
  ['ends with the apps', 3.5 * SECONDS_PER_CHAPTER, 'apps', 1, 1],
  ['begins again', 4 * SECONDS_PER_CHAPTER, 'transcript', 0, 0],
])('the tour %s', (_name, seconds, chapter, k, opacity) => {
  const moment = tourMoment(seconds);
  expect(moment.chapter).toBe(chapter);
  expect(moment.k).toBeCloseTo(k);
  expect(moment.opacity).toBeCloseTo(opacity);
});

test('a typed text comes whole letter by whole letter', () => {
  // The emoji is two code points, hand and skin tone, so the text counts four; half of them at 0.3
  // ends between the two.
  const written = [0, 0.2, 0.3, 0.4, 0.9].map((k) => typedPart('a👋🏽c', k, 0.2, 0.4));
  expect(written).toEqual(['', '', 'a👋', 'a👋🏽c', 'a👋🏽c']);
});
