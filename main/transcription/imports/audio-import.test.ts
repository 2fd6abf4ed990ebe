/*
 * Runs whole imports against a library on disk with a recogniser that the tests steer, and checks
 * what is left in notes, transcripts, recordings and marks of unfinished imports. A test sets
 * onSecond to settle text, throw or hang at a given second of sound, begins an import, and waits
 * for jobEnds before it looks. The library is shared by the tests and fills up as they run, so
 * each compares with the note ids taken before it began. Crashes are imitated by saving a mark
 * during an import and writing it back afterwards.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { acquireNoteWork } from '#main/database/note-work.ts';
import { getMeetingNotesService } from '#main/documents/registry.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { listTranscriptGaps } from '#main/notes/transcripts/transcript-gaps.ts';
import { getRecordingDurationMs } from '#main/notes/transcripts/transcript-offset.ts';
import {
  appendEntries,
  getExistingEntries,
  replaceEntries,
} from '#main/notes/transcripts/transcript-store.ts';
import { MAX_AUDIO_IMPORT_FILES } from '#shared/recording/audio-import.ts';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { cancelBackgroundJob, endBackgroundJob } from '../jobs/background-job.ts';
import { createImportTest, type ImportTest } from '../test-import.ts';
import { resolveExistingNoteUploadMode, startAudioImport } from './audio-import.ts';
import { firstParts, whileUntouched } from './first-parts.ts';
import { parseTranscribeAudioFilesRequest } from './import-request.ts';
import { finishInterruptedImports } from './interrupted-import.ts';

let imports: ImportTest;
let noteIds: string[];

beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  imports = await createImportTest();
  // Later numbers rest on these lengths: one.mp3 lasts 3 s and two.final.wav 2 s, and two words
  // are heard in each, at 0 s and 1 s.
  imports.makeSound('one.mp3', 3, [[0, 2]]);
  imports.makeSound('two.final.wav', 2, [[0, 2]]);
  // It exists, so the check at the start lets it through, and it fails only when its own turn
  // comes.
  writeFileSync(imports.library.path('../broken.mp3'), 'no sound at all');
});
afterAll(() => imports.remove());
beforeEach(() => {
  // Tests replace these two and don't put them back. A handler that hangs would otherwise stop the
  // import of the next test.
  imports.recogniser.onSecond = () => {};
  imports.recogniser.tellsApart = false;
  noteIds = notes().map(({ id }) => id);
});

/**
 * Deleted notes keep their row with deleted_at set, so they are left out here. The order by id is
 * relied on below, where the notes are expected in the order of their files.
 */
const notes = () =>
  imports.library.database
    .prepare('SELECT id, title FROM lecture_notes WHERE deleted_at IS NULL ORDER BY id')
    .all() as { id: string; title: string }[];
const newNotes = () => notes().filter(({ id }) => !noteIds.includes(id));
const recordings = () =>
  readdirSync(imports.library.path('recordings')).filter((name) => !name.startsWith('.'));
/**
 * Reads segments alone: an entry that has just originalText adds nothing. The speaker is left out
 * where there is none, so plain transcripts compare as pairs.
 */
const wordsOf = (entries: TranscriptEntry[]) =>
  entries.flatMap(({ segments }) =>
    (segments ?? []).map(({ start, text, speaker }) => [start, text, ...(speaker ? [speaker] : [])]),
  );

/**
 * A name with a slash is looked for inside the library, others beside it. The target is typed
 * loosely because startAudioImport takes unknown input and checks it itself.
 */
const begin = (names: string[], target: object, more = {}) =>
  imports.inNotes(() =>
    startAudioImport({
      files: names.map((fileName) => ({
        filePath: imports.library.path(fileName.includes('/') ? fileName : `../${fileName}`),
        fileName,
      })),
      target,
      language: 'en',
      ...more,
    }),
  );

