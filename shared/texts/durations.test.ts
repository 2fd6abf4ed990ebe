/*
 * Checks the rounding and the edges of durations and dates as users read them. Elapsed times are
 * measured from one fixed `now`, so results don't depend on the clock, while the day headings use
 * a local date of their own.
 */
import { expect, test } from 'vitest';
import { textsOf } from '#tests/texts.ts';
import { formatDateCompact, getDateLabel, getLocalDateString, parseSqliteDatetime } from './dates.ts';
import { ago, trashDaysLeft, usageResetText, workDurationText } from './durations.ts';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const now = Date.parse('2026-03-01T12:00:00Z');
const common = textsOf('common');

// Countdowns round down and keep two units: 24 h 30 min gives 1 day 0 hours, and the minutes are
// dropped.
test.each([
  [59 * SECOND, 'Resets in less than a minute'],
  [-HOUR, 'Resets in less than a minute'],
  [5 * MINUTE, 'Resets in 5m'],
  [61 * MINUTE, 'Resets in 1h 1m'],
  [24 * HOUR + 30 * MINUTE, 'Resets in 1d 0h'],
  [25 * HOUR, 'Resets in 1d 1h'],
])('a quota that resets in %i ms', (left, text) => {
  expect(usageResetText(new Date(now + left).toISOString(), now, common)).toBe(text);
});

// Ages round to the nearest unit instead: 89 / 60 is 1.48 and gives 1 hour, 90 / 60 is 1.5 and
// gives 2.
test.each([
  [-HOUR, 'just now'],
  [29 * SECOND, 'just now'],
  [59 * MINUTE + 20 * SECOND, '59 min ago'],
  [59 * MINUTE + 40 * SECOND, '1h ago'],
  [89 * MINUTE, '1h ago'],
  [90 * MINUTE, '2h ago'],
  [2159 * MINUTE, '1d ago'],
  [2160 * MINUTE, '2d ago'],
])('a run %i ms back', (back, text) => {
  expect(ago(new Date(now - back).toISOString(), common, now)).toBe(text);
});

test('work takes at least a second, and minutes from sixty on', () => {
  // Rounding comes before the split into minutes, so 59.6 becomes 60 and reads as 1m 0s, not 60s.
  expect([0, 59.4, 59.6, 125].map((length) => workDurationText(length, common))).toEqual([
    '1s',
    '59s',
    '1m 0s',
    '2m 5s',
  ]);
});

test('the last day in the trash is one day, never none', () => {
  const left = [-5 * HOUR, 3 * HOUR, 36 * HOUR].map((time) =>
    trashDaysLeft(new Date(now + time).toISOString(), now),
  );
  expect(left).toEqual([1, 1, 2]);
});

test('days are headed today and yesterday by the local clock, across a month', () => {
  const sidebar = textsOf('sidebar');
  const firstOfMarch = new Date(2026, 2, 1, 0, 5);
  expect(getLocalDateString(firstOfMarch)).toBe('2026-03-01');
  // Only the first ten characters of a date count, without converting its zone. 2 March lies
  // ahead, so it gets the full date.
  expect(
    ['2026-03-01T09:00:00Z', '2026-02-28', '2026-02-27', '2026-03-02'].map((date) =>
      getDateLabel(date, sidebar, firstOfMarch),
    ),
  ).toEqual(['Today', 'Yesterday', '2026. 2. 27', '2026. 3. 2']);
});

test('times of the database are UTC unless they name their zone', () => {
  const tenUtc = Date.UTC(2024, 4, 1, 10);
  const cases: [text: string, time: number][] = [
    ['2024-05-01 10:00:00', tenUtc],
    ['2024-05-01T10:00:00.000Z', tenUtc],
    ['2024-05-01T19:00:00+09:00', tenUtc],
    ['2024-05-01 19:00:00+0900', tenUtc],
    ['soon', Number.NaN],
  ];
  // `toBe` treats NaN as equal to itself, so the unreadable text can share this check.
  for (const [text, time] of cases) expect(parseSqliteDatetime(text).getTime(), text).toBe(time);
  expect(formatDateCompact('2024-05-01T09:30:00.000Z')).toBe('05.01');
});
