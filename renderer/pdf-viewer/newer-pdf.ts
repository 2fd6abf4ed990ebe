import type { PDFDocumentProxy } from 'pdfjs-dist';
import { closePdf, openPdf } from './open-pdf.ts';
import { returnPdfWorker, takePdfWorker } from './pdf-workers.ts';
import { writePdf } from './written-pdf.ts';

/** One that was changed or erased has the id of what it was in the PDF. */
interface Drawn {
  readonly id?: string;
  readonly deleted?: boolean;
  readonly pageIndex: number;
}

type Annotations = ReadonlyMap<string, Drawn>;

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
    const isKnown = (key: string, one: Drawn) => JSON.stringify(newer.known.get(key)) === JSON.stringify(one);
    return drawOnto(
      newer.bytes,
      document,
      new Map([...annotations].filter(([key, one]) => !isKnown(key, one))),
    );
  }

  /** What was saved last is in the file. */
  confirm(): void {
    if (this.#saved) this.#written.set(this.#saved.document, this.#saved.annotations);
  }
}

async function drawOnto(
  bytes: Uint8Array,
  open: PDFDocumentProxy,
  annotations: Annotations,
): Promise<Uint8Array> {
  if (annotations.size === 0) return bytes;
  const worker = takePdfWorker();
  try {
    const newer = await openPdf(bytes, worker);
    try {
      for (const [key, one] of annotations) {
        const { id, ...rest } = one;
        const same = id === undefined ? undefined : await findSame(newer, open, one.pageIndex, id);
        // What is gone there needn't be erased, and what was changed here is there again.
        if (same === undefined && one.deleted) continue;
        newer.annotationStorage.setValue(key, same === undefined ? rest : { ...rest, id: same });
      }
      return await writePdf(newer);
    } finally {
      await closePdf(newer);
    }
  } finally {
    returnPdfWorker(worker);
  }
}

/** Under its id the newer PDF may have something else. */
async function findSame(
  newer: PDFDocumentProxy,
  open: PDFDocumentProxy,
  pageIndex: number,
  id: string,
): Promise<string | undefined> {
  const [there, here] = await Promise.all(
    [newer, open].map(async (pdf) => (await pdf.getPage(pageIndex + 1)).getAnnotations()),
  );
  const lookOf = ({ subtype, rect, contentsObj, inkLists }: Record<string, unknown>) =>
    JSON.stringify([subtype, rect, contentsObj, inkLists]);
  const known = here?.find((one) => one.id === id);
  return known && there?.find((one) => lookOf(one) === lookOf(known))?.id;
}
