import type { PlateEditor } from 'platejs/react';
import type { AccountClient } from '#bridge/client/api.ts';
import { setBlocks } from '#shared/rich-text/block-changes.ts';
import { markdownToRichTextValue, richTextValueToMarkdown } from '#shared/rich-text/markdown.ts';
import { normalizeRichTextValue } from '#shared/rich-text/normalize.ts';
import { type RichTextValue, stripNodeIdentity } from '#shared/rich-text/value.ts';
import { joinPages } from './join-pages.ts';

const SAVE_PAUSE_MS = 900;
/** Who never pauses has this much to lose. */
const SAVE_AT_LEAST_MS = 5000;
const RETRY_MS = 5000;
/** A syllable that is being composed would be torn apart. */
const AFTER_COMPOSING_MS = 300;

export interface PageState {
  /** With what an editor begins; none before the first read. Another version needs another editor. */
  readonly value?: RichTextValue;
  readonly version: number;
  /** Parts of the page stand there only as letters: they must not be written over it. */
  readonly isOnlyRead: boolean;
  readonly hasReadFailed: boolean;
  readonly hasSaveFailed: boolean;
  /** What somebody else wrote while the user was writing, too. The page holds the user's text until they choose. */
  readonly other: string | null;
}

/** Keeps such a text while other pages are shown. */
export interface OtherTextStore {
  read(): string | null;
  write(text: string | null): void;
}

/**
 * What is read and written in one page. The agent, other programs and the user write at the same time: what others have
 * changed is taken into the editor around the caret while nothing of the user's waits to be saved, and no text is
 * replaced that the user hasn't seen.
 */
export class PageText {
  /** How many screens show it; what was left is only kept until it is saved. */
  holders = 0;
  readonly path: string;
  readonly #files: Pick<AccountClient['wiki'], 'readFile' | 'saveFile'>;
  readonly #others: OtherTextStore;
  readonly #watchers = new Set<() => void>();
  #state: PageState;
  #editor: PlateEditor | null = null;
  #latest: RichTextValue | undefined;
  #unsaved: RichTextValue | undefined;
  #unsavedSince = 0;
  /**
   * What the page may hold by the window's own doing, the last text that surely got there first; anything else is somebody
   * else's.
   */
  #known: string[] = [];
  /** The same as the editor writes it, which isn't always how it was written. */
  #savedForm = '';
  #timer: ReturnType<typeof setTimeout> | undefined;
  #saving: Promise<void> | undefined;
  /** The page holds something that the editor doesn't show yet. */
  #isBehind = false;
  /** Counts what happened here, so that a read that began before it is known to be old. */
  #changes = 0;

