/*
 * Checks the English wording where units change: times ahead of the clock still read as a minute
 * ago, and halves round toward the present.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { relativeTime } from './relative-time.ts';

afterEach(() => void vi.useRealTimers());

const MINUTE = 60_000;

test.each([
  [-5 * MINUTE, '1 minute ago'],
  [0.5 * MINUTE, '1 minute ago'],
  [59 * MINUTE + 29_000, '59 minutes ago'],
  [90 * MINUTE, '1 hour ago'],
  [23.5 * 60 * MINUTE, '23 hours ago'],
  [36 * 60 * MINUTE, 'yesterday'],
])('what was %i ms ago reads "%s"', (ago, words) => {
  // The clock stands still, so both readings of Date.now() agree exactly.
  vi.useFakeTimers({ now: 1_800_000_000_000 });
  expect(relativeTime(Date.now() - ago, 'en')).toBe(words);
});
