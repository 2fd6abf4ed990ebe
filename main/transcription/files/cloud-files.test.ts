/*
 * Runs the transcription of sound files against a fake cloud and a fake recogniser on the device.
 * Each test makes a file with tones at known seconds, disturbs one part of the service, and checks
 * the text, its times or the error that carries the partial entries. Setting `files.refuses`
 * closes the service for whole files, so the sound goes in stretches to `/ai/transcribe`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { listTranscriptGaps } from '#main/notes/transcripts/transcript-gaps.ts';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { apiRefusal, hotelLoginPage } from '#tests/services/cloud.ts';
import {
  cancelBackgroundJob,
  createBackgroundJob,
  isBackgroundJobRunning,
  updateBackgroundJob,
} from '../jobs/background-job.ts';
import { InterruptedFileTranscriptionError } from '../jobs/job-errors.ts';
import { createImportTest, type ImportTest } from '../test-import.ts';
import {
  type FileTranscriptionParams,
  transcribeAudioFileToEntriesWithCloudAuthRetry,
} from './file-entries.ts';
import { transcribeRangeWithSoniox, transcribeRecordingRange } from './recording-range.ts';

// Keeps the other constants and shortens the wait between attempts, so tests that provoke retries
// stay quick.
vi.mock('./constants.ts', async (load) => ({ ...(await load<object>()), RETRY_DELAY_MS: 50 }));

let files: ImportTest;
let jobId: string;

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  files = await createImportTest({ inCloud: true });
  await files.library.addNote('note');
  jobId = files.inNotes(() => createBackgroundJob('talk', 'note', false));
});

afterEach(async () => {
  // Several tests leave the job running, so it is closed here before the library is removed.
  updateBackgroundJob(jobId, { status: 'completed' });
  await files.remove();
});

const heard = () => files.cloud.transcription.heard;

/**
 * Runs one transcription and flattens its entries to segments. `more` comes last and so overrides
 * the defaults.
 */
async function writeDown(filePath: string, more: Partial<FileTranscriptionParams> = {}) {
  const params = { jobId, filePath, language: 'en', useDiarization: false, noteId: 'note', ...more };
  const entries = await files.inNotes(() => transcribeAudioFileToEntriesWithCloudAuthRetry(params));
  return entries.flatMap(({ segments }) => segments ?? []);
}

test('the cloud gets a whole file, and the device says who speaks', async () => {
  files.recogniser.tellsApart = true;
  const file = files.makeSound('talk.m4a', 12, [[0, 12]]);
  const engines: string[] = [];
  const segments = await writeDown(file, {
    useDiarization: true,
    initialOffsetMs: 60_000,
    onEngine: (engine) => engines.push(engine),
  });
  // The lines begin at 0 and 10 seconds in the file; the initial offset of 60 seconds moves them
  // to 60_000 and 70_000.
  expect(segments.map(({ start, text, speaker }) => [start, text, speaker])).toEqual([
    [60_000, 'Line 1.', 'SPEAKER_00'],
    [70_000, 'Line 2.', 'SPEAKER_00'],
  ]);
  expect(engines[0]).toBe('soniox/stt-async-v6');
  const [job] = files.cloud.transcription.files.jobs;
  expect(job).toMatchObject({ user: 'ann@example.com', language: 'en', context: null });
  expect(job?.seconds).toBeCloseTo(12, 0);
  // Waited for, since the text may be returned before the job is discarded at the service.
  await vi.waitFor(() => expect(job?.isDiscarded).toBe(true));
});

