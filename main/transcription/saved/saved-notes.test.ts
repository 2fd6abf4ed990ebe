/*
 * Runs retranscription and diarization on a recorded note through the same functions that the
 * handlers call, and checks the stored lines, speaker names, gaps and the job's end. The
 * recogniser is under the tests' control: `onSecond` is a hook into its progress, and `tellsApart`
 * makes it give speakers. The tests share one library and the note "talk", so each that depends on
 * its text writes that first. A start answers before the work is done, so `jobEnds` is awaited
 * before results are read. One test calls `splitEntries` directly, with no job.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { acquireNoteWork } from '#main/database/note-work.ts';
import { listTranscriptGaps, recordTranscriptGap } from '#main/notes/transcripts/transcript-gaps.ts';
import {
  getExistingEntries,
  getSpeakerNames,
  replaceEntries,
  setSpeakerDisplayName,
} from '#main/notes/transcripts/transcript-store.ts';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { cancelBackgroundJob, getActiveBackgroundJob } from '../jobs/background-job.ts';
import { createImportTest, type ImportTest } from '../test-import.ts';
import { splitEntries } from './diarization.ts';
import { diarizeNoteTranscript, retranscribeNote } from './note-job.ts';
import { planRetranscriptionRegions } from './speaker-regions.ts';

let notes: ImportTest;

beforeAll(async () => {
  for (const level of ['log', 'debug', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
  notes = await createImportTest();
  await notes.library.addNote('empty');
  await notes.addRecordedNote('talk', 6, [[0, 6]]);
});
afterAll(() => notes.remove());
// Puts back the defaults, so a hook that hangs or edits the note in one test doesn't reach into
// the next.
beforeEach(() => {
  notes.recogniser.onSecond = () => {};
  notes.recogniser.tellsApart = false;
});

/**
 * Times are in milliseconds. The creation time is 1,000,000 plus the start, so lines written
 * together agree on when the recording began; `lines` takes the 1,000,000 off again.
 */
const line = (start: number, end: number, text: string, speaker?: string): TranscriptEntry => ({
  createdAt: 1_000_000 + start,
  relativeStart: start,
  segments: [{ start, end, text }],
  ...(speaker && { speaker, hasSpeakerLabels: true }),
});
const write = (...entries: TranscriptEntry[]) => replaceEntries('talk', entries);
/**
 * The speaker is left out of a row that has none: `[0, 'kept']` beside `[0, 'SPEAKER_00',
 * 'first']`.
 */
const lines = async () =>
  (await getExistingEntries('talk')).map(({ createdAt, speaker, segments = [] }) => [
    createdAt - 1_000_000,
    ...(speaker ? [speaker] : []),
    segments.map(({ text }) => text).join(' '),
  ]);
const retranscribe = () => notes.inNotes(() => retranscribeNote('talk', 'en'));
const diarize = () => notes.inNotes(() => diarizeNoteTranscript('talk'));

test('a recording is written down anew at the times when it was said, and its gaps with it', async () => {
  await write(line(3000, 4000, 'old'));
  // Covers the three seconds before the old line, which the new transcript fills.
  const gap = { noteId: 'talk', startMs: 0, endMs: 3000, sessionId: null, wallClockBaseMs: null, wait: null };
  await notes.inNotes(() => recordTranscriptGap(gap));
  expect(await retranscribe()).toMatchObject({ success: true, noteId: 'talk' });
  expect(getActiveBackgroundJob()).toMatchObject({ fileName: 'talk', jobType: 'existing-note' });
  // The first job is still at work, so a second is refused with an answer and doesn't throw.
  expect(await diarize()).toMatchObject({ success: false });
  expect(await notes.jobEnds()).toMatchObject({ status: 'completed', progress: 100 });
  // The old line began at 3000 with the creation time 1,003,000, which puts the start of the
  // recording at 1,000,000. The new line begins there, hence 0.
  expect(await lines()).toEqual([[0, 'word 0 word 1 word 2 word 3 word 4 word 5']]);
  expect(await listTranscriptGaps('talk')).toEqual([]);
});

test('a transcript with speakers gets new ones, whom nobody has named yet', async () => {
  // One of two lines has a speaker, which is enough for the retranscription to ask for speakers.
  await write(line(0, 1000, 'one'), line(1000, 2000, 'two', 'SPEAKER_01'));
  await setSpeakerDisplayName('talk', 'SPEAKER_01', 'Ben');
  notes.recogniser.tellsApart = true;
  // Whatever a crash, or a window that reads just then, would find.
  const { database } = notes.library;
  // The trigger copies each updated state of a note component, so states that lasted for a moment
  // can be checked afterwards too.
  database.exec(`CREATE TABLE written (text, metadata);
    CREATE TRIGGER watch AFTER UPDATE ON note_components
      BEGIN INSERT INTO written VALUES (new.content_text, new.metadata); END`);
  await retranscribe();
  await notes.jobEnds();
  expect((await lines()).slice(0, 2)).toEqual([
    [0, 'SPEAKER_00', 'word 0'],
    [1000, 'SPEAKER_01', 'word 1'],
  ]);
  expect(await getSpeakerNames('talk')).toBeNull();
  // Would find a state in which the new text stands beside the old name. "Ben" belonged to the
  // former SPEAKER_01, so text and names have to change in one write.
  const misnamed = "SELECT * FROM written WHERE text LIKE '%word 1%' AND metadata LIKE '%Ben%'";
  expect(database.prepare(misnamed).all()).toEqual([]);
  // The library is shared, and the trigger would go on recording the later tests' writes.
  database.exec('DROP TRIGGER watch');
});

