/*
 * Checks with worked numbers how a gap in a transcript is planned, filled and merged. The cases
 * follow the data: a gap is cut into a piece, heard segments are taken or left for the next piece,
 * a repeat at the seam is dropped, and the rest goes between the existing entries. Times are
 * milliseconds from the start of the recording, except createdAt, which is wall-clock time.
 */
import { expect, test } from 'vitest';
import type { TranscriptEntry, TranscriptSegment } from '#shared/transcript/entry.ts';
import { acceptGapSegments, dropSeamRepeat, mergeGapEntries, planGapPiece } from './gap-text.ts';

const MINUTE = 60_000;
const said = (start: number, end: number, text = 'words'): TranscriptSegment => ({ start, end, text });

test('a gap is cut into pieces of the length that the engine takes', () => {
  const plan = (startMs: number, endMs: number, pieceMs = 5 * MINUTE) =>
    planGapPiece({ startMs, endMs }, pieceMs);
  expect(plan(300, 300 + 5 * MINUTE)).toEqual({
    range: { start: 0, end: 5 * MINUTE + 1300 },
    pieceEnd: 5 * MINUTE + 300,
    isLast: true,
  });
  // One millisecond too many calls for a second piece: 300,001 is over 300,000, so this one ends
  // at 1000 + 300,000.
  expect(plan(1000, 1001 + 5 * MINUTE)).toMatchObject({ pieceEnd: 5 * MINUTE + 1000, isLast: false });
  expect(plan(0, 500 * MINUTE, Number.POSITIVE_INFINITY).isLast).toBe(true);
});

test('a piece takes what was said in it, and leaves a cut sentence to the next one', () => {
  const gap = { startMs: 10_000, endMs: 60_000 };
  const last = planGapPiece(gap, MINUTE);
  // It ends at 30 s, and is heard until 31 s.
  const first = planGapPiece(gap, 20_000);
  const accept = (piece: typeof last, ...heard: TranscriptSegment[]) => {
    const { segments, nextStartMs } = acceptGapSegments(heard, gap, piece);
    return [segments.map(({ start, end }) => [start, end]), nextStartMs];
  };
  // 9600 to 10,300 has 300 ms in the gap but 400 before it, so it counts as text from before. 9900
  // to 10,300 has 300 in and 100 outside: it stays, with its start moved to 10,000.
  expect(accept(last, said(9600, 10_300), said(9900, 10_300), said(12_000, 13_000, ' '))).toEqual([
    [[10_000, 10_300]],
    60_000,
  ]);
  expect(accept(last, said(59_900, 60_800), said(60_000, 60_900))).toEqual([[[59_900, 60_800]], 60_000]);
  // A segment is whole if it ends by 30,750, which is the range's end of 31,000 less the guard of
  // 250. 30,800 is past that, so the next piece starts at 14,000.
  expect(accept(first, said(11_000, 14_000), said(28_000, 30_800))).toEqual([[[11_000, 14_000]], 14_000]);
  expect(accept(first)).toEqual([[], 30_000]);
  // One long sentence: its beginning must not be lost with its end.
  expect(accept(first, said(12_000, 30_800))).toEqual([[], 12_000]);
  // This one starts with the gap, so leaving it for the next piece would repeat the same piece for
  // ever. It is taken although it is cut.
  expect(accept(first, said(10_000, 30_800))).toEqual([[[10_000, 30_800]], 30_800]);
});

test('words that were heard on both sides of a seam are there once', () => {
  for (const [before, filled, pause, after] of [
    ['and then we ', ' then we moved on', 200, 'moved on'],
    ['and then we', 'then we moved on', 400, 'then we moved on'],
    ['an idea', 'and so on', 100, 'and so on'],
    ['the end', 'end', 100, null],
    ['这是我们的', '我们的计划', 100, '计划'],
    ['one', 'two', 100, 'two'],
  ] as const) {
    const existing = [{ createdAt: 0, segments: [said(0, 500, 'earlier'), said(1000, 2000, before)] }];
    // The text before ends at 2000, so a pause of 400 is past the window of 300 and nothing is
    // dropped. "an idea" and "and so on" share an "a", but it is the end of a longer word and
    // doesn't count.
    const [first] = dropSeamRepeat(existing, [said(2000 + pause, 5000, filled)]);
    expect(first?.text ?? null).toBe(after);
  }
});

test('filled lines stand where they were said, with the time at which they were', () => {
  const entry = (start: number): TranscriptEntry => ({
    createdAt: start,
    segments: [said(start, start + 900)],
  });
  const existing = [entry(0), { createdAt: 1, relativeStart: 90_000, originalText: 'old' }];
  const filled = [said(10_000, 30_000, 'a'), said(30_000, 41_000, 'b'), said(50_000, 51_000, 'c')];
  // The first filled line starts at 10,000, so the lines go in before the entry at 90,000. The
  // base of 1,000,000 plus that start gives createdAt 1,010,000.
  const merged = mergeGapEntries(existing, filled, 1_000_000);
  expect(
    merged.map(({ createdAt, segments }) => [createdAt, segments?.map(({ text }) => text).join('')]),
  ).toEqual([
    [0, 'words'],
    [1_010_000, 'ab'],
    [1_050_000, 'c'],
    [1, undefined],
  ]);
  expect(merged[1]).toMatchObject({ hasSpeakerLabels: false, speaker: '', relativeStart: 10_000 });
  expect(mergeGapEntries(existing, [], null)).toBe(existing);
});
