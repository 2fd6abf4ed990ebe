/*
 * Tests the stored transcript together with what is built on it: metadata, chunks, the recent
 * lines and the offset for new audio. Most tests write through the store's functions into a fresh
 * library with one note, then read back entries or raw metadata. The tests on speaker ids and on
 * chunks work on values alone. The last one makes real audio files and needs `ffmpeg` on the path.
 */
import { execFileSync } from 'node:child_process';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { NoteComponentsRepository } from '../components/note-components-repository.ts';
import { createTestLibrary, type TestLibrary } from '../test-library.ts';
import { readRecentTranscript } from './recent-transcript.ts';
import {
  buildDiarizedEntries,
  chunkSegmentsIntoEntries,
  getNoteDiarizationMode,
  resolveTranscriptOffset,
} from './transcript-entries.ts';
import { setSpeakerColorInMetadata, setSpeakerNameInMetadata } from './transcript-metadata.ts';
import { calculateInitialOffset } from './transcript-offset.ts';
import {
  appendEntries,
  getExistingEntries,
  recordTranscriptionEngine,
  renameSpeakersShownAs,
  replaceEntries,
  setSpeakerColorHue,
  setSpeakerDisplayName,
  updateEntries,
} from './transcript-store.ts';

let library: TestLibrary;

