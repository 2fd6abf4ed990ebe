/*
 * Runs the recording service with real ffmpeg processes, disturbs them with signals, a full disk
 * or a changed clock, and looks at what ended up in the file. Chunks are numbered, and their beeps
 * are expected at whole seconds, so sound that was lost or moved shows as a beep in the wrong
 * place. Each test has its own library and recorder.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { AudioRecordingService } from './live-encoder.ts';
import { beepChunk, CHUNKS_PER_SECOND, findBeeps, writerOf } from './test-sound.ts';

let library: TestLibrary;
let recorder: AudioRecordingService;

beforeEach(() => {
  library = createTestLibrary();
  recorder = new AudioRecordingService();
});

// Also runs after a failed test, whose recording may still be going on; it is aborted before its
// folder goes.
afterEach(async () => {
  await recorder.abort();
  library.remove();
});

/**
 * Counts from 0 at each call. `beforeChunk` runs before the chunk of that index is handed over, so
 * it can end an encoder just ahead of it.
 */
async function record(seconds: number, beforeChunk: (index: number) => void = () => {}): Promise<void> {
  for (let index = 0; index < seconds * CHUNKS_PER_SECOND; index++) {
    beforeChunk(index);
    await recorder.addChunk(beepChunk(index));
    // Ten times faster than it was spoken.
    await wait(10);
  }
}

/** Beeps at these seconds, the first one of a session cut short by what its encoder leaves out. */
function expectBeeps(filePath: string, seconds: readonly number[]): void {
  const beeps = findBeeps(filePath);
  // Rounding checks number and order, the loop below the exact place. A beep at 3060 ms passes as
  // second 3; one at 3080 ms also rounds to 3 but is more than 75 ms off.
  expect(beeps.map((beep) => Math.round(beep / 1000))).toEqual(seconds);
  for (const [index, beep] of beeps.entries()) {
    expect(Math.abs(beep - (seconds[index] as number) * 1000)).toBeLessThan(75);
  }
}

const secondsFrom = (first: number, count: number) =>
  Array.from({ length: count }, (_, index) => first + index);

test('sound keeps its place whatever ends or stops an encoder', async () => {
  const { filePath } = await recorder.start({ noteId: 'note' });
  // Keys are chunk indexes, ten to a second: 0 comes before any sound, 199 before the last chunk.
  // SIGKILL leaves ffmpeg no time to write anything out, while SIGTERM lets it finish. SIGSTOP
  // freezes it without an exit, so only the lack of progress can give it away.
  const signals = new Map<number, NodeJS.Signals>([
    [0, 'SIGKILL'],
    [3, 'SIGKILL'],
    [57, 'SIGTERM'],
    [101, 'SIGSTOP'],
    [190, 'SIGKILL'],
    [199, 'SIGKILL'],
  ]);
  await record(20, (index) => {
    const signal = signals.get(index);
    const encoder = signal && writerOf(filePath);
    if (encoder) process.kill(encoder, signal);
  });
  // `stop` has completed before the expected object is built, so `statSync` sees the size of the
  // finished file.
  expect(await recorder.stop()).toEqual({
    filePath,
    fileName: expect.stringMatching(/^recording_note_\d+\.mp3$/),
    duration: 20,
    fileSize: statSync(filePath).size,
    isAppended: false,
  });
  expectBeeps(filePath, secondsFrom(0, 20));
});

test('a disk that is full for a quarter of an hour costs nothing', async () => {
  const { filePath } = await recorder.start({ noteId: 'note' });
  await record(3);
  // No encoder gets anything written.
  const full = setInterval(() => {
    const encoder = writerOf(filePath);
    if (encoder) process.kill(encoder, 'SIGKILL');
  }, 20);
  // 843 seconds in all, 840 of them while encoders are being killed. That stays below the 900 of
  // `RECENT_SOUND_SECONDS`.
  const seconds = 3 + 14 * 60;
  for (let index = 3 * CHUNKS_PER_SECOND; index < seconds * CHUNKS_PER_SECOND; index++) {
    await recorder.addChunk(beepChunk(index));
    // Awaiting what is already settled doesn't let timers run. These pauses give the killing
    // interval and the events of the processes their turn.
    if (index % 100 === 0) await wait(5);
  }
  // Must come before `stop`, so that an encoder can live long enough to write what is still
  // waiting.
  clearInterval(full);
  expect(await recorder.stop()).toMatchObject({ duration: seconds });
  expectBeeps(filePath, secondsFrom(0, seconds));
});