test('the standard service is sent speech and nothing else, and one bad answer costs one stretch', async () => {
  files.cloud.transcription.files.refuses = true;
  const tones: [number, number][] = [
    [5, 10],
    [30, 33],
    [50, 52],
    [70, 72],
    [80, 81],
  ];
  const file = files.makeSound('talk.wav', 90, tones);
  // The 400 loses its stretch for good and the 503 is asked again, so five tones give four texts.
  files.cloud.disturb('/ai/transcribe', apiRefusal(400));
  files.cloud.disturb('/ai/transcribe', apiRefusal(503));
  const texts: string[] = [];
  files.cloud.transcription.write = ({ seconds }) => `About ${Math.round(seconds)} s.`;
  const segments = await writeDown(file, { attachAudio: false });
  texts.push(...segments.map(({ text }) => text));

  expect(texts).toHaveLength(4);
  // The tones last 5 + 3 + 2 + 2 + 1 = 13 seconds of 90. Staying below 17 leaves room for small
  // margins but not for the silence between.
  expect(heard().reduce((sum, { seconds }) => sum + seconds, 0)).toBeLessThan(17);
  for (const { start, end } of segments) {
    // A segment must cover a whole tone and may be less than 700 ms longer, so neither cut speech
    // nor wide margins pass.
    const tone = tones.find(([from, to]) => start <= from * 1000 && end >= to * 1000);
    expect(tone, `${start} to ${end}`).toBeDefined();
    expect(end - start).toBeLessThan(((tone?.[1] ?? 0) - (tone?.[0] ?? 0)) * 1000 + 700);
  }

  // Nobody speaks, so nothing is asked.
  const before = heard().length;
  await expect(writeDown(files.makeSound('quiet.wav', 5, []), { attachAudio: false })).rejects.toThrow(
    '음성 기록이 비어있습니다.',
  );
  expect(heard()).toHaveLength(before);
});

test('a network that lets nobody through any more ends the file, in place of leaving its last words out', async () => {
  files.cloud.transcription.files.refuses = true;
  // Eleven tones of 15 seconds, 20 seconds apart: 0 to 15, 20 to 35, and so on up to 200 to 215.
  const tones = Array.from({ length: 11 }, (_, index): [number, number] => [index * 20, index * 20 + 15]);
  let written = 0;
  files.cloud.transcription.write = () => {
    // Three stretches are left then, each of which is asked for four times.
    if (++written === 8)
      for (let left = 12; left > 0; left--) files.cloud.disturb('/ai/transcribe', hotelLoginPage());
    return 'Said.';
  };
  const failure = await writeDown(files.makeSound('talk.wav', 220, tones)).catch((error) => error);
  expect(failure).toMatchObject({ message: 'CLOUD_TRANSCRIPTION_NETWORK_ERROR' });
  // The eight stretches written before the network failed come along with the error.
  expect(failure.partialEntries.flatMap(({ segments }: TranscriptEntry) => segments)).toHaveLength(8);
});

test('a quota that ends keeps what it has paid for; a session that has ended is renewed', async () => {
  files.cloud.transcription.files.refuses = true;
  const file = files.makeSound('talk.mp3', 40, [
    [1, 5],
    [12, 16],
    [30, 34],
  ]);
  // All three lines must arrive although the session is out of date at the start.
  files.cloud.accounts.expireTokens('ann@example.com');
  expect(await writeDown(file)).toHaveLength(3);

  // The three tones last 4 seconds each, 12 in all, so 10 seconds run out within the file.
  files.cloud.transcription.secondsLeft = 10;
  const failure = await writeDown(file, { attachAudio: false }).catch((error) => error);
  expect(failure).toBeInstanceOf(InterruptedFileTranscriptionError);
  expect(failure.message).toBe('CLOUD_TRANSCRIPTION_QUOTA_EXCEEDED');
  expect(failure.partialEntries).not.toEqual([]);
  // The transcription reports its failure but leaves the job open; ending it is up to the caller.
  expect(files.inNotes(() => isBackgroundJobRunning(jobId))).toBe(true);
});

test('speech that is missing between finished lines can be written down later, in the language of the file', async () => {
  files.cloud.transcription.files.refuses = true;
  let written = 0;
  files.cloud.transcription.write = async ({ seconds }) => {
    // The two 4-second tones are written. The 8-second one waits for both and then fails, so the
    // hole surely lies between finished lines.
    if (seconds < 7) return `Said ${++written}.`;
    await vi.waitUntil(() => written === 2, 10_000);
    throw new Error('The line is cut');
  };
  const file = files.makeSound('talk.wav', 40, [
    [1, 5],
    [12, 20],
    [30, 34],
  ]);
  // German differs from the helper's default of English, so the gap shows whether it took the
  // language of this file.
  const failure = await writeDown(file, { language: 'de' }).catch((error) => error);
  // The text that is missing has its place between two lines.
  expect(failure.partialEntries.map(({ segments }: TranscriptEntry) => segments?.length)).toEqual([1, 1]);
  const [gap, ...others] = await files.inNotes(() => listTranscriptGaps('note'));
  expect(others).toEqual([]);
  expect(gap).toMatchObject({ language: 'de' });
  // Rounded to seconds, because the bounds of a detected stretch needn't match the tone to the
  // millisecond.
  expect([gap?.startMs, gap?.endMs].map((ms) => Math.round((ms ?? 0) / 1000))).toEqual([12, 20]);
});