test('each file becomes a note with its recording, and a broken one costs only itself', async () => {
  const answer = await begin(['one.mp3', 'broken.mp3', 'two.final.wav'], {
    kind: 'new-note',
    mode: 'separate',
  });
  expect(answer).toMatchObject({ success: true });
  // The first job is still running, so a second import is refused at once and doesn't wait in a
  // queue.
  expect(await begin(['one.mp3'], { kind: 'new-note', mode: 'separate' })).toMatchObject({ success: false });
  const job = await imports.jobEnds();
  // The job counts as completed although one of its files failed; the failure shows in the list of
  // files.
  expect(job).toMatchObject({ status: 'completed', progress: 100 });
  expect(job?.batch?.files.map(({ status }) => status)).toEqual(['completed', 'error', 'completed']);

  const made = newNotes();
  // Only the last extension is cut off, so "two.final.wav" becomes "two.final". The broken file
  // has left no note.
  expect(made.map(({ title }) => title)).toEqual(['one', 'two.final']);
  const [first = { id: '' }] = made;
  expect(wordsOf(await getExistingEntries(first.id))).toEqual([
    [0, 'word 0'],
    [1000, 'word 1'],
  ]);
  expect(Math.abs((await getRecordingDurationMs(first.id)) - 3000)).toBeLessThan(100);
});

test('merged files go on where the one before ended, with speakers of their own', async () => {
  imports.recogniser.tellsApart = true;
  await begin(
    ['two.final.wav', 'one.mp3'],
    { kind: 'new-note', mode: 'merge' },
    { diarizationEnabled: true },
  );
  expect(await imports.jobEnds()).toMatchObject({ status: 'completed' });
  const made = newNotes();
  expect(made).toHaveLength(1);
  const entries = await getExistingEntries(made[0]?.id ?? '');
  // Rounds to tenths of a second, since the first file's length needn't be exactly 2 s: an offset
  // of 2040 ms becomes 20 tenths, and so 2.
  const words = wordsOf(entries).map(([start, ...rest]) => [Math.round(Number(start) / 100) / 10, ...rest]);
  // The second file starts where the first ended, at 2 s, and its own two speakers are shifted by
  // the two that are there already.
  expect(words).toEqual([
    [0, 'word 0', 'SPEAKER_00'],
    [1, 'word 1', 'SPEAKER_01'],
    [2, 'word 0', 'SPEAKER_02'],
    [3, 'word 1', 'SPEAKER_03'],
  ]);
  expect(entries.every(({ hasSpeakerLabels }) => hasSpeakerLabels)).toBe(true);
});

test('a cancelled import leaves everything as it was', async () => {
  await imports.library.addNote('kept');
  // The note gets text and a recording first, so that a cancel has something it could damage.
  await begin(['two.final.wav'], { kind: 'existing-note', noteId: 'kept' });
  await imports.jobEnds();
  const before = [await getExistingEntries('kept'), await getRecordingDurationMs('kept'), recordings()];

  for (const target of [
    { kind: 'existing-note', noteId: 'kept' },
    { kind: 'new-note', mode: 'separate' },
  ]) {
    const reached = Promise.withResolvers<void>();
    // Second 0 goes through as usual. From second 1 on the promise never settles, which holds the
    // import halfway until it is cancelled.
    imports.recogniser.onSecond = (second) => {
      if (second < 1) return;
      reached.resolve();
      return new Promise(() => {});
    };
    const answer = await begin(['one.mp3', 'two.final.wav'], target);
    await reached.promise;
    await imports.inNotes(() => cancelBackgroundJob(answer.success ? answer.jobId : ''));
    const job = await imports.jobEnds();
    expect(job.status).toBe('cancelled');
    // Both are skipped: the file that was being transcribed and the one that still waited.
    expect(job.batch?.files.map(({ status }) => status)).toEqual(['skipped', 'skipped']);
    expect([await getExistingEntries('kept'), await getRecordingDurationMs('kept'), recordings()]).toEqual(
      before,
    );
    // "kept" was added after the ids were taken, so it counts as new. Nothing else may be there,
    // not even the note that the second target had begun.
    expect(newNotes().map(({ id }) => id)).toEqual(['kept']);
  }
});

test('a note in which somebody writes during its import outlives a cancel', async () => {
  const reached = Promise.withResolvers<void>();
  imports.recogniser.onSecond = () => {
    reached.resolve();
    return new Promise(() => {});
  };
  const answer = await begin(['one.mp3'], { kind: 'new-note', mode: 'separate' });
  await reached.promise;
  // The note is in the database while its import is still running, which is why somebody can write
  // in it. The default keeps the destructuring from throwing if there is none; the test then fails
  // further on.
  const [{ id = '' } = {}] = newNotes();
  await imports.inNotes(async () => {
    const documents = getMeetingNotesService();
    await documents.ensureSession(id);
    // This edit is what makes the difference: in the test before, the cancel took the unfinished
    // note away.
    await documents.saveUserEdit(id, [{ type: 'p', children: [{ text: 'My own words' }] }]);
    await cancelBackgroundJob(answer.success ? answer.jobId : '');
  });
  expect((await imports.jobEnds()).status).toBe('cancelled');
  expect(newNotes().map((note) => note.id)).toEqual([id]);
});

