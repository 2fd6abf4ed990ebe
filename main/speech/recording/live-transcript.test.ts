/*
 * Drives `LiveTranscript` against a test library with one note and checks which entries then stand
 * in that note. A test hands over segments with `take`, waits for the write with `flush` and ends
 * with `finish`, which gets the final segments; in between it may edit the note as a user would.
 * `said` builds segments from short strings, and `lines` turns stored entries back into similar
 * ones. The library, the saves and both flags are made anew before each test; the transcript reads
 * the flags through callbacks, so a test can flip them midway.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import {
  getExistingEntries,
  getSpeakerNames,
  setSpeakerDisplayName,
  updateEntries,
} from '#main/notes/transcripts/transcript-store.ts';
import type { TranscriptEntry, TranscriptSegment } from '#shared/transcript/entry.ts';
import { LiveTranscript, type LiveTranscriptOptions } from './live-transcript.ts';

let library: TestLibrary;
let saves: (readonly TranscriptSegment[])[];
let isOver: boolean;
let hasTold: boolean;

beforeEach(async () => {
  library = createTestLibrary();
  await library.addNote('note');
  saves = [];
  isOver = false;
  hasTold = false;
});
afterEach(() => {
  // Done after each test, even a failed one: timers left fake would not fire by themselves in the
  // tests that follow.
  vi.useRealTimers();
  library.remove();
});

/**
 * The defaults are a note's first recording, with speakers and without a language to translate to;
 * `options` is spread last and so overrides them.
 */
const createTranscript = (options: Partial<LiveTranscriptOptions>) =>
  new LiveTranscript({
    noteId: 'note',
    mode: 'diarization',
    startedAt: 1_000_000,
    appendOffsetMs: 0,
    speakerOffset: 0,
    targetLanguage: null,
    translate: async (segments) => segments,
    isOver: () => isOver,
    hasToldSpeakers: () => hasTold,
    onSaved: (segments) => saves.push(segments),
    ...options,
  });

/** "1A hello": said in the second second by speaker A. */
function said(...lines: string[]): TranscriptSegment[] {
  return lines.map((line) => {
    // "2C hello" gives start 2000, end 2800 and SPEAKER_02. Without a letter `id` is empty, and
    // the segment has no `speaker` field at all.
    const [, second, speaker, text = ''] = /^(\d+)([A-Z]?) (.*)$/.exec(line) ?? [];
    const start = Number(second) * 1000;
    const id = speaker && `SPEAKER_0${speaker.charCodeAt(0) - 65}`;
    return { start, end: start + 800, text, ...(id && { speaker: id }) };
  });
}

/**
 * An entry of SPEAKER_01 with the texts "a" and "b" becomes "1 a b". A missing speaker and empty
 * texts are dropped, so an entry with neither becomes an empty string.
 */
const linesOf = (entries: readonly TranscriptEntry[]) =>
  entries.map(({ speaker, segments = [] }) =>
    [speaker?.replace('SPEAKER_0', ''), ...segments.map(({ text }) => text)].filter(Boolean).join(' '),
  );
const lines = async () => linesOf(await getExistingEntries('note'));

test('with speakers, the transcript is corrected as more is heard, and what the user did to it stays', async () => {
  await updateEntries('note', () => [{ createdAt: 1, segments: said('0A from before') }]);
  // Times move by 90 seconds and speakers by one: "1A" starts at 91,000 and belongs to SPEAKER_01.
  // `createdAt` is `startedAt` plus the 1,000 ms into this recording, without the offset.
  const transcript = createTranscript({ appendOffsetMs: 90_000, speakerOffset: 1 });
  transcript.take(said('1A one', '2A two', '3A three'));
  await transcript.flush();
  const [, turn] = await getExistingEntries('note');
  expect(turn).toMatchObject({ createdAt: 1_001_000, relativeStart: 91_000, speaker: 'SPEAKER_01' });
  expect(turn?.segments?.[0]).toMatchObject({ start: 91_000, end: 91_800 });

  // A text is changed, a line deleted, a line added by hand, and the note's beginning too.
  await updateEntries('note', ([before, own]) => [
    { ...before, originalText: 'kept', segments: [] } as TranscriptEntry,
    {
      ...own,
      segments: [
        { ...own?.segments?.[0], text: 'ONE' } as TranscriptSegment,
        { start: 92_900, end: 92_950, text: 'by hand', speaker: 'SPEAKER_01' },
        own?.segments?.[2] as TranscriptSegment,
      ],
    } as TranscriptEntry,
  ]);
  // The third line is corrected from A to B and so becomes an entry of its own under number 2.
  // "two" stays deleted though the recogniser sends it again.
  transcript.take(said('1A one', '2A two', '3B three', '4A four'));
  await transcript.flush();
  expect(await lines()).toEqual(['', '1 ONE by hand', '2 three', '1 four']);
  // Speaker and text are merged separately: the first line moves to number 2 and still says "ONE".
  transcript.take(said('1B one', '2A two', '3B three', '4A four', '5A five'));
  await transcript.flush();
  expect(await lines()).toEqual(['', '2 ONE', '1 by hand', '2 three', '1 four five']);
  // The end of "five" in the note's time: 90,000 + 5,000 + 800.
  expect(transcript.transcribedUntilMs).toBe(95_800);

  // All is deleted: it doesn't come back, and what is said from now on is written.
  await updateEntries('note', () => []);
  // The first five lines were written before, so their absence counts as a deletion; "six" never
  // was, and is added.
  expect(
    await transcript.finish(said('1B one', '2A two', '3B three', '4A four', '5A five', '6A six')),
  ).toBeTruthy();
  expect(await lines()).toEqual(['1 six']);
});

