/**
 * Draws pages of a PDF as pictures. Runs as a thread of its own: a page keeps the processor busy for a good part of a
 * second.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { createCanvas } from '@napi-rs/canvas';
import type { DrawnPage, DrawPages } from '#main/note-ai/slide-text/page-renderer.ts';
import { openPdf } from './open-pdf.ts';

const JPEG_QUALITY = 92;

const document = await openPdf(workerData);

async function draw(pageNumber: number, width: number): Promise<DrawnPage> {
  const page = await document.getPage(pageNumber);
  const { width: naturalWidth } = page.getViewport({ scale: 1 });
  const viewport = page.getViewport({ scale: width / naturalWidth });
  const height = Math.max(1, Math.floor(viewport.height));
  const canvas = createCanvas(width, height);
  await page.render({ canvas: canvas as unknown as HTMLCanvasElement, viewport }).promise;
  page.cleanup();
  return { pageNumber, height, image: await canvas.encode('jpeg', JPEG_QUALITY) };
}

parentPort?.on('message', async ({ pageNumbers, width }: DrawPages) => {
  try {
    const pages: DrawnPage[] = [];
    for (const pageNumber of pageNumbers) pages.push(await draw(pageNumber, width));
    parentPort?.postMessage({ pages });
  } catch (error) {
    parentPort?.postMessage({ error: error instanceof Error ? error.message : String(error) });
  }
});