test('what a file had said before the speech engine failed stays in the note', async () => {
  // The text of the first second is settled before the quota error comes at second 2, so there is
  // something to keep. The gap that remains therefore starts at 1000 ms, where that text ends.
  imports.recogniser.onSecond = (second) => {
    if (second === 0) imports.recogniser.settle([{ start: 0, duration: 1, text: 'first words' }]);
    if (second === 2) throw new Error('CLOUD_TRANSCRIPTION_QUOTA_EXCEEDED');
  };
  await begin(['one.mp3'], { kind: 'new-note', mode: 'separate' });
  expect(await imports.jobEnds()).toMatchObject({
    status: 'error',
    errorCode: 'CLOUD_TRANSCRIPTION_QUOTA_EXCEEDED',
  });
  const [note] = newNotes();
  expect(wordsOf(await getExistingEntries(note?.id ?? ''))).toEqual([[0, 'first words']]);
  // The sound is kept beyond the settled text; without it there would be nothing from which to
  // fill the gap.
  expect(await getRecordingDurationMs(note?.id ?? '')).toBeGreaterThan(1500);
  // The rest of the sound can still be written down.
  expect(await listTranscriptGaps(note?.id)).toMatchObject([{ startMs: 1000, wait: 'quota' }]);
});

test('text that finds the disk full is saved once there is room again', async () => {
  const { database } = imports.library;
  const pages = () => Number(database.prepare('PRAGMA page_count').get()?.page_count);
  // 220,000 characters, far more than is likely to fit into the free room of the pages that the
  // database has already.
  const words = 'many words '.repeat(20_000);
  imports.recogniser.onSecond = (second) => {
    if (second === 1) imports.recogniser.settle([{ start: 0, duration: 1, text: words }]);
    if (second !== 2) return;
    // SQLite may not grow past its present number of pages, so the next large write fails as it
    // would on a full disk.
    database.exec(`PRAGMA max_page_count = ${pages()}`);
    throw new Error('CLOUD_TRANSCRIPTION_SERVER_ERROR');
  };
  await begin(['one.mp3'], { kind: 'new-note', mode: 'separate' });
  expect(await imports.jobEnds()).toMatchObject({ status: 'error' });
  const [{ id = '' } = {}] = newNotes();
  expect(await getExistingEntries(id)).toEqual([]);
  const marks = () => readdirSync(imports.library.path('unfinished-imports'));
  // The mark outlives the failed job as long as the text isn't saved, so a crash in between would
  // still be noticed.
  expect(marks()).toHaveLength(1);
  database.exec('PRAGMA max_page_count = 1000000');
  // The test doesn't ask for another save; it waits until the pending one succeeds by itself. The
  // mark may go only after that.
  await vi.waitFor(async () => expect(wordsOf(await getExistingEntries(id))).toHaveLength(1));
  await vi.waitFor(() => expect(marks()).toEqual([]));
});

const namesOfInterrupted = async () => (await imports.inNotes(finishInterruptedImports)).names;

test('a file that is imported again after a crash is there once, unless its first part was changed', async () => {
  const folder = imports.library.path('unfinished-imports');
  let mark = '';
  // The mark has to be read while the import runs, because it is gone once the import ends.
  imports.recogniser.onSecond = () => {
    for (const name of readdirSync(folder)) mark = readFileSync(`${folder}/${name}`, 'utf8');
  };
  /** As a crash before the text was saved leaves it. */
  const importUntilCrash = async () => {
    await begin(['one.mp3'], { kind: 'new-note', mode: 'separate' });
    await imports.jobEnds();
    const noteId: string = JSON.parse(mark).noteId;
    // Emptying the transcript and putting the mark back gives the state after a crash: a note with
    // sound, no text, and a mark that points to it.
    await replaceEntries(noteId, []);
    writeFileSync(`${folder}/mark`, mark);
    expect(await imports.inNotes(finishInterruptedImports)).toEqual({ names: ['one.mp3'], kept: [] });
    return noteId;
  };
  const kept: string[] = [];
  const stopListening = firstParts.on('kept', (name) => kept.push(name));
  const first = await importUntilCrash();
  // Orvo has written down by itself what there was of the sound.
  const words = [{ createdAt: 1, originalText: 'word 0' }];
  // Written under whileUntouched, the words don't count as a change by the user, so the next
  // import of this file may still replace the note.
  await imports.inNotes(() => whileUntouched(first, () => replaceEntries(first, words)));

  const second = await importUntilCrash();
  // The note of the first try is gone and the second has taken its place, without a "kept" event.
  expect(newNotes().map(({ id }) => id)).toEqual([second]);
  expect(kept).toEqual([]);
  // The same words, but outside whileUntouched. Now they count as a change, so the next import
  // must leave this note and make another beside it.
  await replaceEntries(second, words);
  await begin(['one.mp3'], { kind: 'new-note', mode: 'separate' });
  await imports.jobEnds();
  expect(newNotes()).toHaveLength(2);
  expect(kept).toEqual(['one.mp3']);
  // The listener sits on a shared emitter and would go on collecting after this test.
  stopListening();
});

