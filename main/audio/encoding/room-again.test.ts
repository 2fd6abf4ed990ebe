import { setTimeout as wait } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { createTestLibrary } from '#main/notes/test-library.ts';
import { AudioRecordingService } from './live-encoder.ts';
import { beepChunk, writerOf } from './test-sound.ts';

vi.mock('./constants.ts', async (original) => ({
  ...(await original<typeof import('./constants.ts')>()),
  ENCODER_SETTLED_MS: 1000,
}));

test('a recording tells when it can be written again', async () => {
  const library = createTestLibrary();
  const recorder = new AudioRecordingService();
  const heard = vi.fn();
  recorder.onPersistenceFailed(heard);
  const { filePath } = await recorder.start({ noteId: 'note' });
  let isFull = true;
  for (let index = 0; heard.mock.lastCall?.[0] !== null && index < 2000; index++) {
    await recorder.addChunk(beepChunk(index));
    const encoder = isFull && writerOf(filePath);
    if (encoder) process.kill(encoder, 'SIGKILL');
    if (heard.mock.calls.length > 0) isFull = false;
    await wait(10);
  }
  expect(heard.mock.calls).toEqual([[expect.any(Error)], [null]]);
  await recorder.abort();
  library.remove();
});
