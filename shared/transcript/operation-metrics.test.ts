/*
 * Checks the joined text, the counts and the capped edit distance.
 */
import { expect, test } from 'vitest';
import { cappedEditDistance, segmentsText, transcriptOperationMetrics } from './operation-metrics.ts';

test('a change of a transcript is told in numbers', () => {
  expect(segmentsText([{ text: ' Hello ' }, { text: 'world\n' }])).toBe('Hello world');
  // Counts skip signs and spaces, but the distance doesn't: one letter replaced, the comma and "
  // 42" removed make 5.
  expect(transcriptOperationMetrics('device', 'Hello, 세계 42!', 'Hallo 세계!')).toEqual({
    engine: 'device',
    chars_before: 9,
    chars_after: 7,
    edit_distance: 5,
  });
  expect(['kitten', '', 'sitting'].map((text) => cappedEditDistance(text, 'sitting'))).toEqual([3, 7, 0]);
  // One character over the limit.
  expect(Object.keys(transcriptOperationMetrics('device', 'x'.repeat(2001), 'y'))).not.toContain(
    'edit_distance',
  );
});
