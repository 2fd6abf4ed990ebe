/*
 * Puts the recording service through whole lifetimes of a note's recording: starting, feeding
 * beeps, stopping or cancelling, then going on, cutting, and picking up after a crash. The tests
 * work with a real database and real files, and judge the sound by where its beeps stand in the
 * encoded file. A beep opens each second of fed sound, so a lost, doubled or shifted stretch shows
 * as a wrong position. One helper starts a session and leaves it running, so that each test
 * decides how it ends.
 */
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { acquireNoteWork } from '#main/database/note-work.ts';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import { connectSystemTrash } from '#main/notes/files/file-disposal.ts';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import { listTranscriptGaps, recordTranscriptGap } from '#main/notes/transcripts/transcript-gaps.ts';
import { getExistingEntries, replaceEntries } from '#main/notes/transcripts/transcript-store.ts';
import type { TranscriptLine } from '#shared/transcript/edits.ts';
import { getAudioRecordingService, type RecorderStartResult } from '../encoding/live-encoder.ts';
import { beepChunk, CHUNKS_PER_SECOND, findBeeps, writerOf } from '../encoding/test-sound.ts';
import { persistVideo, readVideoMetadata } from '../videos/meeting-videos.ts';
import { deleteRecordingAudioRange } from './audio-range-cut.ts';
import { finishInterruptedRecordings } from './interrupted-recordings.ts';
import { RecordingArtifactService } from './recording-artifacts.ts';
import { findCanonicalRecordingFile, readRecordingDurationMs } from './recording-file.ts';
import { resolvePlayableRecording } from './recording-file-operations.ts';

let library: TestLibrary;
let service: RecordingArtifactService;

beforeEach(async () => {
  library = createTestLibrary();
  service = new RecordingArtifactService();
  await library.addNote('note');
});

afterEach(async () => {
  // Some tests end with a recording still running. It has to be over before the library under it
  // is removed.
  await service.abortRecording();
  library.remove();
});

/**
 * Returns with the session still open. All chunks are handed over at once and nothing waits for
 * them, so the sound is fed much faster than real time. The offset in the result tells where this
 * session's sound begins in the file.
 */
async function record(seconds: number) {
  const started = await service.startRecording('note');
  if (!started) throw new Error('The recording did not start');
  await service.ensureComponent('note', started.startResult);
  for (let index = 0; index < seconds * CHUNKS_PER_SECOND; index++) void service.addChunk(beepChunk(index));
  return started;
}

/**
 * Gives the note a file that the test has put into the recordings folder beforehand, as if it had
 * been imported. The answer is the component's id.
 */
async function addRecording(name: string, noteId = 'note'): Promise<string> {
  const component = await new NoteComponentsRepository().createNoteComponentWithFile(
    { note_id: noteId, component_type: 'recording', title: name },
    library.path(`recordings/${name}`),
  );
  return component?.id as string;
}

/**
 * Reads all rows, so comparing the result also shows that no second file became known to the
 * store.
 */
const stored = () =>
  library.database.prepare('SELECT file_size, hash_sha256 FROM file_metadata').all() as unknown[];

test('a note’s sessions share one file, and a cancelled one leaves no trace', async () => {
  await record(3);
  expect(await service.stopRecording()).toMatchObject({ status: 'saved', recording: { duration: 3 } });
  const path = (await findCanonicalRecordingFile('note')) as string;
  const [first, bytes] = [stored(), readFileSync(path)];
  expect(first).toEqual([{ file_size: bytes.length, hash_sha256: expect.any(String) }]);
  // Pretends that the file has been uploaded. Appending must take this back, which the check for a
  // local key at the end of the test shows.
  library.database.exec("UPDATE file_refs SET r2_key = 'uploaded'");

  // Cancelled while it runs, and while it stops.
  for (const stopping of [false, true]) {
    const { offsetMs } = await record(2);
    expect(offsetMs).toBe((await readRecordingDurationMs(path)) ?? 0);
    // In the second round the stop is under way but not awaited, so the cancel overtakes it. The
    // stop then answers as if nothing had been recorded, and the file has its old bytes again.
    const stop = stopping ? service.stopRecording() : null;
    await service.abortRecording();
    if (stop) expect(await stop).toEqual({ status: 'not_recording' });
    expect(readFileSync(path)).toEqual(bytes);
    expect(stored()).toEqual(first);
  }

  const { offsetMs } = await record(2);
  // Two stops at once share one outcome, the very same object, so the session is saved once. Only
  // a stop that comes after that finds nothing to do.
  const [outcome, same] = await Promise.all([service.stopRecording(), service.stopRecording()]);
  expect(outcome).toBe(same);
  expect(outcome).toMatchObject({
    status: 'saved',
    recording: { isAppended: true, duration: offsetMs / 1000 + 2 },
  });
  // A precision of -1 allows a difference of less than 5 ms. The last beep is the second one of
  // the new session, hence one second after its offset.
  expect(findBeeps(path).at(-1)).toBeCloseTo(offsetMs + 1000, -1);
  expect(stored()).toEqual([{ file_size: statSync(path).size, hash_sha256: expect.any(String) }]);
  const { r2_key } = library.database.prepare('SELECT r2_key FROM file_refs').get() as { r2_key: string };
  expect(r2_key).toContain('__local__');
  expect(await service.stopRecording()).toEqual({ status: 'not_recording' });
});

