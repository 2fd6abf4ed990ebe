import { getDocument, type PDFDocumentProxy, type PDFWorker, VerbosityLevel } from 'pdfjs-dist';
import {
  copyPdfData,
  getCmapsPathCached,
  getStandardFontsPathCached,
  getWasmPathCached,
} from './toolkit-files.ts';

export async function openPdf(bytes: Uint8Array, worker: PDFWorker): Promise<PDFDocumentProxy> {
  const [cMapUrl, wasmUrl, standardFontDataUrl] = await Promise.all([
    getCmapsPathCached(),
    getWasmPathCached(),
    getStandardFontsPathCached(),
  ]);
  return getDocument({
    data: copyPdfData(bytes),
    worker,
    cMapUrl,
    cMapPacked: true,
    ...(wasmUrl && { wasmUrl }),
    ...(standardFontDataUrl && { standardFontDataUrl }),
    // The system's stand-ins for missing fonts are often wider, and the letters overlap.
    useSystemFonts: false,
    enableXfa: true,
    enableHWA: true,
    verbosity: VerbosityLevel.ERRORS,
  }).promise;
}

/** With all that the toolkit keeps for it. */
export const closePdf = (document: PDFDocumentProxy) => document.loadingTask.destroy();