test('an AAC recording goes on in its own rate and channels, also past a killed encoder', async () => {
  const filePath = library.path('recordings/from-phone.aac');
  // A sine of 0 Hz is silence, so the two seconds that exist already add no beep. The new ones
  // begin at second 2, and 2 + 6 seconds make the duration of 8.
  const tone = ['-f', 'lavfi', '-i', 'sine=frequency=0:duration=2', '-ar', '44100', '-ac', '2'];
  execFileSync('ffmpeg', ['-v', 'error', ...tone, '-c:a', 'aac', '-f', 'adts', filePath]);
  await recorder.start({
    noteId: 'note',
    existingFilePath: filePath,
    existingDurationSamples: 2 * SAMPLE_RATE,
  });
  await record(6, (index) => {
    const encoder = index === 45 && writerOf(filePath);
    if (encoder) process.kill(encoder, 'SIGKILL');
  });
  expect(await recorder.stop()).toMatchObject({ duration: 8, isAppended: true });
  expectBeeps(filePath, secondsFrom(2, 6));
});

test('a full disk is told at once and doesn’t hold up the stop', async () => {
  const heard = vi.fn();
  recorder.onPersistenceFailed(heard);
  // Linux opens `/dev/full` like a file but fails each write to it with "no space left".
  await recorder.start({ noteId: 'note', existingFilePath: '/dev/full', existingDurationSamples: 0 });
  await record(20);
  expect(heard).toHaveBeenCalledOnce();
  const stopping = Date.now();
  await recorder.stop();
  recorder.commitRecording();
  // Twice `ENCODER_STOP_TIMEOUT_MS`: an encoder may get that long to finish and as long again to
  // go once it is killed.
  expect(Date.now() - stopping).toBeLessThan(6000);
  expect(recorder.isActive()).toBe(false);
});

test('what was recorded can be undone until it is committed', async () => {
  const { filePath: created } = await recorder.start({ noteId: 'note' });
  await record(1);
  await recorder.stop();
  // Two calls at the same time must both complete, and a file that the recording created is gone
  // afterwards.
  await Promise.all([recorder.abort(), recorder.abort()]);
  expect(existsSync(created)).toBe(false);

  const existing = library.path('recordings/a.mp3');
  const before = Buffer.from('what the note had');
  writeFileSync(existing, before);
  // An existing file must get back its exact bytes, whether the abort comes in the middle of the
  // recording or after its stop.
  for (const isStopped of [false, true]) {
    await recorder.start({ noteId: 'note', existingFilePath: existing });
    await record(1);
    if (isStopped) await recorder.stop();
    await recorder.abort();
    expect(readFileSync(existing)).toEqual(before);
  }

  // Not awaited, so that the abort meets a recorder that is still starting.
  const start = recorder.start({ noteId: 'note' });
  await recorder.abort();
  await expect(start).rejects.toThrow('Audio recorder start cancelled');

  await recorder.start({ noteId: 'note', existingFilePath: existing });
  await record(1);
  await recorder.stop();
  recorder.commitRecording();
  // After the commit there is nothing left to undo: the file keeps its new sound.
  await recorder.abort();
  expect(statSync(existing).size).toBeGreaterThan(before.length);
});

test('the anchor counts in sound that waited for the recording to start', async () => {
  const existingFilePath = library.path('recordings/a.mp3');
  writeFileSync(existingFilePath, '');
  await recorder.start({
    noteId: 'note',
    existingFilePath,
    existingDurationSamples: 60 * SAMPLE_RATE,
  });
  const now = Date.now();
  for (let index = 0; index < 4 * CHUNKS_PER_SECOND; index++) await recorder.addChunk(beepChunk(index));
  // The anchor is the time at which the note's sound would have begun: 60 seconds from before and
  // 4 just handed over lie behind `now`. A precision of -3 allows 500 ms either way.
  expect(recorder.getTimelineAnchorMs('note')).toBeCloseTo(now - 64_000, -3);
  expect(recorder.getTimelineAnchorMs('another')).toBeNull();
  expect(recorder.getPriorDurationMs('note')).toBe(60_000);
});

test('what is noted down after the machine has slept finds its sound', async () => {
  const hour = 3_600_000;
  await recorder.start({ noteId: 'note' });
  await record(1);
  const beforeMs = Date.now();
  const anchorMs = recorder.getTimelineAnchorMs('note') as number;
  // Only the wall clock jumps ahead by an hour; `performance.now()` goes on as before.
  const clock = vi
    .spyOn(Date, 'now')
    .mockImplementation(() => performance.timeOrigin + performance.now() + hour);
  await record(1);
  expect(recorder.getTimelineAnchorMs('note')).toBeCloseTo(anchorMs + hour, -4);
  // Asked about a moment before the jump, it must give the anchor that held then. A precision of
  // -4 allows 5 seconds, far less than the hour.
  expect(recorder.getTimelineAnchorMs('note', beforeMs)).toBeCloseTo(anchorMs, -4);
  clock.mockRestore();
});
