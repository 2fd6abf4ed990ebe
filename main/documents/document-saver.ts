import { type RichTextValue, serializeRichTextContentIdentity } from '#shared/rich-text/value.ts';
import { SAVE_AT_LATEST_MS, SAVE_QUIET_MS, SAVE_RETRY_MS } from './constants.ts';

interface DocumentSaverOptions {
  /** The text as it is now. */
  read: () => RichTextValue;
  write: (value: RichTextValue) => Promise<void>;
  /** A save that nobody waits for has failed. */
  onFailed: (error: unknown) => void;
  /** Whether a failed save may work later by itself. */
  mayWorkLater: (error: unknown) => boolean;
}

/** Keeps the stored text of one open document up to date, with one write after the other. */
export class DocumentSaver {
  readonly #options: DocumentSaverOptions;
  /** What the store is known to hold. */
  #storedContent: string;
  #unsavedSince: number | null = null;
  #timer: NodeJS.Timeout | undefined;
  #lastSave: Promise<void> = Promise.resolve();
  #running = 0;

  constructor(options: DocumentSaverOptions) {
    this.#options = options;
    this.#storedContent = this.#contentNow();
  }

  /** Also after a failed save, for as long as the text isn't stored. */
  get isUnsaved(): boolean {
    return this.#unsavedSince !== null || this.#running > 0;
  }

  /** The text has changed: it is saved once nothing more comes for a moment. */
  schedule(): void {
    const now = Date.now();
    this.#unsavedSince ??= now;
    this.#saveIn(Math.max(0, Math.min(SAVE_QUIET_MS, this.#unsavedSince + SAVE_AT_LATEST_MS - now)));
  }

  /**
   * Settles when the text of this moment is stored. Whoever knows that others have written into the store lets it be read
   * first: it may hold this text already, or no longer what was last written from here.
   */
  flush(readStored?: () => Promise<RichTextValue>): Promise<void> {
    this.pause();
    this.#running += 1;
    const save = this.#lastSave.catch(() => {}).then(() => this.#save(readStored));
    this.#lastSave = save.finally(() => {
      this.#running -= 1;
    });
    this.#lastSave.catch(() => {});
    return save;
  }

  /** Saves again what hasn't been saved, unless that is about to happen anyway. */
  resume(): void {
    if (this.#unsavedSince !== null && !this.#timer) this.#saveIn(SAVE_QUIET_MS);
  }

  /** Until the next change or `resume`. */
  pause(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }

  /** The text has come from the store. */
  markStored(): void {
    this.pause();
    this.#unsavedSince = null;
    this.#storedContent = this.#contentNow();
  }

  #contentNow(): string {
    return serializeRichTextContentIdentity(this.#options.read());
  }

  #saveIn(milliseconds: number): void {
    this.pause();
    this.#timer = setTimeout(() => {
      this.flush().catch(this.#options.onFailed);
    }, milliseconds);
  }

  async #save(readStored?: () => Promise<RichTextValue>): Promise<void> {
    const since = this.#unsavedSince;
    this.#unsavedSince = null;
    try {
      if (readStored) this.#storedContent = serializeRichTextContentIdentity(await readStored());
      const value = this.#options.read();
      const content = serializeRichTextContentIdentity(value);
      if (content === this.#storedContent) return;
      await this.#options.write(value);
      this.#storedContent = content;
    } catch (error) {
      this.#unsavedSince = since ?? this.#unsavedSince ?? Date.now();
      if (!this.#timer && this.#options.mayWorkLater(error)) this.#saveIn(SAVE_RETRY_MS);
      throw error;
    }
  }
}