test('speakers are found in a saved text, and what was corrected meanwhile stays', async () => {
  await write(line(0, 1000, 'first'), line(1000, 2000, 'mistaken'), line(2000, 6000, 'long talk'));
  notes.recogniser.tellsApart = true;
  let passes = 0;
  notes.recogniser.onSecond = async (second) => {
    // Each pass of the recogniser begins at second 0. The first listens for speakers, the second
    // transcribes the long talk again, so an edit at second 1 of the second falls after the plan
    // was made and before the write.
    if (second === 0) passes++;
    // While the long talk is listened to again.
    if (passes === 2 && second === 1) {
      await write(line(0, 1000, 'first'), line(1000, 2000, 'corrected'), line(2000, 6000, 'long talk'));
    }
  };
  expect(await diarize()).toMatchObject({ success: true });
  expect(await notes.jobEnds()).toMatchObject({ status: 'completed', jobType: 'diarize-note' });
  const found = await lines();
  // The correction is kept and still gets its speaker, since labels are given to the text as
  // stored at the write.
  expect(found.slice(0, 2)).toEqual([
    [0, 'SPEAKER_00', 'first'],
    [1000, 'SPEAKER_01', 'corrected'],
  ]);
  // Both speak for two seconds of it, so it was listened to again.
  expect(
    found
      .slice(2)
      .map((one) => one.at(-1))
      .join(' '),
  ).toMatch(/^word 0 word 1/);
  // Now that its lines have speakers, the transcript is no longer in a mode that diarization
  // accepts.
  expect(await diarize()).toEqual({ success: false, errorCode: 'standard_transcript_required' });
});

test('text that was heard anew takes the place of the old where there is some, and nobody has changed it', () => {
  const turn = (speaker: string, start: number, end: number) => ({ start, end, text: '', speaker });
  // The turn changes at 5000, in the middle of the one old line from 0 to 10,000, so that line has
  // to be heard again.
  const timeline = [turn('SPEAKER_00', 0, 5000), turn('SPEAKER_01', 5000, 10_000)];
  const old = [line(0, 10_000, 'mixed')];
  const plan = planRetranscriptionRegions(
    old.flatMap(({ segments = [] }) => segments),
    timeline,
  );
  const fresh = [{ start: 5000, end: 9000, text: 'fresh' }];
  // Three cases: new text replaces "mixed", an empty result leaves it, and a line corrected since
  // the plan was made keeps its correction though new text is there.
  for (const [stored, heard, expected] of [
    [old, [fresh], 'fresh'],
    [old, [[]], 'mixed'],
    [[line(0, 10_000, 'corrected')], [fresh], 'corrected'],
  ] as const) {
    const entries = splitEntries(stored, timeline, plan, heard);
    expect(entries.flatMap(({ segments = [] }) => segments.map(({ text }) => text))).toEqual([expected]);
  }
});

test('lines without a speaker get one beside those that have theirs', async () => {
  await write(
    line(0, 1000, 'one', 'SPEAKER_07'),
    line(1000, 2000, 'two'),
    line(2000, 3000, 'three', 'SPEAKER_07'),
  );
  // Unlike a retranscription, labelling the remaining lines must leave this name in place.
  await setSpeakerDisplayName('talk', 'SPEAKER_07', 'Ben');
  notes.recogniser.tellsApart = true;
  await diarize();
  expect(await notes.jobEnds()).toMatchObject({ status: 'completed' });
  // The second voice gets the number after the highest in use, 08 after 07, and lines that had a
  // speaker keep theirs.
  expect(await lines()).toEqual([
    [0, 'SPEAKER_07', 'one'],
    [1000, 'SPEAKER_08', 'two'],
    [2000, 'SPEAKER_07', 'three'],
  ]);
  expect(await getSpeakerNames('talk')).toEqual({ SPEAKER_07: 'Ben' });
});

test('work that is refused, cancelled or hears nobody changes nothing', async () => {
  // This note was added without a recording, so the answer comes before any job is created.
  expect(await notes.inNotes(() => retranscribeNote('empty', 'en'))).toEqual({
    success: false,
    errorCode: 'recording_missing',
  });
  await write(line(0, 1000, 'kept'));
  // Holds the note as other work would. The start then rejects, because the claim is made outside
  // the `try` that turns errors into answers.
  const release = acquireNoteWork(notes.auth.getCurrentUserId(), ['talk'], 'recording');
  await expect(retranscribe()).rejects.toThrow('note_work_active');
  release();

  for (const start of [retranscribe, diarize]) {
    // Resolves once the recogniser has got to second 2, so the cancel meets work that is under
    // way.
    const reached = Promise.withResolvers<void>();
    notes.recogniser.onSecond = (second) => {
      if (second < 2) return;
      reached.resolve();
      // Never settles, so the recogniser stays stuck there and the job can't reach its end by
      // itself before the cancel.
      return new Promise(() => {});
    };
    const answer = await start();
    await reached.promise;
    await notes.inNotes(() => cancelBackgroundJob(answer.success ? answer.jobId : ''));
    expect(await notes.jobEnds()).toMatchObject({ status: 'cancelled' });
  }
  // Lets the recogniser run through again. `tellsApart` is false here, so it hears no speakers and
  // the job ends in an error.
  notes.recogniser.onSecond = () => {};
  await diarize();
  expect(await notes.jobEnds()).toMatchObject({ status: 'error', error: '화자를 찾지 못했습니다.' });
  // After two cancelled jobs and a failed one the text is as it was written at the start.
  expect(await lines()).toEqual([[0, 'kept']]);
});
