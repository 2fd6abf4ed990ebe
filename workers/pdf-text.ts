/**
 * Reads the text of a PDF, page by page. Runs as a thread of its own: a long document keeps the processor busy for
 * seconds, and the core may be recording meanwhile.
 */
import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { parentPort, workerData } from 'node:worker_threads';
import { getDocument, VerbosityLevel } from 'pdfjs-dist/legacy/build/pdf.mjs';

const folderOf = (name: string) => `${fileURLToPath(import.meta.resolve(`pdfjs-dist/${name}`))}/`;

const bytes = await readFile(workerData as string);
const loading = getDocument({
  data: new Uint8Array(bytes),
  verbosity: VerbosityLevel.ERRORS,
  // Korean, Japanese and Chinese documents name character maps that they don't contain.
  cMapUrl: folderOf('cmaps'),
  standardFontDataUrl: folderOf('standard_fonts'),
  disableFontFace: true,
});
const document = await loading.promise;
const pages: string[] = [];
for (let number = 1; number <= document.numPages; number++) {
  const page = await document.getPage(number);
  const { items } = await page.getTextContent();
  pages.push(items.map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : '')).join(''));
  page.cleanup();
}
await loading.destroy();
parentPort?.postMessage(pages);
