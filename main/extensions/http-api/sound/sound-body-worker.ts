import { parentPort } from 'node:worker_threads';
import { SoundBody } from './sound-body.ts';

/** Gets the pieces of a body, and null after the last one. Answers once; null when the body can't be read. */

const body = new SoundBody();

parentPort?.on('message', (piece: Uint8Array | null) => {
  if (piece) {
    body.add(piece);
    return;
  }
  try {
    const read = body.finish();
    parentPort?.postMessage(read, [read.sound]);
  } catch {
    parentPort?.postMessage(null);
  }
});
