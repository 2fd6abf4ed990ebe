/*
 * Checks how matches are numbered and located, how a time finds its row, when rows can be edited
 * or kept, and what copying yields. The first three tests share the sample entries, so a change to
 * those moves the numbers expected there; the copying test has its own.
 */
import { expect, test } from 'vitest';
import { splitTextByQuery } from '#renderer/editor/search/highlighted-text.tsx';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { buildTranscriptRows, findRowIndexAtTime, findRowIndexForMatch, paragraphsOf } from '../view/rows.ts';
import { formatTranscriptForCopy } from './copy-text.ts';
import {
  buildTranscriptSearchIndex,
  findMatchLocation,
  getSectionSearchText,
  offsetKey,
} from './search-index.ts';

const segment = (start: number, text: string, speaker?: string, translatedText?: string) => ({
  start,
  end: start + 1000,
  text,
  ...(speaker && { speaker }),
  ...(translatedText && { translatedText }),
});

/**
 * These make four rows: one for each speaker of the first entry, then one for each of the other
 * two entries.
 */
const entries: TranscriptEntry[] = [
  {
    createdAt: 1,
    relativeStart: 0,
    segments: [segment(0, '– The cat sat', 'SPEAKER_00'), segment(4200, 'the cat.', 'SPEAKER_03')],
  },
  { createdAt: 2, originalText: 'A cat\n\n  and a CAT ' },
  { createdAt: 3, segments: [segment(9900, 'nothing here', undefined, '고양이 cat')] },
];

test('matches are numbered as their marks are, and lead to the row that shows them', () => {
  // The original has one match in each segment of the first entry and two in the second entry.
  // Translated, the third entry adds one, while the others fall back to their original text.
  for (const [isTranslated, total] of [
    [false, 4],
    [true, 5],
  ] as const) {
    const index = buildTranscriptSearchIndex(entries, 'cat', isTranslated);
    expect(index.totalMatchCount).toBe(total);
    const marks = paragraphsOf(getSectionSearchText(entries[1] as TranscriptEntry, isTranslated));
    expect(marks.map((text) => splitTextByQuery(text, 'cat', 0).matchCount)).toEqual([1, 1]);
    expect(index.segmentOffsets.get(offsetKey(0, 1))).toBe(1);
    expect(index.fallbackOffsets.get(1)).toBe(2);
    // An offset is there even for a segment without matches, and counts only those before it: 1 +
    // 1 + 2.
    expect(index.segmentOffsets.get(offsetKey(2, 0))).toBe(4);
  }
  const rows = buildTranscriptRows(entries);
  const index = buildTranscriptSearchIndex(entries, 'cat', true);
  const rowsOfMatches = [0, 1, 2, 3, 4].map((match) => {
    const location = findMatchLocation(index, match);
    return location && findRowIndexForMatch(rows, location);
  });
  // Matches 2 and 3 are both in the second entry, hence row 2 twice.
  expect(rowsOfMatches).toEqual([0, 1, 2, 2, 3]);
  expect([-1, 5].map((match) => findMatchLocation(index, match))).toEqual([null, null]);
  // The dot is taken literally; as a pattern it would find every 'cat'.
  expect(buildTranscriptSearchIndex(entries, 'c.t', true).totalMatchCount).toBe(0);
});

test('a moment leads to the row that begins in its second, else to the last one before it', () => {
  const rows = buildTranscriptRows(entries);
  // 9000 lies before the start at 9900 but in the same second, so it gives row 3. 6000 falls back
  // to row 1, which began at 4200.
  expect([9000, 6000, 12_000, 100].map((ms) => findRowIndexAtTime(rows, ms))).toEqual([3, 1, 3, 0]);
  // An entry without a start time can't be found by time.
  expect(findRowIndexAtTime(buildTranscriptRows([entries[1] as TranscriptEntry]), 5)).toBe(-1);
});

test('only a row that shows its whole entry can be edited, and rows of old lines stay the same', () => {
  const [first, second, third] = entries as [TranscriptEntry, TranscriptEntry, TranscriptEntry];
  const one: TranscriptEntry = {
    createdAt: 4,
    segments: [segment(0, 'a', 'S1'), segment(1, 'b', 'SPEAKER_01')],
  };
  // The first entry is split between two speakers, so neither row shows all of it. 'S1' and
  // 'SPEAKER_01' count as one speaker, which leaves the other entry whole.
  expect(buildTranscriptRows([first, one]).map(({ canEditGroup }) => canEditGroup)).toEqual([
    false,
    false,
    true,
  ]);
  const before = buildTranscriptRows([first, second]);
  // Compared by identity: given the earlier rows, the builder has to hand back the same objects.
  expect(
    buildTranscriptRows([first, second, third], before)
      .slice(0, 3)
      .every((row, index) => row === before[index]),
  ).toBe(true);
  expect(buildTranscriptRows([second, first])[0]?.sectionIndex).toBe(0);
});

test('the copied text names speakers and times as asked', () => {
  const options = {
    variant: 'original',
    speakerLabel: (number: number) => `Speaker ${number}`,
    includeTimestamps: false,
  } as const;
  // SPEAKER_03 has no name and becomes number 4, 'speaker 1' finds the name under SPEAKER_01, and
  // the blank entry vanishes. 3 723 000 ms are 1 h, 2 min and 3 s.
  const spoken: TranscriptEntry[] = [
    { createdAt: 1, speaker: 'SPEAKER_03', segments: [segment(3_723_000, 'Hello.', 'SPEAKER_03', 'Hallo.')] },
    { createdAt: 2, speaker: 'speaker 1', originalText: 'Yes.' },
    { createdAt: 3, originalText: ' ' },
  ];
  const cases = [
    [{}, 'Speaker 4: Hello.\nAnn: Yes.'],
    [{ variant: 'translated' }, 'Speaker 4: Hallo.\nAnn: Yes.'],
    [{ includeTimestamps: true }, '[1:02:03] Speaker 4: Hello.\nAnn: Yes.'],
    [{ includeSpeakers: false }, 'Hello.\nYes.'],
  ] as const;
  for (const [change, text] of cases) {
    expect(
      formatTranscriptForCopy(spoken, { ...options, speakerNames: { SPEAKER_01: 'Ann' }, ...change }),
    ).toBe(text);
  }
  expect(
    formatTranscriptForCopy(
      [
        { createdAt: 1, originalText: 'One.' },
        { createdAt: 2, originalText: 'Two.' },
      ],
      options,
    ),
  ).toBe('One.\n\nTwo.');
});
