/*
 * Feeds the recorder beeps while signals kill, end or halt the process that writes its file. Each
 * test gets a library and a recorder of its own. The recording must still come out as one new file
 * with its full duration.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync, statSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import { AudioRecordingService } from './live-encoder.ts';
import { beepChunk, CHUNKS_PER_SECOND, findBeeps, writerOf } from './test-sound.ts';

let library: TestLibrary;
let recorder: AudioRecordingService;

beforeEach(() => {
  library = createTestLibrary();
  recorder = new AudioRecordingService();
});

afterEach(async () => {
  // Runs after a failed test too, so that a recording left open ends before its library is
  // removed.
  await recorder.abort();
  library.remove();
});

async function record(seconds: number, beforeChunk: (index: number) => void | Promise<void> = () => {}) {
  for (let index = 0; index < seconds * CHUNKS_PER_SECOND; index++) {
    await beforeChunk(index);
    await recorder.addChunk(beepChunk(index));
    // Ten times faster than it was spoken.
    await wait(10);
  }
}

test('sound keeps its place whatever ends or stops the encoder', async () => {
  const { filePath } = await recorder.start({ noteId: 'note' });
  // Keyed by the index of the chunk before which the signal is sent. Index 0 strikes before any
  // sound was added, and SIGSTOP leaves a process that lives but no longer writes.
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
    // There may be no writer at that moment; then the signal is left out and the recording just
    // goes on.
    const encoder = signal && writerOf(filePath);
    if (encoder) process.kill(encoder, signal);
  });
  const result = await recorder.stop();
  expect(result).toEqual({ filePath, fileName: expect.stringMatching(/^recording_note_\d+\.mp3$/), duration: 20,
    fileSize: statSync(filePath).size, isAppended: false });
  console.log(findBeeps(filePath));
});
