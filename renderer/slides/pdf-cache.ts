const MAX_CACHED_PDFS = 3;

/** The PDFs that were shown last, by their component: going back to one needs no file. */
export class PdfCache {
  readonly #pdfs = new Map<string, Uint8Array>();

  cachePdf(id: string, bytes: Uint8Array): void {
    this.#pdfs.delete(id);
    this.#pdfs.set(id, bytes);
    const [oldest] = this.#pdfs.keys();
    if (this.#pdfs.size > MAX_CACHED_PDFS && oldest !== undefined) this.#pdfs.delete(oldest);
  }

  forget(id: string): void {
    this.#pdfs.delete(id);
  }

  takeCachedPdf(id: string): Uint8Array | undefined {
    const bytes = this.#pdfs.get(id);
    if (bytes) this.cachePdf(id, bytes);
    return bytes;
  }
}