test('a recording that is stopped while its file is being opened leaves the next one its own', async () => {
  const starting = service.startRecording('note');
  // Nothing awaits the start yet, so the stop comes before there is a recording to save. The start
  // then has to answer null and clear away what it had opened, the mark included, or the folder
  // would not be empty.
  expect(await service.stopRecording()).toEqual({ status: 'not_recording' });
  expect(await starting).toBeNull();
  expect(readdirSync(library.path('recordings'))).toEqual([]);
  await record(1);
  expect(await service.stopRecording()).toMatchObject({ status: 'saved' });
});

test('a recording that is cancelled while the note gets its file leaves nothing in the note', async () => {
  const started = await service.startRecording('note');
  const busy = Promise.withResolvers<void>();
  // This transaction stays open until the promise is resolved and so holds up other writes. The
  // component is still waiting for its turn when the cancel arrives, and the pauses give each call
  // time to get that far.
  void library.store.writeTransaction(() => busy.promise);
  const giving = service.ensureComponent('note', started?.startResult as RecorderStartResult);
  await sleep(100);
  const aborting = service.abortRecording();
  await sleep(100);
  busy.resolve();
  await Promise.all([giving, aborting]);
  expect(await new NoteComponentsRepository().getNoteComponentsByType('note', 'recording')).toEqual([]);
});

test('a recording that the note could not take is given to it at the next start', async () => {
  const refuse =
    "CREATE TRIGGER refuse BEFORE INSERT ON note_components BEGIN SELECT RAISE(ABORT, 'full'); END";
  // The trigger refuses each new component, so the sound is written but the note never hears of
  // it.
  library.database.exec(refuse);
  await record(1);
  expect(await service.stopRecording()).toMatchObject({ status: 'failed' });
  library.database.exec('DROP TRIGGER refuse');
  await sleep(100);
  // The mark is still there, the file isn't empty and the store doesn't know it, and the note is
  // not deleted. That leads to the branch that creates the component from the file.
  await finishInterruptedRecordings();
  expect(await readRecordingDurationMs((await findCanonicalRecordingFile('note')) ?? '')).toBeCloseTo(
    1000,
    -3,
  );
  // Only the sound is left: the mark goes once the note has its recording.
  expect(readdirSync(library.path('recordings'))).toHaveLength(1);
});

test('a recording without any sound leaves no file to play, also when it was killed', async () => {
  const components = () => new NoteComponentsRepository().getNoteComponentsByType('note', 'recording');
  // First no chunk at all, then a single one of 500 silent samples. In both cases the component
  // exists before the stop, which therefore has to take it out again.
  for (const chunks of [[], [new Float32Array(500)]]) {
    await record(0);
    expect(await components()).toHaveLength(1);
    for (const chunk of chunks) void service.addChunk(chunk);
    expect(await service.stopRecording()).toEqual({ status: 'not_recording' });
    expect(await components()).toEqual([]);
  }
  writeFileSync(library.path('recordings/killed.mp3'), '');
  await addRecording('killed.mp3');
  // This is what a killed program leaves behind: the mark is named after the sound file and holds
  // the note's id. As the file has no bytes, the component is deleted along with it.
  writeFileSync(library.path('recordings/killed.mp3.recording'), 'note');
  await finishInterruptedRecordings();
  expect(await components()).toEqual([]);
  expect(readdirSync(library.path('recordings'))).toEqual([]);
});

