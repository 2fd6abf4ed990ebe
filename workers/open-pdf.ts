import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { getDocument, type PDFDocumentProxy, VerbosityLevel } from 'pdfjs-dist/legacy/build/pdf.mjs';

const folderOf = (name: string) => `${fileURLToPath(import.meta.resolve(`pdfjs-dist/${name}`))}/`;

/** Fails for a file that is no PDF, is damaged or asks for a password. */
export async function openPdf(file: string | Uint8Array): Promise<PDFDocumentProxy> {
  const bytes = typeof file === 'string' ? await readFile(file) : file;
  return getDocument({
    // It is given away, and empty afterwards.
    data: new Uint8Array(bytes),
    verbosity: VerbosityLevel.ERRORS,
    // Korean, Japanese and Chinese documents name character maps that they don't contain.
    cMapUrl: folderOf('cmaps'),
    standardFontDataUrl: folderOf('standard_fonts'),
    // Scanners write kinds of pictures that need these.
    wasmUrl: folderOf('wasm'),
    iccUrl: folderOf('iccs'),
  }).promise;
}
