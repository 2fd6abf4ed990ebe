/**
 * Reads the text of a PDF, page by page. Runs as a thread of its own: a long document keeps the processor busy for
 * seconds, and the core may be recording meanwhile.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { openPdf } from './open-pdf.ts';

const document = await openPdf(workerData);
const pages: string[] = [];
for (let number = 1; number <= document.numPages; number++) {
  const page = await document.getPage(number);
  const { items } = await page.getTextContent();
  pages.push(items.map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : '')).join(''));
  page.cleanup();
}
await document.loadingTask.destroy();
parentPort?.postMessage(pages);
