import { existsSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { safeBroadcast } from '#bridge/server/events.ts';
import { RecordingArtifactService } from '#main/audio/files/recording-artifacts.ts';
import { acquireNoteWork } from '#main/database/note-work.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import { listTranscriptGaps } from '#main/notes/transcripts/transcript-gaps.ts';
import { getExistingEntries, replaceEntries } from '#main/notes/transcripts/transcript-store.ts';
import { recordingErrorText } from '#shared/recording/recording-error.ts';
import type { SttSessionSentinel } from '../pipeline/pipeline-safety.ts';
import { getPipelineService } from '../pipeline/pipeline-service.ts';
import { findVoiceprintRow } from '../speakers/speaker-store.ts';
import { createTestRecorder, type TestRecorder } from './test-recorder.ts';

vi.mock('#bridge/server/events.ts', async (original) => ({
  ...(await original<typeof import('#bridge/server/events.ts')>()),
  safeBroadcast: vi.fn(),
}));

let run: TestRecorder;
beforeEach(async () => {
  run = await createTestRecorder();
});
afterEach(async () => {
  await run.remove();
  vi.mocked(safeBroadcast).mockClear();
});

const start = (config = {}) => run.inAccount(() => run.recorder.startSession({ noteId: 'note', ...config }));
const told = (event: string) =>
  vi.mocked(safeBroadcast).mock.calls.flatMap(([name, payload]) => (name === event ? [payload] : []));
const texts = async () =>
  (await getExistingEntries('note')).flatMap(({ segments = [] }) => segments.map(({ text }) => text));
const recordings = () => readdirSync(run.library.path('recordings')).filter((name) => name.endsWith('.mp3'));
const called = (name: string) => run.calls.filter(([call]) => call === name).map(([, ...args]) => args);

const hello = { start: 0.5, duration: 1, text: 'Hello.', speaker: 'SPEAKER_00' };
const bye = { start: 2, duration: 1, text: 'Bye.', speaker: 'SPEAKER_01' };

test('what was said while the recogniser loads is written down too, and the stop waits for the rest', async () => {
  const loaded = Promise.withResolvers<void>();
  run.loading = loaded.promise;
  expect(await start()).toMatchObject({
    success: true,
    recordingOffsetMs: 0,
    status: { phase: 'recording' },
  });
  expect(await start()).toMatchObject({ success: false, error: 'Already recording' });
  await run.speak(2);
  expect(run.recogniser.heardSamples).toBe(0);
  loaded.resolve();
  await run.speak(1);
  run.recogniser.settle([hello]);
  await vi.waitFor(async () => expect(await texts()).toEqual(['Hello.']));
  const voice = { speaker: 'SPEAKER_01', embedding: [1, 0], duration: 2, cohesion: 1 };
  run.recogniser.final = Promise.resolve({
    segments: [hello, bye],
    speakerProfiles: [voice],
    speakerEmbeddingModel: 'prints',
  });
  const [stopped, same] = await Promise.all([run.recorder.stopSession(), run.recorder.stopSession()]);
  expect(stopped).toMatchObject({ success: true, status: { phase: 'idle', isRecording: false } });
  expect(same).toBe(stopped);
  // All but what fills no whole chunk at the end.
  expect(run.recogniser.heardSamples / 16_000).toBeCloseTo(3.1, 1);
  expect(await texts()).toEqual(['Hello.', 'Bye.']);
  expect(await findVoiceprintRow('note', 'SPEAKER_01')).not.toBeNull();
  expect(called('onRecordingEnded')).toEqual([['note', { isComplete: true, addedText: true }]]);
  expect(called('releaseStore')).toHaveLength(1);
  const [{ metadata = '' } = {}] = await run.library.store.getAll<{ metadata: string }>(
    "SELECT metadata FROM note_components WHERE component_type = 'transcript'",
  );
  const recordingSessionId = expect.stringMatching(/^diarization-\d+$/);
  expect(JSON.parse(metadata)).toMatchObject({
    recordingSessionId,
    transcriptCompletedAt: expect.anything(),
  });
  expect(Object.values(JSON.parse(metadata).transcriptionEngines)).toEqual(['whisper/scripted']);
  expect(await listTranscriptGaps()).toEqual([]);

  // The same note again: behind the sound and the speakers that it has.
  const again = await start();
  expect(again.recordingOffsetMs).toBeGreaterThan(3000);
  await vi.waitFor(() => expect(getPipelineService().getPipelineState()).toBe('recording'));
  run.recogniser.settle([hello]);
  await vi.waitFor(async () => expect(await texts()).toHaveLength(3));
  expect((await getExistingEntries('note')).at(-1)).toMatchObject({
    speaker: 'SPEAKER_02',
    relativeStart: (again.recordingOffsetMs ?? 0) + 500,
  });

  // Who said "Bye." speaks first now, and somebody new answers.
  await run.speak(1);
  run.recogniser.final = Promise.resolve({
    segments: [hello, bye],
    speakerProfiles: [
      { ...voice, speaker: 'SPEAKER_00', embedding: [0.9, 0.1] },
      { ...voice, embedding: [0, 1] },
    ],
    speakerEmbeddingModel: 'prints',
  });
  const print = await findVoiceprintRow('note', 'SPEAKER_01');
  await run.recorder.stopSession();
  const speakers = (await getExistingEntries('note')).map(({ speaker }) => speaker);
  expect(speakers).toEqual(['SPEAKER_00', 'SPEAKER_01', 'SPEAKER_01', 'SPEAKER_02']);
  expect(await findVoiceprintRow('note', 'SPEAKER_01')).toEqual(print);
  expect(await findVoiceprintRow('note', 'SPEAKER_02')).not.toBeNull();
  const [recording] = await new NoteComponentsRepository(run.library.store).getNoteComponentsByType(
    'note',
    'recording',
  );
  const startedAt = expect.any(Number);
  expect(JSON.parse(recording?.metadata ?? '')).toEqual({
    sessions: [
      { startedAt, startMs: 0 },
      { startedAt, startMs: again.recordingOffsetMs },
    ],
  });
});

test('when speech recognition fails, the recording goes on and the rest is written down later', async () => {
  await start();
  await run.speak(3);
  run.recogniser.settle([hello]);
  await vi.waitFor(async () => expect(await texts()).toEqual(['Hello.']));
  run.recogniser.failure = new Error('CLOUD_TRANSCRIPTION_QUOTA_EXCEEDED');
  await run.speak(1);
  const paused = () => run.recorder.getStatus().transcriptionPause;
  await vi.waitFor(() => expect(paused()).toMatchObject({ gapStartMs: 1500, savesAudio: true }));
  expect(run.recorder.getStatus().phase).toBe('recording');
  await run.speak(2);
  expect(await run.recorder.stopSession()).toMatchObject({ success: true });
  const [gap, ...others] = await listTranscriptGaps();
  expect(others).toEqual([]);
  expect(gap).toMatchObject({ noteId: 'note', startMs: 1500, wait: 'quota' });
  expect(gap?.endMs).toBeGreaterThan(5900);
  expect(called('fillTranscriptGapAtStop')).toEqual([[gap?.id]]);
  expect(called('onRecordingEnded')).toEqual([['note', { isComplete: false, addedText: true }]]);
  expect(told('transcriptGaps:changed')).toEqual([{ noteId: 'note' }]);
});

test('without a file nothing can be written down later, and the note is as complete as it gets', async () => {
  settingsStorage.set('settings', 'transcription.saveAudioRecording', false);
  await start();
  await vi.waitFor(() => expect(getPipelineService().getPipelineState()).toBe('recording'));
  run.recogniser.settle([hello]);
  await vi.waitFor(async () => expect(await texts()).toEqual(['Hello.']));
  run.recogniser.final = Promise.reject(new Error('gone'));
  run.recogniser.final.catch(() => {});
  expect(await run.recorder.stopSession()).toMatchObject({ success: true });
  expect(called('onRecordingEnded')).toEqual([['note', { isComplete: true, addedText: true }]]);
});

test('a stretch over which the recogniser died is written down later', async () => {
  await start();
  await run.speak(5);
  run.recogniser.final = Promise.resolve({ segments: [hello], gaps: [{ start: 2, duration: 2.5 }] });
  await run.recorder.stopSession();
  expect(await listTranscriptGaps()).toMatchObject([{ startMs: 2000, endMs: 4500 }]);
  expect(called('onRecordingEnded')).toEqual([['note', { isComplete: false, addedText: true }]]);
});

test.each([
  ['nothing', 0],
  ['only the place where they are missing', 12],
])(
  'words that find the disk full until the end are saved once there is room, and the note is complete only then; it takes %s',
  async (_, pages) => {
    const { database } = run.library;
    await start();
    await run.speak(2);
    const used = Number(database.prepare('PRAGMA page_count').get()?.page_count);
    database.exec(`PRAGMA max_page_count = ${used + pages}`);
    const text = 'many words '.repeat(20_000).trim();
    run.recogniser.final = Promise.resolve({ segments: [{ ...hello, text }] });
    expect(await run.recorder.stopSession()).toMatchObject({ success: true });
    // A synced store writes by a connection of its own, which has room.
    const isSaved = (await texts()).length > 0;
    expect(await listTranscriptGaps()).toHaveLength(isSaved || pages === 0 ? 0 : 1);
    expect(called('onRecordingEnded')).toEqual([['note', { isComplete: isSaved, addedText: isSaved }]]);
    // If Orvo ended now, the next start would look for them in the sound.
    const left = () => settingsStorage.getAll('pipelineSafety').sttSessionInFlight;
    expect(left()?.noteId).toBe(isSaved ? undefined : 'note');
    database.exec('PRAGMA max_page_count = 1000000');
    await vi.waitFor(async () => expect(await texts()).toEqual([text]));
    await vi.waitFor(() =>
      expect(called('onRecordingEnded').at(-1)).toEqual(['note', { isComplete: true, addedText: true }]),
    );
    expect(await listTranscriptGaps()).toEqual([]);
    expect(called('fillTranscriptGapAtStop')).toEqual([]);
    expect(left()).toBe(null);
  },
);

test('what a dead recogniser has left is noted down once the disk has room', async () => {
  const { database } = run.library;
  await start();
  await run.speak(2);
  database.exec(`PRAGMA max_page_count = ${database.prepare('PRAGMA page_count').get()?.page_count}`);
  run.recogniser.final = Promise.reject(new Error('gone'));
  run.recogniser.final.catch(() => {});
  expect(await run.recorder.stopSession()).toMatchObject({ success: true });
  database.exec('PRAGMA max_page_count = 1000000');
  await vi.waitFor(async () => expect(await listTranscriptGaps()).toMatchObject([{ startMs: 0 }]));
  const [gap] = await listTranscriptGaps();
  await vi.waitFor(() => expect(called('fillTranscriptGapAtStop')).toEqual([[gap?.id]]));
  expect(called('onRecordingEnded')).toEqual([['note', { isComplete: false, addedText: false }]]);
});

test('what is missing at the end is noted down also where the file has only a part of the sound', async () => {
  const { stopRecording } = RecordingArtifactService.prototype;
  const stopping = vi.spyOn(RecordingArtifactService.prototype, 'stopRecording');
  onTestFinished(() => stopping.mockRestore());
  stopping.mockImplementation(async function (this: RecordingArtifactService) {
    const outcome = await stopRecording.call(this);
    return outcome.status === 'saved' ? { ...outcome, status: 'failed', error: new Error('full') } : outcome;
  });
  await start();
  await run.speak(3);
  run.recogniser.final = Promise.reject(new Error('gone'));
  run.recogniser.final.catch(() => {});
  await run.recorder.stopSession();
  expect(await listTranscriptGaps()).toMatchObject([{ startMs: 0 }]);
});

test('a recogniser that can’t be loaded pauses the transcript from the beginning', async () => {
  run.loading = Promise.reject(new Error('No decoder model files found on disk'));
  run.loading.catch(() => {});
  expect(await start()).toMatchObject({ success: true });
  await vi.waitFor(() =>
    expect(run.recorder.getStatus().transcriptionPause).toMatchObject({ gapStartMs: 0, cloud: false }),
  );
  await run.speak(3);
  await run.recorder.forceStop({ preserveAudio: true });
  expect(await listTranscriptGaps()).toMatchObject([{ startMs: 0, wait: null }]);
  expect(recordings()).toHaveLength(1);
});

test('a recording that is killed as it begins misses nothing of the one before it', async () => {
  await start();
  await run.speak(3);
  await run.recorder.forceStop({ preserveAudio: true });
  const gaps = await listTranscriptGaps();
  expect(gaps).toHaveLength(1);
  const written = vi.spyOn(settingsStorage, 'setAll');
  await start();
  const found = written.mock.calls.flatMap(([, values]) => Object.values(values)).filter(Boolean);
  written.mockRestore();
  expect(found.length).toBeGreaterThan(1);
  for (const killed of found as SttSessionSentinel[]) {
    await run.recorder.recover(killed, (_account, work) => run.inAccount(work));
  }
  expect(await listTranscriptGaps()).toEqual(gaps);
});

test('what a killed recording lacks is noted down once', async () => {
  await start();
  await run.speak(3);
  const killed = settingsStorage.getAll('pipelineSafety').sttSessionInFlight as SttSessionSentinel;
  run.recogniser.final = Promise.reject(new Error('gone'));
  run.recogniser.final.catch(() => {});
  await run.recorder.stopSession();
  const gaps = await listTranscriptGaps();
  expect(gaps).toHaveLength(1);
  await run.recorder.recover(killed, (_account, work) => run.inAccount(work));
  expect(await listTranscriptGaps()).toEqual(gaps);
  expect(called('fillTranscriptGapAtStop')).toEqual([[gaps[0]?.id], [gaps[0]?.id]]);
});

test('a recording whose file can’t be written says so and writes the transcript all the same', async () => {
  rmSync(run.library.path('recordings'), { recursive: true });
  writeFileSync(run.library.path('recordings'), 'no folder');
  expect(await start()).toMatchObject({ success: true });
  expect(told('diarization:diarizationError')).toEqual(['RECORDING_PERSISTENCE_FAILED']);
  await vi.waitFor(() => expect(getPipelineService().getPipelineState()).toBe('recording'));
  run.recogniser.final = Promise.resolve({ segments: [hello] });
  expect(await run.recorder.stopSession()).toMatchObject({ success: true });
  expect(await texts()).toEqual(['Hello.']);
});

test('a recording without ffmpeg says what is missing, and doesn’t blame the disk', async () => {
  vi.stubEnv('PATH', run.library.path('recordings'));
  onTestFinished(() => void vi.unstubAllEnvs());
  expect(await start()).toMatchObject({ success: true });
  const [message] = told('diarization:diarizationError');
  expect(recordingErrorText(String(message), { phase: 'recording', platform: 'linux' }, (key) => key)).toBe(
    'ffmpegMissing',
  );
  await run.recorder.stopSession();
});

test('a note keeps the mode of its transcript, whatever the settings say', async () => {
  await replaceEntries('note', [{ createdAt: 1, segments: [{ start: 0, end: 4000, text: 'x' }] }]);
  settingsStorage.set('settings', 'transcription.saveAudioRecording', false);
  expect(await start()).toMatchObject({ recordingOffsetMs: 4000, status: { mode: 'standard' } });
  await run.recorder.stopSession();
  expect(recordings()).toEqual([]);
});

test('a start can be taken back at any moment, and leaves nothing behind', async () => {
  for (const pause of [0, 5, 20, 60, 120]) {
    const starting = start();
    await new Promise((resolve) => setTimeout(resolve, pause));
    expect(await run.recorder.stopSession()).toMatchObject({ success: true });
    const started = await starting;
    if (!started.success) expect(started).toMatchObject({ error: 'Recording start cancelled' });
    expect(run.recorder.getStatus()).toMatchObject({ phase: 'idle', isRecording: false, sessionId: null });
    expect(run.recorder.isLifecycleActive).toBe(false);
    acquireNoteWork(null, ['note'], 'move')();
  }
  expect(run.microphone.isRunning).toBe(false);
});

test('a start that is refused or fails gives the note free and says why', async () => {
  const release = acquireNoteWork(null, ['note'], 'move');
  expect(await start()).toMatchObject({
    success: false,
    error: 'note_work_active',
    status: { phase: 'idle' },
  });
  release();

  await run.library.addNote('deleted');
  run.library.database.exec("UPDATE lecture_notes SET deleted_at = '2026-03-02' WHERE id = 'deleted'");
  for (const noteId of ['deleted', 'mistyped']) {
    expect(await start({ noteId })).toMatchObject({ success: false, errorCode: 'note_access_revoked' });
  }
  expect(recordings()).toEqual([]);
  vi.mocked(safeBroadcast).mockClear();

  await run.library.store.exec(`CREATE TABLE account_transfer_reservations (kind, entity_id, job_id);
    INSERT INTO account_transfer_reservations VALUES ('note', 'note', 'job')`);
  expect(await start()).toMatchObject({
    success: false,
    error: 'transfer_in_progress',
    status: { phase: 'idle' },
  });
  expect(told('diarization:diarizationError')).toEqual(['transfer_in_progress']);
  acquireNoteWork(null, ['note'], 'move')();
});

test('what was said into a note of a channel stays when the channel is closed to the user meanwhile', async () => {
  run.accountId = 'ann';
  const { database, store } = run.library;
  database.exec(`INSERT INTO channels (id, name) VALUES ('team', 'Lab');
    UPDATE lecture_notes SET channel_id = 'team', title = 'Minutes'`);
  for (const stop of [
    () => run.recorder.stopSession(),
    () => run.recorder.forceStop({ preserveAudio: true }),
  ]) {
    await store.execute(
      `INSERT INTO channel_members (id, channel_id, user_id, email) VALUES ('1', 'team', 'ann', '')`,
    );
    await start();
    await run.speak(1);
    run.recogniser.settle([hello]);
    run.recogniser.final = Promise.resolve({ segments: [hello] });
    await vi.waitFor(async () => expect(await run.inAccount(texts)).toContain('Hello.'));
    await store.execute('DELETE FROM channel_members');
    expect(await stop()).toMatchObject({ success: true });

    const [{ id: noteId } = { id: '' }] = await store.getAll<{ id: string }>(
      'SELECT id FROM lecture_notes WHERE channel_id IS NULL ORDER BY id DESC',
    );
    const kept = await store.getAll<{ title: string; channel_id: string; file_path: string }>(
      `SELECT note.title, note.channel_id, file_path FROM lecture_notes AS note
        JOIN note_components ON note_id = note.id JOIN file_metadata ON inode = file_inode WHERE note.id = ?`,
      [noteId],
    );
    expect(kept).toEqual([{ title: 'Minutes', channel_id: null, file_path: expect.any(String) }]);
    expect(existsSync(String(kept[0]?.file_path))).toBe(true);
    const entries = await run.inAccount(() => getExistingEntries(noteId));
    expect(entries.flatMap(({ segments = [] }) => segments)).toHaveLength(1);
  }
});

test('of two computers that record a meeting by themselves the later one stops and keeps its sound', async () => {
  const bringRecording = (startedAt: number, size: number) => {
    const id = `from elsewhere ${startedAt}`;
    const metadata = JSON.stringify({ sessions: [{ startedAt, startMs: 0 }] });
    run.library.database.exec(`INSERT INTO file_refs (id, kind, r2_key, size_bytes) VALUES ('${id}', 'recording', 'k', ${size});
      INSERT INTO note_components (id, note_id, component_type, title, metadata, file_ref_id)
        VALUES ('${id}', 'note', 'recording', 'Elsewhere', '${metadata}', '${id}')`);
  };
  const now = Date.now();
  await start({ startsByItself: true });
  await run.speak(1);
  // One began later, and one has ended.
  bringRecording(now + 60_000, 0);
  bringRecording(now - 60_000, 500_000);
  await sleep(2500);
  expect(run.recorder.isRecording).toBe(true);
  bringRecording(now - 500, 432);
  await vi.waitFor(() => expect(run.recorder.isRecording).toBe(false), { timeout: 10_000 });
  expect(recordings()).toHaveLength(1);
  expect([called('onRecordingEnded'), called('onGaveWay')]).toEqual([[], [[]]]);

  await start();
  await sleep(2500);
  expect(run.recorder.isRecording).toBe(true);
});