test('the first recording of a note that has text already is silent up to its own sound', async () => {
  const offsetMs = 75_010;
  // The second argument asks for 75.01 seconds before the first sound. The file is new all the
  // same, so this doesn't count as appending.
  const started = await service.startRecording('note', offsetMs);
  expect(started).toMatchObject({ offsetMs, startResult: { isAppending: false } });
  expect(service.getPriorDurationMs('note')).toBe(offsetMs);
  for (let index = 0; index < 3 * CHUNKS_PER_SECOND; index++) void service.addChunk(beepChunk(index));
  // No component was asked for in this test, so it is the stop that gives the file to the note.
  const outcome = await service.stopRecording();
  expect(outcome).toMatchObject({ status: 'saved', recording: { duration: offsetMs / 1000 + 3 } });
  const path = (await findCanonicalRecordingFile('note')) as string;
  expect(await readRecordingDurationMs(path)).toBeCloseTo(offsetMs + 3000, -2);
  const beeps = findBeeps(path);
  expect(beeps).toHaveLength(3);
  // The silence holds no beeps, so three are found in all. The last stands at 75,010 + 2000 =
  // 77,010 ms.
  expect(beeps.at(-1)).toBeCloseTo(offsetMs + 2000, -1);
});

test('after the loss of its file a note gets one new one, in which later sessions go on and can be played', async () => {
  const lost = await record(1);
  await service.stopRecording();
  // The note keeps its component, but the path in it leads nowhere now.
  renameSync(lost.startResult.filePath, library.path('../elsewhere.mp3'));

  const { startResult } = await record(2);
  expect(startResult.isAppending).toBe(false);
  await service.stopRecording();
  // The third session has to find the replacement and append to it. If it went by the lost path,
  // each session would begin yet another file.
  expect((await record(2)).startResult).toMatchObject({ isAppending: true, filePath: startResult.filePath });
  await service.stopRecording();
  const [first] = await new NoteComponentsRepository().getNoteComponentsByType('note', 'recording');
  const played = await resolvePlayableRecording(first?.id ?? '');
  expect(played).toMatchObject({ fileMetadata: { file_path: startResult.filePath }, exists: true });

  // The range reaches far beyond the end and covers all of the sound, so the recording is deleted
  // instead of being left empty.
  expect(await deleteRecordingAudioRange('note', 0, 99_999)).toMatchObject({ recordingDeleted: true });
  expect(await findCanonicalRecordingFile('note')).toBeNull();
});

test('after the whole program was killed the note has its recording, which goes on', async () => {
  // Recording happens in a process of its own, as a kill signal gives a program no chance to tidy
  // up and would end the test run too.
  const program = spawn(
    process.execPath,
    [join(import.meta.dirname, 'fixtures', 'record-until-killed.ts'), library.path('../user')],
    { stdio: ['ignore', 'ignore', 'inherit'] },
  );
  const recorded = () =>
    readdirSync(library.path('recordings')).map((name) => library.path(`recordings/${name}`));
  await vi.waitFor(() => expect(findBeeps(recorded()[0] ?? '').length).toBeGreaterThan(5), {
    timeout: 20_000,
    interval: 300,
  });
  program.kill('SIGKILL');
  await once(program, 'exit');
  const [filePath = ''] = recorded();
  // The encoder writes out what it had been given.
  await vi.waitFor(() => expect(writerOf(filePath)).toBeNull());

  await finishInterruptedRecordings();
  // The same single file is left, without its mark. It was neither copied nor renamed.
  expect(recorded()).toEqual([filePath]);
  expect(await findCanonicalRecordingFile('note')).toBe(filePath);
  const seconds = ((await readRecordingDurationMs(filePath)) ?? 0) / 1000;
  const beeps = findBeeps(filePath);
  // One beep for each second begun: 6.3 seconds give 7, at 0 to 6. A last second of less than 0.1
  // isn't counted, so 6.05 seconds give 6.
  expect(beeps).toHaveLength(Math.ceil(seconds - 0.1));

  expect((await record(2)).offsetMs).toBe(seconds * 1000);
  await service.stopRecording();
  expect(findBeeps(filePath).at(-1)).toBeCloseTo((seconds + 1) * 1000, -1);
});

