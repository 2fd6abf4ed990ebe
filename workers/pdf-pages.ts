/**
 * Cuts single pages out of a PDF, each as a PDF of its own; null for one that it doesn't have. Runs as a thread of its
 * own: a large document keeps the processor busy for seconds.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { openPdf } from './open-pdf.ts';

const { file, pages } = workerData as { file: string; pages: readonly number[] };
const document = await openPdf(file);
const cut: (Uint8Array | null)[] = [];
for (const page of pages) {
  const exists = page >= 1 && page <= document.numPages;
  cut.push(exists ? await document.extractPages([{ document: null, includePages: [page - 1] }]) : null);
}
await document.loadingTask.destroy();
parentPort?.postMessage(cut);
