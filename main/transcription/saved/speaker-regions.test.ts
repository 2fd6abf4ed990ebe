/*
 * Checks how mixed-speaker text is found and cut into stretches to write down anew, and how
 * speakerless lines get speakers. Turns and lines are built by hand in milliseconds, so each
 * expected number follows from the limits in the two modules: 2000 ms or a fifth for a second
 * speaker, 400 ms of noise, 500 or 1000 ms of padding, two minutes of context. Several checks
 * compare identity, because the code tells segments and entries apart by object, not by content.
 */
import { expect, test } from 'vitest';
import type { TranscriptEntry, TranscriptSegment } from '#shared/transcript/entry.ts';
import {
  flattenTranscriptSegments,
  isMixedSpeakerSegment,
  planRetranscriptionRegions,
  sharesSpeech,
} from './speaker-regions.ts';
import { labelSpeakerlessEntries, planSpeakerWindows, renameToNoteSpeakers } from './speakerless-lines.ts';

const turn = (speaker: string, start: number, end: number): TranscriptSegment => ({
  ...{ start, end, text: '', speaker },
});
const said = (start: number, end: number, text = 'words'): TranscriptSegment => ({ start, end, text });

test('a segment is mixed from the shares on that count as a second speaker', () => {
  // The limit is the larger of 2000 ms and a fifth of the length: both give 2000 for 10 s, while
  // for 20 s the share decides with 4000.
  for (const [length, second, isMixed] of [
    [10_000, 2000, true],
    [10_000, 1999, false],
    [20_000, 4000, true],
    [20_000, 3999, false],
  ] as const) {
    const timeline = [turn('A', 0, length - second), turn('B', length - second, length)];
    expect(isMixedSpeakerSegment(said(0, length), timeline)).toBe(isMixed);
  }
  const region = [{ start: 0, end: 5000 }];
  // The overlap must reach 400 ms or half of the shorter span. From 4750 to 5250 the half is 250
  // and so is the overlap; from 4800 only 200 is left. The empty span needs 0, so only the demand
  // for a positive overlap rejects it.
  for (const [start, end, shares] of [
    [4700, 9700, false],
    [4600, 9600, true],
    [4750, 5250, true],
    [4800, 5300, false],
    [5000, 5000, false],
  ] as const) {
    expect([start, sharesSpeech({ start, end }, region)]).toEqual([start, shares]);
  }
});

test('what is written down anew is cut where the speakers change', () => {
  const plan = (segments: TranscriptSegment[], ...timeline: TranscriptSegment[]) => {
    const { chunks, replaced } = planRetranscriptionRegions(segments, timeline);
    // indexOf compares by identity, so a copied segment would show up as -1.
    return [chunks.map(({ start, end }) => [start, end]), replaced.map((one) => segments.indexOf(one))];
  };
  const mixed = said(10_000, 20_000);
  const [A, B] = [turn('A', 10_000, 15_000), turn('B', 15_000, 20_000)];
  expect(plan([said(0, 5000)], turn('A', 0, 5000))).toEqual([[], []]);
  // With no other turn near, both ends get the open padding of 500 ms.
  expect(plan([mixed], A, B)).toEqual([[[9500, 20_500]], [0]]);
  // The start is halfway between 9400 and 10,000. Halfway to the next turn would be 21,500, but
  // padding stops at 1000 ms, hence 21,000.
  expect(plan([mixed], turn('B', 0, 9400), A, B, turn('A', 23_000, 30_000))).toEqual([[[9700, 21_000]], [0]]);
  // The turn goes on in the next line, which is then written anew too.
  expect(plan([mixed, said(20_000, 24_000)], A, turn('B', 15_000, 24_000))).toEqual([
    [[9500, 24_500]],
    [0, 1],
  ]);
  // 200 less 500 would be negative, so the start is held at 0.
  expect(plan([said(200, 9000)], turn('A', 200, 5000), turn('B', 5000, 9000))).toEqual([[[0, 9500]], [0]]);
});

