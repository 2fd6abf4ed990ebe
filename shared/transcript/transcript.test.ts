/*
 * Checks the transcript helpers on plain values: speaker ids and names, turns, texts and times,
 * stored entries, emptiness and the engine of a line. Where the timing or speaker of a segment
 * matters, `segment` builds it from seconds. Input from other programs is written out raw instead,
 * since it has to be malformed.
 */
import { expect, test } from 'vitest';
import type { TranscriptEntry } from './entry.ts';
import {
  calculateSpeakerOffset,
  canonicalSpeakerId,
  groupSegmentsByTurn,
  hueFromId,
  resolveSpeakerName,
} from './speakers.ts';
import { parseTranscriptEntries } from './stored.ts';
import {
  engineForLine,
  formatEntry,
  formatSegment,
  formatTimestamp,
  getOriginalText,
  isTranscriptContentEmpty,
} from './text.ts';

/**
 * The helpers count in milliseconds: `segment(65, 66, …)` starts at 65,000, which prints as 1:05.
 * Without a speaker the property is absent rather than undefined.
 */
const segment = (start: number, end: number, text: string, speaker?: string) => ({
  start: start * 1000,
  end: end * 1000,
  text,
  ...(speaker === undefined ? {} : { speaker }),
});

test('ids with the same number name one speaker', () => {
  expect(['speaker 3', 'SPEAKER_03', ' 3 ', 'x', 'SPEAKER_123'].map(canonicalSpeakerId)).toEqual([
    'SPEAKER_03',
    'SPEAKER_03',
    'SPEAKER_03',
    'SPEAKER_00',
    'SPEAKER_123',
  ]);
  // From elsewhere an id may be anything.
  const start = performance.now();
  // On many digits before a letter, a backtracking pattern could try again from each digit, in
  // time that grows with the square of the length. The limit below catches that.
  expect(canonicalSpeakerId(`${'1'.repeat(60_000)}x`)).toBe('SPEAKER_00');
  expect(performance.now() - start).toBeLessThan(2000);
  // Both keys name speaker 2; the canonical one wins.
  expect(resolveSpeakerName('speaker 2', { 'speaker 2': 'Lee', SPEAKER_02: 'Kim' })).toBe('Kim');
  // A blank id stays nameless, though an id without a number, such as `x`, becomes SPEAKER_00.
  expect(resolveSpeakerName(' ', { SPEAKER_00: 'Kim' })).toBeUndefined();
  // One past the number in use: 4 + 1.
  expect(calculateSpeakerOffset([{ createdAt: 0, segments: [segment(0, 1, 'a', 'SPEAKER_4')] }])).toBe(5);
  expect(hueFromId('a')).not.toBe(hueFromId('b'));
});

test('turns end with the speaker; a lone speaker is split at pauses and after a minute', () => {
  const starts = (segments: Parameters<typeof groupSegmentsByTurn>[0]) =>
    groupSegmentsByTurn(segments).map((turn) => turn.startTime / 1000);
  // A pause of 3 s splits the lone speaker.
  expect(starts([segment(0, 5, 'a', 'S1'), segment(8, 10, 'b', 'S1')])).toEqual([0, 8]);
  // The same pause splits nothing once a second speaker is there.
  expect(starts([segment(0, 5, 'a', 'S1'), segment(8, 9, 'b', 'S1'), segment(9, 10, 'c', 'S2')])).toEqual([
    0, 9,
  ]);
  // No pauses here: the third segment begins when the turn has lasted 60 s.
  expect(starts([segment(0, 30, 'a', 'S1'), segment(30, 60, 'b', 'S1'), segment(60, 70, 'c', 'S1')])).toEqual(
    [0, 60],
  );
  // Without speakers not even 95 s of silence splits.
  expect(starts([segment(0, 5, 'a'), segment(100, 200, 'b')])).toEqual([0]);
});

test('texts of entries', () => {
  const entry = (texts: string[], speaker?: string): TranscriptEntry => ({
    createdAt: 0,
    segments: texts.map((text, index) => segment(index, index + 1, text, speaker)),
  });
  // With a speaker, texts are trimmed, empty ones dropped and the rest joined by spaces. Without
  // one, as below, pieces may break inside a word, so they are joined as they are.
  expect(getOriginalText(entry([' Hello ', '', 'world'], 'S1'))).toBe('Hello world');
  expect(getOriginalText(entry(['Hel', 'lo ']))).toBe('Hello');
  expect(formatSegment(segment(12, 14, 'text', 'speaker 2'), { SPEAKER_02: 'Kim' })).toBe(
    '[0:12 | Kim] text',
  );
  expect(
    formatEntry({ createdAt: 0, segments: [segment(0, 1, 'a', 'S1'), segment(65, 66, 'b', 'S2')] }),
  ).toBe('[0:00 | SPEAKER_01] a\n[1:05 | SPEAKER_02] b');
  expect(formatEntry({ createdAt: 0, originalText: 'old' })).toBe('old');
  expect([3_725_000, 65_000].map(formatTimestamp)).toEqual(['1:02:05', '1:05']);
});

test('entries of other programs are read as far as they make sense', () => {
  const entry = { originalText: null, segments: [null, { text: 5 }, { text: 'kept', speaker: 1 }] };
  const texts = (entries: unknown) => parseTranscriptEntries(JSON.stringify(entries)).map(getOriginalText);
  // Unusable segments are dropped one by one, and a bad speaker doesn't cost a segment its text.
  expect(texts([entry, { segments: 'x' }, { originalText: 'old', speaker: 1 }])).toEqual(['kept', '', 'old']);
  const translated = [{ segments: [{ text: 'seven', translatedText: 7 }] }];
  expect(parseTranscriptEntries(JSON.stringify(translated))).toEqual([
    { segments: [{ text: 'seven', translatedText: '7' }] },
  ]);
  // One element that is no object voids the whole list, the good entry included.
  expect(texts([entry, 'x'])).toEqual([]);
});

// Only what is surely without text counts as empty; content that can't be read or understood
// counts as filled.
test.each([
  [null, true],
  [' ', true],
  ['[]', true],
  ['[{"originalText":""},{"segments":[]}]', true],
  ['[{"segments":[{"start":0,"end":1,"text":"hi"}]}]', false],
  ['[{"originalText":"","translatedText":null}]', true],
  ['[{"createdAt":1}]', false],
  ['[{"segments":"x"}]', false],
  ['not json', false],
  ['{}', false],
])('an empty transcript: %s → %s', (content, expected) => {
  expect(isTranscriptContentEmpty(content)).toBe(expected);
});

test('the engine of a line is that of the session running then', () => {
  // The keys end in the session's start in milliseconds. The first line comes 50 s after one start
  // and 50 s before the next; a line at the very start belongs to the new session.
  const engines = { 'standard-1700000000000': 'device', 'diarization-1700000100000': 'cloud', bad: 3 };
  expect(engineForLine(engines, 1_700_000_050_000)).toBe('device');
  expect(engineForLine(engines, 1_700_000_100_000)).toBe('cloud');
  // Without a time, the engine is known only if all sessions agree, as in the next case.
  expect(engineForLine(engines)).toBe('unknown');
  expect(engineForLine({ import: 'cloud', 'gap-7': 'cloud' })).toBe('cloud');
  expect(engineForLine({ import: 'cloud', 'standard-1700000000000': 'cloud' }, 1_800_000_000_000)).toBe(
    'unknown',
  );
});
