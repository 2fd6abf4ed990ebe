/*
 * Checks how talking time is added up and shared out between speakers.
 */
import { expect, test } from 'vitest';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { computeSpeakerStats } from './speaker-shares.ts';

const said = (speaker: string | undefined, ...spans: [number, number][]): TranscriptEntry => ({
  createdAt: 0,
  ...(speaker !== undefined && { speaker }),
  segments: spans.map(([start, end]) => ({ start, end, text: '' })),
});

test('speakers share what was said by somebody known', () => {
  // The reversed span counts as 0, which leaves 1000 ms for the first speaker. 'speaker 1' and
  // 'SPEAKER_01' are taken as one, with 2000 + 1000 = 3000 of 4000 ms, or 75 percent.
  const entries = [
    said('SPEAKER_00', [0, 1000], [5000, 4000]),
    said('speaker 1', [1000, 3000]),
    said(undefined, [3000, 90_000]),
    said('SPEAKER_01', [4000, 5000]),
  ];
  expect(computeSpeakerStats(entries)).toEqual([
    { speakerId: 'SPEAKER_01', durationMs: 3000, percentage: 75 },
    { speakerId: 'SPEAKER_00', durationMs: 1000, percentage: 25 },
  ]);
  // A total of zero gives an empty list instead of a division by zero.
  expect(computeSpeakerStats([said('SPEAKER_00', [10, 10])])).toEqual([]);
});
