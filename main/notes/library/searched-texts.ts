import { randomUUID } from 'node:crypto';
import { type FileHandle, open, unlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setImmediate as letOthersWork } from 'node:timers/promises';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, sql, valuesSql } from '#main/database/store/sql.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import { SEARCHED_TEXTS_KEPT_MS } from '../constants.ts';

/** What is known of a component without its text. */
export interface SearchedComponent {
  readonly id: string;
  readonly updated_hlc: string;
  /** Of the stored text, in bytes. */
  readonly length: number | null;
}

type StoredText = Pick<NoteComponentRow, 'id' | 'component_type' | 'content_text' | 'metadata'>;

/** `isAll`: the text holds nothing else. */
type Find = (componentId: string, wanted: string, isAll: boolean) => void;

interface Batch {
  /** Where it lies in the file. */
  readonly place: number;
  readonly size: number;
  readonly texts: { id: string; revision: string; end: number }[];
}

/** So many bytes at once: others want their turn. */
const BATCH_BYTES = 2_000_000;

/** Texts in a file without a name, in the order in which they came. */
class TextFile {
  readonly #file: FileHandle;
  readonly #revisions = new Map<string, string>();
  readonly #batches: Batch[] = [];
  #size = 0;

  static async open(): Promise<TextFile> {
    const name = path.join(tmpdir(), `orvo-search-${randomUUID()}`);
    const file = await open(name, 'wx+', 0o600);
    await unlink(name);
    return new TextFile(file);
  }

  private constructor(file: FileHandle) {
    this.#file = file;
  }

  has({ id, updated_hlc }: SearchedComponent): boolean {
    return this.#revisions.get(id) === updated_hlc;
  }

  async add(texts: readonly { component: SearchedComponent; text: string }[]): Promise<void> {
    let end = 0;
    const pieces = texts.map(({ text }) => Buffer.from(`${text}\0`));
    const batch: Batch = {
      place: this.#size,
      size: pieces.reduce((size, { length }) => size + length, 0),
      texts: texts.map(({ component: { id, updated_hlc: revision } }, index) => {
        end += pieces[index]?.length ?? 0;
        return { id, revision, end };
      }),
    };
    this.#size += batch.size;
    const { bytesWritten } = await this.#file.write(Buffer.concat(pieces), 0, batch.size, batch.place);
    if (bytesWritten < batch.size) throw new Error('There is no room for the texts of notes');
    this.#batches.push(batch);
    for (const { id, revision } of batch.texts) this.#revisions.set(id, revision);
  }

  /** Looks through each text as it was added last. */
  async find(wanted: readonly string[], onFound: Find): Promise<void> {
    const needles = wanted.map((text) => ({ text, bytes: Buffer.from(text) }));
    let memory = Buffer.alloc(0);
    for (const { place, size, texts } of this.#batches) {
      if (memory.length < size) memory = Buffer.allocUnsafe(size);
      const bytes = memory.subarray(0, size);
      await this.#file.read(bytes, 0, size, place);
      for (const needle of needles) {
        let at = bytes.indexOf(needle.bytes);
        let start = 0;
        for (const { id, revision, end } of texts) {
          if (at < 0) break;
          if (at < end) {
            const isAll = at === start && at + needle.bytes.length === end - 1;
            if (this.#revisions.get(id) === revision) onFound(id, needle.text, isAll);
            at = bytes.indexOf(needle.bytes, end);
          }
          start = end;
        }
      }
    }
  }

  close(): Promise<void> {
    return this.#file.close();
  }
}

/**
 * What the components of notes say, as one kind of search reads it. Getting a text out of its stored form takes longest
 * in a search, and who types a word searches with every letter; so the texts are kept for a while. They lie in a file,
 * since those of many notes don't fit into memory; the system holds as much of it there as it has room for.
 */
export class SearchedTexts {
  readonly #textOf: (component: StoredText) => string;
  /** Null where there is no place for the file. */
  #kept: Promise<TextFile | null> | undefined;
  #searches = 0;
  #forgetting: NodeJS.Timeout | undefined;

  constructor(textOf: (component: StoredText) => string) {
    this.#textOf = textOf;
  }

  /** Tells which of the components hold which of the wanted texts. */
  async find(
    store: DataStore,
    components: readonly SearchedComponent[],
    wanted: readonly string[],
    onFound: Find,
  ): Promise<void> {
    clearTimeout(this.#forgetting);
    this.#kept ??= TextFile.open().catch((error) => {
      console.warn('[Search] The texts of notes can’t be kept:', error);
      return null;
    });
    this.#searches++;
    try {
      const file = await this.#kept;
      await this.#readNew(store, components, file, wanted, onFound);
      await file?.find(wanted, onFound);
    } finally {
      this.#searches--;
      if (this.#searches === 0) {
        this.#forgetting = setTimeout(() => this.#forget(), SEARCHED_TEXTS_KEPT_MS).unref();
      }
    }
  }

  /** One that can't be read is found nowhere, and hides no other. */
  #readText(component: StoredText): string {
    try {
      return this.#textOf(component);
    } catch (error) {
      console.warn(`[Search] The text of ${component.id} can't be read:`, error);
      return '';
    }
  }

  #forget(): void {
    this.#kept
      ?.then((file) => file?.close())
      .catch((error) => console.error('[Search] The texts of notes were not let go:', error));
    this.#kept = undefined;
  }

  /** Tells what it finds itself in texts that can't be kept: a full disk has no room for them. */
  async #readNew(
    store: DataStore,
    components: readonly SearchedComponent[],
    file: TextFile | null,
    wanted: readonly string[],
    onFound: Find,
  ): Promise<void> {
    const unread = components.filter((component) => component.length && !file?.has(component));
    for (let start = 0; start < unread.length; ) {
      const batch = new Map<string, SearchedComponent>();
      for (let bytes = 0; start < unread.length && bytes < BATCH_BYTES; start++) {
        const component = unread[start] as SearchedComponent;
        batch.set(component.id, component);
        bytes += component.length ?? 0;
      }
      const rows = await readAll<StoredText>(
        store,
        sql`SELECT id, component_type, content_text, metadata FROM note_components
          WHERE id IN ${valuesSql(batch.keys())}`,
      );
      const read = rows.map((row) => ({
        component: batch.get(row.id) as SearchedComponent,
        text: this.#readText(row),
      }));
      const areKept = await file?.add(read).then(
        () => true,
        () => false,
      );
      if (!areKept) {
        for (const { component, text } of read) {
          for (const one of wanted) if (text.includes(one)) onFound(component.id, one, text === one);
        }
      }
      await letOthersWork();
    }
  }
}