test('text whose speakers can’t be found out stays, in lines of a readable length', async () => {
  files.recogniser.failure = new Error('Out of memory');
  const file = files.makeSound('talk.wav', 50, [[0, 50]]);
  const failure = await writeDown(file, { useDiarization: true }).catch((error) => error);
  expect(failure.message).toBe('Out of memory');
  const lines: TranscriptEntry[] = failure.partialEntries;
  // Six lines come back as two entries of three, not as one long block.
  expect(lines.map(({ segments }) => segments?.length)).toEqual([3, 3]);
});

test('the cloud’s text of a voice that the device doesn’t hear is whole without a speaker', async () => {
  // No tones means the device detects no speech, yet the cloud still answers with two lines; they
  // must not be dropped for lack of a speaker.
  const segments = await writeDown(files.makeSound('hushed.wav', 12, []), { useDiarization: true });
  expect(segments.map(({ text, speaker }) => [text, speaker])).toEqual([
    ['Line 1.', undefined],
    ['Line 2.', undefined],
  ]);
});

test('a file that the cloud has finished while the computer slept isn’t sent a second time', async () => {
  const writing = writeDown(files.makeSound('talk.wav', 12, [[0, 12]]), { attachAudio: false });
  const { jobs } = files.cloud.transcription.files;
  // Waits until the job was looked at once, so that the clock jumps in the middle of the waiting.
  await vi.waitUntil(() => jobs[0]?.looks, 20_000);
  // Moves the date ten hours ahead. Timers stay real, so the polling itself goes on as before.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10 * 60 * 60_000 });
  expect(await writing.finally(() => vi.useRealTimers())).toHaveLength(2);
  expect(heard()).toEqual([]);
});

test('a cancel ends an upload that hangs', async () => {
  files.cloud.disturb('/ai/transcribe/async', 'stall');
  const uploads = () => files.cloud.received('POST', '/ai/transcribe/async');
  const writing = writeDown(files.makeSound('talk.wav', 5, [[0, 5]]));
  // Attached before the cancel, so the rejection has a handler by the time it comes.
  const ended = expect(writing).rejects.toThrow('BACKGROUND_JOB_CANCELLED');
  await vi.waitFor(() => expect(uploads()).toHaveLength(1));
  await files.inNotes(() => cancelBackgroundJob(jobId));
  await ended;
});

test('a stretch of a recording goes to the first engine that takes it', async () => {
  const file = files.makeSound('talk.wav', 40, [[0, 40]]);
  const range = { start: 20_000, end: 40_000 };
  const transcribe = (keepMs?: { startMs: number; endMs: number }) =>
    files.inNotes(() => transcribeRecordingRange('owner', file, { language: 'en' }, range, keepMs));
  // Three seconds more are heard, so that the text has its beginning; they come back with it only where they are wanted.
  const kept = await transcribe({ startMs: 21_000, endMs: Number.POSITIVE_INFINITY });
  // The range begins at 20_000 and is heard from 17_000 or later; the line at 18_000 reaches past
  // 21_000 and is therefore kept.
  expect(kept.map(({ start }) => start)).toEqual([18_000, 28_000, 38_000]);

  files.cloud.transcription.files.refuses = true;
  files.cloud.transcription.write = () => '';
  // An empty text is an answer: the result is an empty list and no further engine is asked.
  expect(await transcribe()).toEqual([]);

  settingsStorage.set('settings', 'cloudTranscriptionEnabled', false);
  // Null says that this engine didn't take the stretch, unlike an empty list. The next engine then
  // writes it, beginning at the range's own start.
  expect(await files.inNotes(() => transcribeRangeWithSoniox(file, { language: 'en' }, range))).toBeNull();
  expect((await transcribe()).map(({ start, text }) => [start, text])[0]).toEqual([20_000, 'word 0']);
});