test('speakers that the user has named keep their numbers at the end', async () => {
  const transcript = createTranscript({});
  transcript.take(said('1A I am Kim', '2C hello', '3A bye'));
  await transcript.flush();
  await setSpeakerDisplayName('note', 'SPEAKER_02', 'Lee');
  // The recogniser numbers anew, and has found somebody else.
  const end = await transcript.finish(said('1B I am Kim', '2A hello', '3B bye', '4C who'));
  // Lines are matched by their times: the final B was 0 while recording, and the final A was 2,
  // the number that Lee's name hangs on. "who" has no live line and gets 3, the first number after
  // those taken.
  expect(await lines()).toEqual(['0 I am Kim', '2 hello', '0 bye', '3 who']);
  expect(end && [...end.speakers]).toEqual([
    ['SPEAKER_01', 'SPEAKER_00'],
    ['SPEAKER_00', 'SPEAKER_02'],
    ['SPEAKER_02', 'SPEAKER_03'],
  ]);
});

test('speakers keep the numbers that the notetaker was told, and may have written into the note', async () => {
  const live = said('1A my turn', '2C hello', '3A bye');
  const final = said('1B my turn', '2A hello', '3B bye');
  const transcript = createTranscript({});
  transcript.take(live);
  // Set after `take` and before `finish`. Nobody is named here, so this flag alone has to keep the
  // numbers: the final B is 0 again and the final A is 2.
  hasTold = true;
  await transcript.finish(final);
  expect(await lines()).toEqual(['0 my turn', '2 hello', '0 bye']);
});

test('a further recording gives speakers that the note knows their old numbers and names', async () => {
  await updateEntries('note', () => [{ createdAt: 1, speaker: 'SPEAKER_01', segments: said('0B before') }]);
  await setSpeakerDisplayName('note', 'SPEAKER_00', 'Kim');
  const transcript = createTranscript({ appendOffsetMs: 90_000, speakerOffset: 2 });
  transcript.take(said('1A one', '2B two', '3C three', '4D four'));
  await transcript.flush();
  // While it ran: one is named for the first time, and another is said to be somebody else than Kim.
  await setSpeakerDisplayName('note', 'SPEAKER_02', 'Lee');
  await setSpeakerDisplayName('note', 'SPEAKER_03', 'Kim’s sister');
  // While recording, A to D became 2 to 5. This says that the recogniser's A is the note's 1, and
  // its B the note's 0, who is Kim.
  const known = new Map([
    ['SPEAKER_00', 'SPEAKER_01'],
    ['SPEAKER_01', 'SPEAKER_00'],
  ]);
  await transcript.finish(said('1A one', '2B two', '3C three', '4D four'), known);
  // A moves from 2 to 1 and takes the name Lee along. B stays 3, because the name that the user
  // gave it outweighs the match with Kim. C and D keep their live numbers.
  expect(await lines()).toEqual(['1 before', '1 one', '3 two', '4 three', '5 four']);
  expect(await getSpeakerNames('note')).toEqual({
    SPEAKER_00: 'Kim',
    SPEAKER_01: 'Lee',
    SPEAKER_03: 'Kim’s sister',
  });
});

