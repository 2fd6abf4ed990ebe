/*
 * Draws PDF pages in a worker thread, which gets the file path when it starts and then one message
 * for each request. Its answer settles the promise in `#waiting`, the only one kept, so a second
 * request before the first is answered would leave the first one pending. When the thread fails or
 * exits, the reason is kept and rejects the current request and later ones. Whoever creates a
 * renderer has to close it to end the thread.
 */
import { Worker } from 'node:worker_threads';

export interface DrawPages {
  pageNumbers: readonly number[];
  /** In pixels. */
  width: number;
}

export interface DrawnPage {
  pageNumber: number;
  height: number;
  /** A JPEG file. */
  image: Uint8Array;
}

type Answer = { pages: DrawnPage[] } | { error: string };

/** Makes pictures of the pages of a PDF. */
export class PageRenderer {
  readonly #thread: Worker;
  #waiting: PromiseWithResolvers<DrawnPage[]> | null = null;
  #failure: Error | null = null;

  constructor(filePath: string) {
    this.#thread = new Worker(new URL('../../../workers/slide-pages.ts', import.meta.url), {
      workerData: filePath,
    });
    this.#thread.on('message', (answer: Answer) => {
      // An answer with an error rejects this request only; `#failure` stays unset, so further
      // requests are still sent.
      if ('pages' in answer) this.#waiting?.resolve(answer.pages);
      else this.#waiting?.reject(new Error(answer.error));
    });
    this.#thread.on('error', (error) => this.#fail(error as Error));
    this.#thread.on('exit', () => this.#fail(new Error('The pages can no longer be drawn')));
  }

  /** One request at a time. */
  render(pageNumbers: readonly number[], width: number): Promise<DrawnPage[]> {
    if (this.#failure) return Promise.reject(this.#failure);
    this.#waiting = Promise.withResolvers();
    this.#thread.postMessage({ pageNumbers, width } satisfies DrawPages);
    return this.#waiting.promise;
  }

  async close(): Promise<void> {
    await this.#thread.terminate();
  }

  #fail(error: Error): void {
    // The first reason is kept, because an 'error' event is followed by 'exit', whose general
    // message would hide the cause. Rejecting a promise that is already settled does nothing.
    this.#failure ??= error;
    this.#waiting?.reject(this.#failure);
  }
}