test('a crash leaves no empty note behind, and a way to the text of what was imported', async () => {
  const folder = imports.library.path('unfinished-imports');
  const marks: string[] = [];
  imports.recogniser.onSecond = () => {
    // Keeps the first mark that is seen and ignores the later reads, unlike the test above, which
    // keeps the last.
    for (const name of readdirSync(folder)) marks[0] ??= readFileSync(`${folder}/${name}`, 'utf8');
  };
  await begin(['one.mp3'], { kind: 'new-note', mode: 'separate' });
  await imports.jobEnds();
  const noteId = newNotes()[0]?.id ?? '';
  expect(readdirSync(folder)).toEqual([]);
  const startAgain = (markedNote: string) => {
    // Puts the mark back with another note's id in it, so one recorded mark serves for several
    // kinds of crash.
    writeFileSync(`${folder}/mark`, marks[0]?.replace(noteId, markedNote) ?? '');
    return namesOfInterrupted();
  };

  // The crash came after the last write.
  expect(await startAgain(noteId)).toEqual([]);
  expect(await listTranscriptGaps(noteId)).toEqual([]);

  // With its text gone the same mark means lost work: the file is named, and its whole sound of
  // about 3 s is listed as a gap.
  await replaceEntries(noteId, []);
  expect(await startAgain(noteId)).toEqual(['one.mp3']);
  const [gap] = await listTranscriptGaps(noteId);
  expect(gap?.startMs).toBe(0);
  expect(Math.abs((gap?.endMs ?? 0) - 3000)).toBeLessThan(100);
  // What comes after the sound without text stands where it is heard.
  await begin(['two.final.wav'], { kind: 'existing-note', noteId });
  // The transcript is empty, so the offset is the length of the recording, and the first word of
  // the second file stands at 3000 ms, not at 0.
  await imports.jobEnds();
  expect(Math.abs(Number(wordsOf(await getExistingEntries(noteId))[0]?.[0]) - 3000)).toBeLessThan(100);

  // A note without sound or text is removed, though its file is still named. The second call finds
  // a mark whose note is gone, and names nothing.
  await imports.library.addNote('bare');
  expect(await startAgain('bare')).toEqual(['one.mp3']);
  expect(newNotes().map(({ id }) => id)).toEqual([noteId]);
  expect(await startAgain('bare')).toEqual([]);

  // The crash came while the second file waited for the first.
  marks.length = 0;
  imports.recogniser.onSecond = () => {
    // Reads once, at the first second, when the mark of the running file and that of the waiting
    // one are both there.
    if (marks.length > 0) return;
    for (const name of readdirSync(folder)) marks.push(readFileSync(`${folder}/${name}`, 'utf8'));
  };
  await begin(['one.mp3', 'two.final.wav'], { kind: 'new-note', mode: 'separate' });
  await imports.jobEnds();
  expect(readdirSync(folder)).toEqual([]);
  // startAgain uses the first mark. The shorter one belongs to the file that waited, as the name
  // expected below shows.
  marks.sort((a, b) => a.length - b.length);
  expect(await startAgain('')).toEqual(['two.final.wav']);
});

test('an import that ends because Orvo is quit is told of at the next start', async () => {
  const reached = Promise.withResolvers<void>();
  imports.recogniser.onSecond = () => {
    reached.resolve();
    return new Promise(() => {});
  };
  await begin(['one.mp3', 'two.final.wav'], { kind: 'new-note', mode: 'separate' });
  await reached.promise;
  // Ends the job without a cancel by the user. That is why the marks stay here, while a cancelled
  // import isn't told of.
  await endBackgroundJob();
  expect(newNotes()).toEqual([]);
  expect((await namesOfInterrupted()).sort()).toEqual(['one.mp3', 'two.final.wav']);
  // Telling clears the marks, so the user hears of it once.
  expect(await namesOfInterrupted()).toEqual([]);
});

