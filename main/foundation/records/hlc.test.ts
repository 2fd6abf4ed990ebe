/*
 * Checks that a stamp's successor is the next one up, and that unusable text yields the present.
 */
import { expect, test } from 'vitest';
import { createDesktopSyncHlc, nextDesktopSyncHlc } from './hlc.ts';

test.each([
  ['2025-03-04T05:06:07.089Z-0041', '2025-03-04T05:06:07.089Z-0042'],
  ['2025-12-31T23:59:59.999Z-9999', '2026-01-01T00:00:00.000Z-0000'],
])('%s is followed by %s', (stamp, next) => {
  expect(nextDesktopSyncHlc(stamp)).toBe(next);
});

test.each(['', '2025-02-31T00:00:00.000Z-0001', '2025-03-04T05:06:07.089Z-41'])(
  'after %j comes the current time',
  (text) => {
    const before = createDesktopSyncHlc();
    const next = nextDesktopSyncHlc(text);
    // Stamps compare as text; counter 1 keeps the upper bound above a stamp of the same
    // millisecond.
    expect(next >= before && next <= createDesktopSyncHlc(new Date(), 1)).toBe(true);
  },
);
