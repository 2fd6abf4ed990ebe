import type { PDFDocumentProxy } from 'pdfjs-dist';
import { closePdf, openPdf } from './open-pdf.ts';
import { returnPdfWorker, takePdfWorker } from './pdf-workers.ts';
import { writePdf } from './written-pdf.ts';

type Annotations = ReadonlyMap<string, object>;

interface Newer {
  readonly bytes: Uint8Array;
  /** Of the open PDF: what the other device had of it when it drew. */
  readonly known: Annotations;
}

/**
 * While a PDF is open, another device may draw on it, too. What is drawn here then goes onto the newer pages: saved with
 * the open ones, it would wipe out the other drawing.
 */
export class NewerPdfs {
  readonly #newer = new WeakMap<PDFDocumentProxy, Newer>();
  readonly #written = new WeakMap<PDFDocumentProxy, Annotations>();
  #saved: { document: PDFDocumentProxy; annotations: Annotations } | undefined;

  take(document: PDFDocumentProxy, bytes: Uint8Array): void {
    this.#newer.set(document, { bytes, known: this.#written.get(document) ?? new Map() });
  }

  /** The whole PDF with what was drawn on the open one. */
  async save(document: PDFDocumentProxy): Promise<Uint8Array> {
    const annotations: Annotations = new Map(document.annotationStorage.serializable.map ?? []);
    this.#saved = { document, annotations };
    const newer = this.#newer.get(document);
    if (!newer) return writePdf(document);
    const isKnown = (key: string, one: object) =>
      JSON.stringify(newer.known.get(key)) === JSON.stringify(one);
    return drawOnto(newer.bytes, new Map([...annotations].filter(([key, one]) => !isKnown(key, one))));
  }

  /** What was saved last is in the file. */
  confirm(): void {
    if (this.#saved) this.#written.set(this.#saved.document, this.#saved.annotations);
  }
}

async function drawOnto(bytes: Uint8Array, annotations: Annotations): Promise<Uint8Array> {
  if (annotations.size === 0) return bytes;
  const worker = takePdfWorker();
  try {
    const document = await openPdf(bytes, worker);
    try {
      for (const [key, one] of annotations) document.annotationStorage.setValue(key, one);
      return await writePdf(document);
    } finally {
      await closePdf(document);
    }
  } finally {
    returnPdfWorker(worker);
  }
}