  constructor(
    path: string,
    files: Pick<AccountClient['wiki'], 'readFile' | 'saveFile'>,
    others: OtherTextStore,
  ) {
    this.path = path;
    this.#files = files;
    this.#others = others;
    this.#state = {
      version: 0,
      isOnlyRead: false,
      hasReadFailed: false,
      hasSaveFailed: false,
      other: others.read(),
    };
  }

  readonly getState = (): PageState => this.#state;

  readonly watch = (watcher: () => void): (() => void) => {
    this.#watchers.add(watcher);
    return () => this.#watchers.delete(watcher);
  };

  #tell(change: Partial<PageState>): void {
    this.#state = { ...this.#state, ...change };
    for (const watcher of this.#watchers) watcher();
  }

  /** What was typed and isn't saved yet. */
  get draft(): string | undefined {
    const text = this.#unsaved && richTextValueToMarkdown(this.#unsaved);
    return text === this.#savedForm ? undefined : text;
  }

  /** The text with all that was typed into it. */
  get value(): RichTextValue | undefined {
    return this.#latest ?? this.#state.value;
  }

  readonly setEditor = (editor: PlateEditor | null): void => {
    this.#editor = editor;
    // An editor puts some texts in order as it is made: nobody has typed that.
    if (!editor || this.#unsaved) return;
    this.#latest = normalizeRichTextValue(editor.children);
    this.#savedForm = richTextValueToMarkdown(this.#latest);
  };

  /** Takes in what others have written. */
  async read(): Promise<void> {
    await this.#saving?.catch(() => {});
    const before = this.#changes;
    let text: string;
    try {
      text = await this.#files.readFile(this.path);
    } catch (error) {
      console.error(`[Wiki] Failed to load file: ${this.path}`, error);
      if (!this.value) this.#tell({ hasReadFailed: true });
      return;
    }
    if (this.#unsaved) {
      // The next save finds out what else was written, if there is anything to save.
      this.#isBehind = true;
      return;
    }
    if (this.#changes !== before) return this.read();
    if (this.value && this.#known.includes(text)) return;
    if (this.#editor?.api.isComposing()) {
      setTimeout(() => void this.read(), AFTER_COMPOSING_MS);
      return;
    }
    this.#known = [text];
    this.#showMarkdown(text);
    // Undone, the user's own steps would now hit other words.
    if (this.#editor) this.#editor.history = { undos: [], redos: [] };
    this.#savedForm = richTextValueToMarkdown(this.value);
  }

  #showMarkdown(text: string): void {
    let isOnlyRead = false;
    const value = markdownToRichTextValue(text, () => {
      isOnlyRead = true;
    });
    this.#show(value, isOnlyRead);
  }

  /** Leaves the caret and all that is the same where it is. */
  #show(value: RichTextValue, isOnlyRead: boolean): void {
    const editor = this.#editor;
    if (editor) {
      editor.tf.withNewBatch(() => setBlocks(editor, value.map(stripNodeIdentity)));
      this.#latest = normalizeRichTextValue(editor.children);
      this.#tell({ value: this.#latest, isOnlyRead, hasReadFailed: false });
    } else {
      this.#latest = value;
      this.#tell({ value, isOnlyRead, version: this.#state.version + 1, hasReadFailed: false });
    }
  }

  change(value: RichTextValue): void {
    // The editor also tells of moves of the caret.
    if (value === this.#latest) return;
    this.#latest = value;
    if (this.#state.isOnlyRead) return;
    this.#changes++;
    if (!this.#unsaved) this.#unsavedSince = Date.now();
    this.#unsaved = value;
    this.#saveIn(Math.min(SAVE_PAUSE_MS, Math.max(0, this.#unsavedSince + SAVE_AT_LEAST_MS - Date.now())));
  }

  #saveIn(delay: number): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.flush().catch(() => {}), delay);
  }

  /** Settles when everything typed so far is saved; rejects when it could not be. */
  async flush(): Promise<void> {
    clearTimeout(this.#timer);
    // One save at a time, so that an older text never lands after a newer one.
    while (this.#saving) await this.#saving.catch(() => {});
    if (!this.#unsaved) return;
    this.#saving = this.#save(this.#unsaved).finally(() => {
      this.#saving = undefined;
    });
    await this.#saving;
  }

  async #save(value: RichTextValue): Promise<void> {
    this.#unsaved = undefined;
    const text = richTextValueToMarkdown(value);
    try {
      if (text !== this.#savedForm) {
        this.#isBehind = false;
        await this.#write(text);
      }
      this.#savedForm = text;
      this.#changes++;
      if (this.#isBehind) void this.read();
      this.#isBehind = false;
      if (this.#state.hasSaveFailed) this.#tell({ hasSaveFailed: false });
    } catch (error) {
      console.error(`[Wiki] Autosave failed: ${this.path}`, error);
      // What was typed since is newer, and holds this too.
      this.#unsaved ??= value;
      this.#unsavedSince = Date.now();
      this.#saveIn(RETRY_MS);
      this.#tell({ hasSaveFailed: true });
      throw error;
    }
  }

  async #write(text: string): Promise<void> {
    const [base = ''] = this.#known;
    // It may be in the page although the answer never came.
    this.#known = [...this.#known, text];
    let saved = await this.#files.saveFile(this.path, text, this.#known);
    while (!saved.success) {
      const { current } = saved;
      if (current === null) {
        // What the user writes in a page that was deleted is a page again.
        saved = await this.#files.saveFile(this.path, text);
        continue;
      }
      const joined = joinPages({ base, own: text, other: current });
      // The user's text is what nobody could write again: it goes into the page, and the other one waits beside it.
      if (joined === undefined) this.#keepOther(current);
      saved = await this.#files.saveFile(this.path, joined ?? text, [current]);
      this.#isBehind = joined !== undefined;
    }
    this.#known = [text];
  }

  #keepOther(other: string | null): void {
    this.#others.write(other);
    this.#tell({ other });
  }

  readonly keepOwn = (): void => this.#keepOther(null);

  /** The user's own text can be had back by undoing. */
  readonly takeOther = (): void => {
    const { other } = this.#state;
    if (other === null) return;
    this.#showMarkdown(other);
    this.#changes++;
    if (this.#state.isOnlyRead) {
      // What is shown isn't its source: that goes into the page as it is.
      this.#unsaved = undefined;
      const saving = this.#saving?.catch(() => {}) ?? Promise.resolve();
      saving.then(() => this.#write(other)).then(() => this.#keepOther(null), console.error);
      return;
    }
    this.#unsaved = this.#latest;
    this.#keepOther(null);
    void this.flush().catch(() => {});
  };

  /** The page is deleted: nothing of it may be written again. */
  drop(): void {
    clearTimeout(this.#timer);
    this.#unsaved = undefined;
    this.#keepOther(null);
  }
}
