import { randomUUID } from 'node:crypto';
import { type FileHandle, open, unlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setImmediate as letOthersWork } from 'node:timers/promises';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, sql, valuesSql } from '#main/database/store/sql.ts';
import { getNoteComponentPlainText } from '#shared/notes/component-text.ts';
import { SEARCHED_TEXTS_KEPT_MS } from '../constants.ts';

/** What is known of a component without its text. */
export interface SearchedComponent {
  readonly id: string;
  readonly updated_hlc: string;
  /** Of the stored text, in bytes. */
  readonly length: number | null;
}

interface Batch {
  /** Where it lies in the file. */
  readonly place: number;
  readonly size: number;
  readonly texts: { id: string; revision: string; end: number }[];
}

/**
 * What the components of notes say, in lower case. Getting a text out of its stored form takes longest in a search, and
 * who types a word searches with every letter; so the texts are kept for a while. They lie in a file without a name, since
 * those of many notes don't fit into memory; the system holds as much of it there as it has room for.
 */
class SearchedTexts {
  readonly #file: FileHandle;
  readonly #revisions = new Map<string, string>();
  readonly #batches: Batch[] = [];
  #size = 0;

  static async open(): Promise<SearchedTexts> {
    const name = path.join(tmpdir(), `orvo-search-${randomUUID()}`);
    const file = await open(name, 'wx+', 0o600);
    await unlink(name);
    return new SearchedTexts(file);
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

  /** The ids of the components whose text, as it was added last, holds what is wanted. */
  async find(wanted: string): Promise<Set<string>> {
    const found = new Set<string>();
    const needle = Buffer.from(wanted);
    let memory = Buffer.alloc(0);
    for (const { place, size, texts } of this.#batches) {
      if (memory.length < size) memory = Buffer.allocUnsafe(size);
      const bytes = memory.subarray(0, size);
      await this.#file.read(bytes, 0, size, place);
      let at = bytes.indexOf(needle);
      for (const { id, revision, end } of texts) {
        if (at < 0) break;
        if (at >= end) continue;
        if (this.#revisions.get(id) === revision) found.add(id);
        at = bytes.indexOf(needle, end);
      }
    }
    return found;
  }

  close(): Promise<void> {
    return this.#file.close();
  }
}

/** So many bytes at once: others want their turn. */
const BATCH_BYTES = 2_000_000;

/** Null where there is no place for the file. */
let kept: Promise<SearchedTexts | null> | undefined;
let searches = 0;
let forgetting: NodeJS.Timeout | undefined;

/** The ids of those components whose text holds what is wanted, in lower case. */
export async function findInTexts(
  store: DataStore,
  components: readonly SearchedComponent[],
  wanted: string,
): Promise<ReadonlySet<string>> {
  clearTimeout(forgetting);
  kept ??= SearchedTexts.open().catch((error) => {
    console.warn('[Search] The texts of notes can’t be kept:', error);
    return null;
  });
  searches++;
  try {
    const texts = await kept;
    const found = await readNew(store, components, texts, wanted);
    return texts ? found.union(await texts.find(wanted)) : found;
  } finally {
    searches--;
    if (searches === 0) {
      forgetting = setTimeout(forget, SEARCHED_TEXTS_KEPT_MS).unref();
    }
  }
}

function forget(): void {
  kept
    ?.then((texts) => texts?.close())
    .catch((error) => console.error('[Search] The texts of notes were not let go:', error));
  kept = undefined;
}

/** Answers what it has found itself, in texts that can't be kept: a full disk has no room for them. */
async function readNew(
  store: DataStore,
  components: readonly SearchedComponent[],
  texts: SearchedTexts | null,
  wanted: string,
): Promise<Set<string>> {
  const found = new Set<string>();
  const unread = components.filter((component) => component.length && !texts?.has(component));
  for (let start = 0; start < unread.length; ) {
    const batch = new Map<string, SearchedComponent>();
    for (let bytes = 0; start < unread.length && bytes < BATCH_BYTES; start++) {
      const component = unread[start] as SearchedComponent;
      batch.set(component.id, component);
      bytes += component.length ?? 0;
    }
    const rows = await readAll<{ id: string; component_type: string; content_text: string | null }>(
      store,
      sql`SELECT id, component_type, content_text FROM note_components WHERE id IN ${valuesSql(batch.keys())}`,
    );
    const read = rows.map((row) => ({
      component: batch.get(row.id) as SearchedComponent,
      text: getNoteComponentPlainText(row).toLowerCase(),
    }));
    const areKept = await texts?.add(read).then(
      () => true,
      () => false,
    );
    if (!areKept) {
      for (const { component, text } of read) if (text.includes(wanted)) found.add(component.id);
    }
    await letOthersWork();
  }
  return found;
}