test('what was recorded into a note that is deleted goes after a crash, other sound stays', async () => {
  await library.addNote('deleted');
  library.database.exec("UPDATE lecture_notes SET deleted_at = 'now' WHERE id = 'deleted'");
  // Stands in for the system's trash, so that the file of the deleted note really leaves the
  // folder.
  connectSystemTrash(async (path) => rmSync(path));
  // The second id has no row in this store. That is not taken for a deletion: the note can't take
  // the sound, the attempt fails, and both sound and mark stay for another start.
  for (const noteId of ['deleted', 'of-another-store']) {
    writeFileSync(library.path(`recordings/${noteId}.mp3`), 'sound');
    writeFileSync(library.path(`recordings/${noteId}.mp3.recording`), noteId);
  }
  await finishInterruptedRecordings();
  expect(readdirSync(library.path('recordings')).sort()).toEqual([
    'of-another-store.mp3',
    'of-another-store.mp3.recording',
  ]);
});

test('a cancelled new recording takes its component and file along', async () => {
  const { startResult } = await record(1);
  // The stop is not awaited, so the cancel comes in the middle of it and wins: no component and no
  // file remain.
  const stop = service.stopRecording();
  await service.abortRecording();
  expect(await stop).toEqual({ status: 'not_recording' });
  expect(existsSync(startResult.filePath)).toBe(false);
  expect(await new NoteComponentsRepository().getNoteComponentsByType('note', 'recording')).toEqual([]);

  const start = service.startRecording('note');
  await service.abortRecording();
  expect(await start).toBeNull();
});

test.each([
  ['wav', []],
  ['m4a', ['-ac', '2', '-ar', '44100']],
  ['ogg', []],
  ['mp3', ['-ac', '2', '-ar', '44100']],
])('an imported %s goes on as MP3, with every sound in its place', async (extension, args) => {
  const imported = library.path(`recordings/imported.${extension}`);
  const beeps = library.path('beeps.wav');
  // A sine tone for the first tenth of every second, three seconds long. Its beeps are thus
  // expected at 0, 1000 and 2000.
  const tone = "aevalsrc='if(lt(mod(t,1),0.1),sin(5000*t)/2,0)':d=3:s=16000";
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', tone, beeps]);
  execFileSync('ffmpeg', ['-v', 'error', '-i', beeps, ...args, imported]);
  await addRecording(`imported.${extension}`);
  const began = Date.now();
  const { offsetMs, startResult } = await record(3);
  // While the session runs, the imported file is still the one named here. The MP3 takes its place
  // by the time the stop has been answered.
  expect(startResult).toMatchObject({ isAppending: true, filePath: imported });
  expect(offsetMs).toBeGreaterThanOrEqual(2990);
  expect(await service.stopRecording()).toMatchObject({ status: 'saved' });
  // All three seconds were there at once, at some moment between the start and now.
  const anchor = getAudioRecordingService().getTimelineAnchorMs('note') ?? 0;
  // The anchor is the clock time of the recording's zero, so adding the offset and the three new
  // seconds gives the moment at which the sound ended. Two seconds of leeway are allowed on either
  // side.
  expect(anchor + offsetMs + 3000).toBeGreaterThan(began - 2000);
  expect(anchor + offsetMs + 3000).toBeLessThan(Date.now() + 2000);
  const path = (await findCanonicalRecordingFile('note')) as string;
  expect(path).toMatch(/\.mp3$/);
  const found = findBeeps(path);
  // The first three beeps are the imported ones and the others belong to the new session. Each may
  // be off by less than 75 ms, which leaves room for the conversion.
  for (const [index, expected] of [0, 1000, 2000, offsetMs, offsetMs + 1000, offsetMs + 2000].entries()) {
    expect(Math.abs((found[index] as number) - expected)).toBeLessThan(75);
  }
  expect(existsSync(imported)).toBe(false);
});

test('a recording of unknown length goes on after its transcript, and is never cut', async () => {
  // No length can be read from this text. The end of the last transcript segment, 90,000, serves
  // as the offset instead, so new lines don't fall among the old ones.
  writeFileSync(library.path('recordings/broken.mp3'), 'no sound at all');
  await addRecording('broken.mp3');
  await replaceEntries('note', [{ createdAt: 1, segments: [{ start: 0, end: 90_000, text: 'Said' }] }]);
  expect(await deleteRecordingAudioRange('note', 0, 1000)).toEqual({
    success: false,
    error: 'Recording file not available',
  });
  expect((await record(1)).offsetMs).toBe(90_000);
  expect(service.getPriorDurationMs('note')).toBe(90_000);
});