test('a note takes only what goes with its transcript, and never its own recording', async () => {
  // Goes through the four modes of a note, with and without speakers wanted. An undefined
  // errorCode means that the upload may begin.
  const modes = (['empty', 'standard', 'diarized', 'mixed'] as const).flatMap((mode) =>
    [false, true].map((wanted) => {
      const { useDiarization, appendToExistingTranscript, errorCode } = resolveExistingNoteUploadMode(
        mode,
        wanted,
      );
      return [mode, wanted, useDiarization, appendToExistingTranscript, errorCode];
    }),
  );
  expect(modes).toEqual([
    ['empty', false, false, false, undefined],
    ['empty', true, true, false, undefined],
    ['standard', false, false, true, undefined],
    ['standard', true, false, true, 'standard_upload_required'],
    ['diarized', false, true, true, 'diarized_upload_required'],
    ['diarized', true, true, true, undefined],
    ['mixed', false, false, true, 'mixed_mode_blocked'],
    ['mixed', true, false, true, 'mixed_mode_blocked'],
  ]);

  await imports.library.addNote('plain');
  // Text without speaker labels makes this a "standard" note, so an upload with speakers is
  // refused before a job is made.
  await appendEntries('plain', [{ createdAt: 1, originalText: 'typed' }]);
  const target = { kind: 'existing-note', noteId: 'plain' };
  expect(await begin(['one.mp3'], target, { diarizationEnabled: true })).toEqual({
    success: false,
    errorCode: 'standard_upload_required',
  });
  // Nothing is held.
  acquireNoteWork(imports.auth.getCurrentUserId(), ['plain'], 'move')();

  await begin(['one.mp3'], target);
  await imports.jobEnds();
  const [recording] = await DatabaseService.getInstance().noteComponents.getNoteComponentsByType(
    'plain',
    'recording',
  );
  // The recording's component has the file's name as its title, which leads to the sound in the
  // library.
  const own = recordings().find((name) => recording?.title === name) ?? '';
  expect(existsSync(imports.library.path(`recordings/${own}`))).toBe(true);
  // The path exists and the modes agree, so the start lets it pass; the job itself finds that
  // source and target are one file.
  await begin([`recordings/${own}`], target);
  expect(await imports.jobEnds()).toMatchObject({ status: 'error', errorCode: 'AUDIO_IMPORT_SAME_FILE' });
});

test('a request that can’t be followed is told what is wrong with it', () => {
  // Valid as it stands, with the extension in capitals. Each case below changes one part of it, so
  // the error can come from nothing else.
  const request = {
    files: [{ filePath: '/a/b.MP3', fileName: 'b' }],
    target: { kind: 'new-note', mode: 'merge' },
    language: 'ko',
  };
  const errorOf = (change: object | null) => {
    // A change of null is passed on as null and not spread, which would give a valid request.
    const parsed = parseTranscribeAudioFilesRequest(change && { ...request, ...change });
    return parsed.ok ? 'fine' : parsed.error;
  };
  expect(errorOf({})).toBe('fine');
  const tooMany = Array(MAX_AUDIO_IMPORT_FILES + 1).fill(request.files[0]);
  for (const [change, error] of [
    [null, 'Request must be an object.'],
    [{ files: [] }, 'files must list 1 to'],
    [{ files: tooMany }, 'files must list 1 to'],
    [{ files: [{ filePath: '/a.mp3' }] }, 'Each file needs a filePath and a fileName.'],
    [
      { files: [{ filePath: '/a.txt', fileName: 'Notes' }] },
      'Unsupported audio file: Notes. Supported: mp3, ',
    ],
    [{ target: { kind: 'existing-note', noteId: '' } }, 'target must be'],
    [{ language: '' }, 'language must be a language code.'],
    [{ diarizationEnabled: 'yes' }, 'diarizationEnabled must be true or false.'],
  ] as const) {
    // Compares a part of the message, so the limit and the list of formats can change without
    // breaking this. Note that "/a.txt" is judged by its path but named by its fileName.
    expect(errorOf(change)).toContain(error);
  }
});
