import { Worker } from 'node:worker_threads';

/**
 * Has a program work in a thread of its own, for what would keep the core busy while it records: it finds `question`
 * in `workerData`, and its one message is the answer.
 */
export function askThread<Answer>(program: URL, question: unknown): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const thread = new Worker(program, { workerData: question });
    thread.once('message', resolve);
    thread.once('error', reject);
    // Has no effect after one of the others.
    thread.once('exit', (code) => reject(new Error(`The thread ended without an answer (code ${code})`)));
    // Work that takes long must not keep a program that wants to end.
    thread.unref();
  });
}
