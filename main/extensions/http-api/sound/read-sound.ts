import { once } from 'node:events';
import type { IncomingMessage } from 'node:http';
import { Worker } from 'node:worker_threads';
import type { AudioChunk } from '#shared/audio-chunk.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import { MAX_SOUND_BODY_BYTES } from '../constants.ts';
import { RequestError } from '../request-error.ts';
import { readUpTo } from '../router.ts';
import type { SoundBody } from './sound-body.ts';

const TOO_LONG =
  'The sound is longer than an hour: name its file in a call of transcription:transcribe-audio-files';

/** The body of a request that brings sound, in a thread of its own: the core may be recording. */
export async function readSoundBody(
  request: IncomingMessage,
): Promise<{ audio: AudioChunk; language: unknown }> {
  const thread = new Worker(new URL('./sound-body-worker.ts', import.meta.url));
  try {
    const answered = once(thread, 'message');
    // Heard below; a request that breaks off is told first.
    answered.catch(() => {});
    for await (const piece of readUpTo(request, MAX_SOUND_BODY_BYTES, TOO_LONG)) thread.postMessage(piece);
    thread.postMessage(null);
    const [read] = (await answered) as [ReturnType<SoundBody['finish']> | null];
    if (!read) throw new RequestError(400, 'Invalid JSON body');
    const language = isPlainObject(read.fields) ? read.fields.language : undefined;
    return { audio: new Float32Array(read.sound), language };
  } finally {
    void thread.terminate();
  }
}
