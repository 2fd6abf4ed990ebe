/*
 * Converts on a thread of its own, posting each result before raising the flag, since the woken
 * thread reads the port once.
 */
import { type MessagePort, workerData } from 'node:worker_threads';
import { toStoredRichText } from './markdown-text.ts';

/** Converts the lists of texts that `markdown-workers.ts` sends. */
const { port, finished } = workerData as { port: MessagePort; finished: Int32Array };

port.on('message', (texts: (string | null)[]) => {
  port.postMessage(texts.map(toStoredRichText));
  Atomics.store(finished, 0, 1);
  Atomics.notify(finished, 0);
});