test('old lines without times last until the next one', () => {
  const entries = [
    { createdAt: 0, relativeStart: 1000, originalText: 'one', translatedText: 'eins' },
    { createdAt: 0, relativeStart: 4000, segments: [said(4000, 5000)] },
    { createdAt: 0, relativeStart: 9000, originalText: 'last' },
  ];
  const flat = flattenTranscriptSegments(entries);
  // The first text ends where the next entry starts, at 4000; the last has no next entry and gets
  // 1 ms.
  expect(flat).toEqual([
    { start: 1000, end: 4000, text: 'one', translatedText: 'eins' },
    said(4000, 5000),
    { start: 9000, end: 9001, text: 'last' },
  ]);
  expect(flat[1]).toBe(entries[1]?.segments?.[0]);
});

test('voices become the speakers whose lines they say', () => {
  const known = [turn('SPEAKER_00', 0, 10_000), turn('SPEAKER_01', 10_000, 12_000)];
  const rename = (...timeline: TranscriptSegment[]) => {
    const { timeline: named, matched, added } = renameToNoteSpeakers(timeline, known, 2);
    return [named.map(({ speaker }) => speaker), matched, added];
  };
  // Each voice shares exactly 2000 ms with its speaker, which is just enough; one millisecond less
  // makes it a new speaker, numbered from the given index 2.
  expect(rename(turn('x', 0, 2000), turn('y', 10_000, 12_000))).toEqual([['SPEAKER_00', 'SPEAKER_01'], 2, 0]);
  expect(rename(turn('x', 0, 1999))).toEqual([['SPEAKER_02'], 0, 1]);
  // Both sound like the first one: who has said more of it is it.
  expect(rename(turn('x', 0, 3000), turn('y', 3000, 12_000))).toEqual([['SPEAKER_02', 'SPEAKER_00'], 1, 1]);
});

test('only lines without a speaker are changed, and only where all of them were heard', () => {
  const line = (speaker: string | null, start: number, end: number): TranscriptEntry => ({
    createdAt: 1_000_000 + start,
    relativeStart: start,
    segments: [said(start, end)],
    ...(speaker && { speaker, hasSpeakerLabels: true }),
  });
  const entries = [
    line('speaker 3', 0, 200_000),
    line(null, 200_000, 205_000),
    line(null, 205_000, 208_000),
    line('SPEAKER_00', 208_000, 210_000),
  ];
  const windows = planSpeakerWindows(entries);
  // The later line offers only 2000 of its 60,000 ms. The unused 58,000 goes to the earlier side,
  // so the window starts 118,000 before 200,000.
  expect(windows).toEqual([{ start: 82_000, end: 210_000 }]);
  expect(planSpeakerWindows(entries.slice(1, 3))).toEqual([]);
  expect(planSpeakerWindows(entries.slice(3))).toEqual([]);

  const [window = { start: 0, end: 0 }] = windows;
  // Voice a overlaps the known line of speaker 3; voice b overlaps no labelled line and so becomes
  // the next new number, 4.
  const timeline = [turn('a', 82_000, 205_000), turn('b', 205_000, 208_000)];
  const labelled = labelSpeakerlessEntries(entries, [{ window, timeline }]);
  expect(labelled).toMatchObject({ labeledSegments: 2, matched: 1, added: 1 });
  expect(labelled.entries.map(({ speaker }) => speaker)).toEqual([
    ...['speaker 3', 'SPEAKER_03', 'SPEAKER_04', 'SPEAKER_00'],
  ]);
  // The base time is 1,200,000 less 200,000, and the new entry's start is added to it again.
  expect(labelled.entries[1]).toMatchObject({ createdAt: 1_200_000, hasSpeakerLabels: true });
  expect(labelled.entries[3]).toBe(entries[3]);

  // The two speakerless lines form one run that ends at 208,000, so this window misses its end and
  // neither line is changed.
  const tooShort = { ...window, end: 207_000 };
  expect(labelSpeakerlessEntries(entries, [{ window: tooShort, timeline }])).toMatchObject({
    entries,
    labeledSegments: 0,
  });
});
