import { Worker } from 'node:worker_threads';

/** The text of each page. Fails for a file that is no PDF, is damaged or asks for a password. */
export function readPdfPages(filePath: string): Promise<string[]> {
  return new Promise((resolve, reject) => {
    const worker = new Worker(new URL('../../../workers/pdf-text.ts', import.meta.url), {
      workerData: filePath,
    });
    worker.once('message', resolve);
    worker.once('error', reject);
    // Has no effect after one of the others.
    worker.once('exit', () => reject(new Error('The PDF reader ended without an answer')));
  });
}