test('a line is cut out of the recording, the transcript and the gaps in one step', async () => {
  await record(10);
  await service.stopRecording();
  await library.addNote('copy');
  const components = new NoteComponentsRepository();
  const [recording] = await components.getNoteComponentsByType('note', 'recording');
  // The copy has the same sound as the note. Cutting the note's recording must not shorten it,
  // which is checked by its length further down.
  await components.duplicateNoteComponent(recording?.id as string, 'copy');

  const lines = [2000, 4000, 7000].map((start) => ({
    createdAt: start,
    relativeStart: start,
    segments: [{ start, end: start + 1500, text: `At ${start}` }],
  }));
  await replaceEntries('note', lines);
  const filePath = library.path('videos/screen.mp4');
  writeFileSync(filePath, 'film');
  const filmed = { sourceName: 'Screen', capturedAt: '2026-03-02T09:00:08Z', timelineOffsetMs: 8000 };
  await persistVideo({ noteId: 'note', filePath, ...filmed });
  const gap = { noteId: 'note', sessionId: null, wallClockBaseMs: null, wait: null };
  await recordTranscriptGap({ ...gap, startMs: 7000, endMs: 9000 });
  await recordTranscriptGap({ ...gap, startMs: 4500, endMs: 5600 });
  // A gap of ten milliseconds is too short to be kept, so null comes back and the lists below show
  // only the other two.
  expect(await recordTranscriptGap({ ...gap, startMs: 0, endMs: 10 })).toBeNull();

  // The range is given in fractions but works as 4000 to 6000: what follows moves up by exactly
  // 2000. The line at 4000 goes with it unless another is passed.
  const cutLine = (line: TranscriptLine | undefined = lines[1]) =>
    deleteRecordingAudioRange('note', 4000.4, 5999.5, line);
  // No entry of the transcript matches this line, so the cut is refused.
  expect(await cutLine({ createdAt: 5, relativeStart: 5 })).toMatchObject({ success: false });
  // Someone else holds the note for recording work. The cut doesn't wait for the release but
  // answers with the code at once.
  const release = acquireNoteWork(undefined, ['note'], 'recording');
  expect(await cutLine()).toEqual({
    success: false,
    error: 'note_work_active',
    errorCode: 'note_work_active',
  });
  release();
  // The last of its writes fails: nothing has happened.
  library.database.exec(`CREATE TRIGGER refuse BEFORE UPDATE OF content_text ON note_components
    BEGIN SELECT RAISE(ABORT, 'full'); END`);
  expect(await cutLine()).toEqual({ success: false, error: 'Failed to update recording component' });
  library.database.exec('DROP TRIGGER refuse');
  // All ten beeps are still there, so the failed write has also kept the note on its uncut file.
  expect(findBeeps((await findCanonicalRecordingFile('note')) as string)).toHaveLength(10);
  expect(await listTranscriptGaps('note')).toMatchObject([{ startMs: 4500 }, { startMs: 7000 }]);
  expect(await deleteRecordingAudioRange('note', 5000, 5000)).toEqual({
    success: false,
    error: expect.stringMatching(/^Invalid audio range: 5000-5000ms \(duration 100\d\dms\)$/),
  });
  expect(await cutLine()).toEqual({ success: true });

  // Of the beeps at 0 to 9 seconds, those at 4 and 5 are cut out. The four after them move from
  // 6–9 to 4–7.
  const beeps = findBeeps((await findCanonicalRecordingFile('note')) as string);
  // An encoder's own silence hides the very beginning.
  expect(beeps.slice(1).map((beep) => Math.round(beep / 10) / 100)).toEqual([1, 2, 3, 4, 5, 6, 7]);
  expect(await readRecordingDurationMs((await findCanonicalRecordingFile('copy')) as string)).toBeGreaterThan(
    9900,
  );
  expect((await getExistingEntries('note')).map((entry) => entry.relativeStart)).toEqual([2000, 5000]);
  // The gap from 4500 to 5600 lay wholly inside the cut and is gone. The one from 7000 to 9000 has
  // moved up by 2000.
  expect(await listTranscriptGaps('note')).toMatchObject([{ startMs: 5000, endMs: 7000 }]);
  const [video] = await components.getNoteComponentsByType('note', 'video');
  expect(readVideoMetadata(video?.metadata)).toEqual({ ...filmed, timelineOffsetMs: 6000 });

  // Only 300 ms would be left before the cut, too little to keep, so the whole recording goes.
  expect(await deleteRecordingAudioRange('copy', 300, 99_999)).toEqual({
    success: true,
    recordingDeleted: true,
  });
  expect(await findCanonicalRecordingFile('copy')).toBeNull();
});