beforeEach(async () => {
  library = createTestLibrary();
  await library.addNote('note');
  // `calculateInitialOffset` logs and warns as it works, which would fill the test output.
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

afterEach(() => {
  vi.restoreAllMocks();
  library.remove();
});

const line = (text: string, createdAt = 1): TranscriptEntry => ({ createdAt, originalText: text });
const texts = async () => (await getExistingEntries('note')).map(({ originalText }) => originalText);
/**
 * Writes the text straight into a component, past `appendEntries`, so that a test can start from
 * text that is no list of entries.
 */
const store = (contentText: string) =>
  new NoteComponentsRepository().createNoteComponent({
    note_id: 'note',
    component_type: 'transcript',
    title: 'Transcript',
    content_text: contentText,
  });

test('lines are added to what is stored at that moment, and nothing is lost', async () => {
  expect(await appendEntries('note', [])).toEqual({ status: 'skipped', reason: 'empty_entries' });
  await appendEntries('note', [line('one — 하나')]);
  // The three writes start without waiting for each other. Had any of them worked from entries
  // read before another's write, a line or the `sessionId` would be missing afterwards.
  await Promise.all([
    appendEntries('note', [line('two'), line('three')]),
    updateEntries('note', (entries) => entries.map((entry) => ({ ...entry, sessionId: 's' }))),
    appendEntries('note', [line('"four"]')]),
  ]);
  expect(await texts()).toEqual(['one — 하나', 'two', 'three', '"four"]']);
  expect((await getExistingEntries('note'))[0]?.sessionId).toBe('s');

  // The note is only marked as deleted. Its four lines stay readable, but a fifth is refused with
  // a reason instead of an error.
  await library.store.execute("UPDATE lecture_notes SET deleted_at = 'now'");
  expect(await appendEntries('note', [line('five')])).toEqual({ status: 'skipped', reason: 'note_deleted' });
  expect(await texts()).toHaveLength(4);
});

// Text that isn't a list of entries has to survive as the words of one entry before the new line.
// This includes valid JSON of another shape, such as a list of strings or a single object, and
// plain text that merely ends in a bracket.
test.each([
  ['[]', []],
  [' [ {"originalText":"kept"} ] ', ['kept']],
  ['Old text, [not] a list]', ['Old text, [not] a list]']],
  ['["a","b"]', ['["a","b"]']],
  ['{"text":"x"}', ['{"text":"x"}']],
])('a line after the stored text %s', async (stored, before) => {
  await store(stored);
  await appendEntries('note', [line('new')]);
  expect(await texts()).toEqual([...before, 'new']);
  // The line went into the component that was there, not into a second one.
  expect(await library.store.getAll('SELECT id FROM note_components')).toHaveLength(1);
});

test('a finished transcript is marked, and engines and speakers stay beside it', async () => {
  // The engine is noted before there are any entries, and must still be there after both calls of
  // `replaceEntries`.
  await recordTranscriptionEngine('note', 'standard-1', 'device');
  await replaceEntries('note', [line('one')]);
  await recordTranscriptionEngine('note', 'standard-1', 'device');
  await recordTranscriptionEngine('note', 'standard-2', 'cloud');
  await setSpeakerDisplayName('note', 'speaker 1', 'Kim');
  await setSpeakerColorHue('note', 'SPEAKER_01', 40);
  await setSpeakerDisplayName('note', 'SPEAKER_02', 'Kim');
  await replaceEntries('note', [line('two')], { recordingSessionId: 's', transcriptCompletedAt: 'then' });
  // "speaker 1" and "SPEAKER_01" are one speaker, who thus is Kim in hue 40. The other Kim,
  // SPEAKER_02, has no stored hue and goes by the default one, so the name stays. The second call
  // finds nobody left and names no note.
  expect(await renameSpeakersShownAs('Kim', 40, 'Lee')).toEqual(['note']);
  expect(await renameSpeakersShownAs('Kim', 40, 'Lee')).toEqual([]);

  const [component] = await new NoteComponentsRepository().getNoteComponentsByType('note', 'transcript');
  expect(JSON.parse(component?.metadata ?? '')).toEqual({
    transcriptionEngines: { 'standard-1': 'device', 'standard-2': 'cloud' },
    speakerSettingsVersion: 1,
    speakerNames: { SPEAKER_01: 'Lee', SPEAKER_02: 'Kim' },
    speakerColors: { SPEAKER_01: 40 },
    recordingSessionId: 's',
    transcriptCompletedAt: 'then',
  });
  // With `wholeNote` the new engine takes the place of those noted before, instead of joining
  // them.
  await recordTranscriptionEngine('note', 'import', 'cloud', { wholeNote: true });
  const [changed] = await new NoteComponentsRepository().getNoteComponentsByType('note', 'transcript');
  expect(JSON.parse(changed?.metadata ?? '').transcriptionEngines).toEqual({ import: 'cloud' });
});

test('the end of a transcript is read without the rest, and entries without a word are left out', async () => {
  expect(await readRecentTranscript('note', 3)).toEqual({ lines: [], speakerNames: {}, speakerColors: {} });
  // The third text looks like broken JSON, so brackets and quotes inside a text must not be taken
  // for the borders of entries. The fourth is blank.
  await appendEntries('note', [line('one'), line('two'), line('{"three": ]', 3), line(' \t', 4)]);
  const segments = [{ start: 65_000, end: 66_000, text: 'four ', speaker: 'speaker 3' }];
  await appendEntries('note', [{ createdAt: 5, segments }]);
  await setSpeakerDisplayName('note', 'SPEAKER_03', 'Lee');
  // Five entries are stored and the last three are read, at indexes 2, 3 and 4. The blank one at 3
  // still counts towards the three, so two lines remain. Their ids join `createdAt` with the index
  // in the whole transcript: "3-2" and "5-4".
  expect(await readRecentTranscript('note', 3)).toEqual({
    lines: [
      { id: '3-2', text: '{"three": ]', startMs: 0 },
      { id: '5-4', text: 'four', speakerId: 'SPEAKER_03', startMs: 65_000 },
    ],
    speakerNames: { SPEAKER_03: 'Lee' },
    speakerColors: {},
  });
});

test('one speaker has one name and one colour, however the id is spelled', () => {
  const stored = JSON.stringify({
    other: 1,
    speakerNames: { SPEAKER_3: 'A', SPEAKER_03: 'B', SPEAKER_1: ' ' },
  });
  // Both spellings of speaker 3 make way for the canonical one, and the blank name of SPEAKER_1 is
  // dropped along the way. The new name loses its leading space first and is then cut from 41
  // characters to 40.
  const named = setSpeakerNameInMetadata(stored, 'speaker 3', ` ${'x'.repeat(41)}`);
  expect(JSON.parse(named)).toEqual({
    other: 1,
    speakerSettingsVersion: 1,
    speakerNames: { SPEAKER_03: 'x'.repeat(40) },
  });
  // A blank name removes the speaker's entry. As it was the last, the `speakerNames` key goes too,
  // while the unknown key `other` stays.
  expect(JSON.parse(setSpeakerNameInMetadata(named, 'SPEAKER_3', ' '))).toEqual({
    other: 1,
    speakerSettingsVersion: 1,
  });
  // Hues are rounded and brought into 0–359: -30 becomes 330, and 725.6 becomes 726 and then 6.
  // NaN is no hue, so nothing is stored. Metadata that isn't JSON counts as an empty record.
  const hues = [-30, 725.6, Number.NaN].map(
    (hue) => JSON.parse(setSpeakerColorInMetadata('not json', '1', hue)).speakerColors?.SPEAKER_01,
  );
  expect(hues).toEqual([330, 6, undefined]);
});

test('segments become entries of half a minute, turns one each', () => {
  const segments = [
    [0, 10],
    [12, 25],
    [28, 31],
    [40, 45],
  ].map(([start = 0, end = 0]) => ({
    start: start * 1000,
    end: end * 1000,
    text: `${start}`,
  }));
  // `undefined` takes the default of 30 seconds. The first chunk closes with the segment that ends
  // at 31 seconds, so the second starts at 40,000, which with the base of 100 gives 40,100.
  const entries = chunkSegmentsIntoEntries(segments, undefined, 100);
  expect(entries.map(({ createdAt, segments }) => [createdAt, segments?.length])).toEqual([
    [100, 3],
    [40_100, 1],
  ]);
  expect(chunkSegmentsIntoEntries([])).toEqual([]);
  const [turn] = buildDiarizedEntries(
    [{ speaker: 'SPEAKER_00', segments, startTime: 5, text: 'x' }],
    'en',
    1000,
  );
  expect(turn).toMatchObject({
    createdAt: 1005,
    relativeStart: 5,
    speaker: 'SPEAKER_00',
    targetLanguage: 'en',
  });
  // The chunks carry no speaker labels and the turn does, hence "mixed".
  expect(getNoteDiarizationMode([...entries, turn as TranscriptEntry])).toBe('mixed');
});

test('a recording goes on after the text and after the audio, whichever is longer', async () => {
  expect(resolveTranscriptOffset([{ ...line('a'), relativeStart: 7000 }])).toEqual({
    offsetMs: 7000,
    source: 'relative-start',
    exact: false,
  });
  // A known recording length is preferred to a bare start, even when it is shorter.
  expect(resolveTranscriptOffset([{ ...line('a'), relativeStart: 7000 }], 3000)).toMatchObject({
    offsetMs: 3000,
  });

  const components = new NoteComponentsRepository();
  for (const name of ['a.mp3', 'b.webm']) {
    const file = library.path(`recordings/${name}`);
    execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'sine=duration=2', file]);
    await components.createNoteComponentWithFile(
      { note_id: 'note', component_type: 'recording', title: name },
      file,
    );
  }
  // About four seconds of audio are there already, but without entries the offset stays 0.
  expect(await calculateInitialOffset('note')).toBe(0);
  await appendEntries('note', [{ createdAt: 1, segments: [{ start: 0, end: 1500, text: 'a' }] }]);
  // Two tones of two seconds outlast the text, which ends at 1500. The bounds leave room because
  // encoded files needn't last exactly as long as the tone.
  expect(await calculateInitialOffset('note')).toBeGreaterThan(3900);
  expect(await calculateInitialOffset('note')).toBeLessThan(4200);
  await appendEntries('note', [{ createdAt: 1, segments: [{ start: 0, end: 9000, text: 'a' }] }]);
  // Now the text ends later than the audio, and its end is taken exactly.
  expect(await calculateInitialOffset('note')).toBe(9000);
});
