/** This long after the last key. */
const SAVE_AFTER_MS = 1000;

interface Needs {
  /** False when it couldn't be saved. */
  save: (text: string) => Promise<boolean>;
  onSaved: (text: string) => void;
}

/** Keywords that are being typed: shown at once, saved one text after the other. */
export class KeywordDraft {
  readonly #needs: Needs | null;
  readonly #listeners = new Set<() => void>();
  #text: string | null = null;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #saving = Promise.resolve(true);

  /** Without needs there is no note yet to save into. */
  constructor(needs: Needs | null) {
    this.#needs = needs;
  }

  /** What isn't saved yet. */
  readonly getText = (): string | null => this.#text;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  #set(text: string | null): void {
    this.#text = text;
    for (const listener of this.#listeners) listener();
  }

  change(text: string): void {
    this.#set(text);
    if (!this.#needs) return;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.flush(), SAVE_AFTER_MS);
  }

  /** False when the latest text couldn't be saved; it stays, and the next change saves again. */
  flush(): Promise<boolean> {
    clearTimeout(this.#timer);
    this.#saving = this.#saving.then(() => this.#saveLatest());
    return this.#saving;
  }

  async #saveLatest(): Promise<boolean> {
    const text = this.#text;
    if (text === null || !this.#needs) return true;
    try {
      if (!(await this.#needs.save(text))) throw new Error('keyword_save_failed');
    } catch (error) {
      console.error('[Recording] Could not save the keywords:', error);
      return false;
    }
    this.#needs.onSaved(text);
    if (this.#text === text) this.#set(null);
    return true;
  }
}