test('who is heard only at the end of a further recording gets no number of an earlier speaker', async () => {
  await updateEntries('note', () => [{ createdAt: 1, speaker: 'SPEAKER_00', segments: said('0A before') }]);
  await setSpeakerDisplayName('note', 'SPEAKER_00', 'Kim');
  const transcript = createTranscript({ appendOffsetMs: 90_000, speakerOffset: 1 });
  // Without an earlier `take` there are no live numbers to match, so counting begins at
  // `speakerOffset`, just past Kim's 0.
  const end = await transcript.finish(said('1A a short word', '2B and another'));
  expect(await lines()).toEqual(['0 before', '1 a short word', '2 and another']);
  expect(end && [...end.speakers.values()]).toEqual(['SPEAKER_01', 'SPEAKER_02']);
});

test('with speakers, saves of a busy moment are made together', async () => {
  // The rest of the event loop stays real, so that writes to the store can end while the timers
  // stand still.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const transcript = createTranscript({});
  const textsSaved = async () => {
    // Each waits until the writes before it have ended.
    for (let turn = 0; turn < 30; turn++) await library.store.writeTransaction(() => {});
    return saves.map((segments) => segments.length);
  };
  transcript.take(said('1A one'));
  expect(await textsSaved()).toEqual([1]);
  transcript.take(said('1A one', '2A two'));
  transcript.take(said('1A one', '2A two', '3A three'));
  // The next save is due 1,500 ms after the first. It then holds all three lines, so the two calls
  // of `take` cost one write.
  vi.advanceTimersByTime(1499);
  expect(await textsSaved()).toEqual([1]);
  vi.advanceTimersByTime(1);
  expect(await textsSaved()).toEqual([1, 3]);
  // After a quiet while the next one goes at once.
  vi.advanceTimersByTime(1500);
  transcript.take(said('1A one', '2A two', '3A three', '4A four'));
  expect(await textsSaved()).toEqual([1, 3, 4]);
  // From here on neither `take` nor `flush` may change the note.
  isOver = true;
  transcript.take(said('9A too late'));
  await transcript.flush();
  expect(await lines()).toEqual(['0 one two three four']);
});

test.each(['standard', 'diarization'] as const)(
  'a line stands in the note before its translation, which comes later (%s)',
  async (mode) => {
    const answers: (() => void)[] = [];
    const transcript = createTranscript({
      mode,
      targetLanguage: 'de',
      translate: (segments) =>
        new Promise((resolve) => {
          // Each request leaves its resolver here, so the test decides when a translation arrives.
          answers.push(() =>
            resolve(segments.map((one) => ({ ...one, translatedText: `${one.text} (de)` }))),
          );
        }),
    });
    const speaker = mode === 'diarization' ? 'A' : '';
    const first = said(`1${speaker} one`);
    const second = said(`2${speaker} two`);
    transcript.take(first);
    await transcript.flush();
    expect(await lines()).toHaveLength(1);
    // With speakers `take` gets the whole transcript so far, without them just the new lines.
    transcript.take(speaker ? [...first, ...second] : second);
    await transcript.flush();
    answers.shift()?.();
    // The second request may come only once the first is answered. On an empty list the next
    // `shift` would answer nothing, without an error.
    await vi.waitFor(() => expect(answers).toHaveLength(1));
    // Not awaited yet, as the last answer comes from this test: `finish` has to cope with a
    // translation still under way, and both must be in the note afterwards.
    const finishing = transcript.finish([...first, ...second]);
    answers.shift()?.();
    await finishing;
    const segments = (await getExistingEntries('note')).flatMap((entry) => entry.segments ?? []);
    expect(segments.map(({ translatedText }) => translatedText)).toEqual(['one (de)', 'two (de)']);
  },
);

test('a line that could not be saved comes with the next one', async () => {
  const transcript = createTranscript({ mode: 'standard' });
  transcript.take(said('1 one'));
  await transcript.flush();
  // Without its table the save fails; `flush` must resolve all the same, and "two" must not be
  // lost.
  await library.store.exec('ALTER TABLE note_components RENAME TO away');
  transcript.take(said('2 two'));
  await transcript.flush();
  await library.store.exec('ALTER TABLE away RENAME TO note_components');
  expect(await lines()).toEqual(['one']);
  transcript.take(said('3 three'));
  expect(await transcript.finish(said('1 one', '2 two', '3 three', '4 four'))).toBeTruthy();
  // "two" and "three" share an entry because they were written together. "four" came with `finish`
  // alone, and "one", saved long before, isn't written twice.
  expect(await lines()).toEqual(['one', 'two three', 'four']);
});
