import type { Query, QueryCache } from '@tanstack/react-query';
import type { DesktopSyncStoreChange } from '#bridge/contract/desktop-sync.ts';
import type { AccountId } from '../navigation/location.ts';

/** Writes come in bursts; reading again waits until they pause this long. */
export const STORE_CHANGE_DEBOUNCE_MS = 300;
/** What others write may go on for many minutes, as when all notes come to a new device. */
const LONGEST_PAUSE_MS = 3000;

/** What the screens of a window tell each other of. */
export type NotePart = 'transcript' | 'recording' | 'summary' | 'slides';

/** What makes the answer of a read old. */
export interface Watched extends Record<string, unknown> {
  accountId: AccountId;
  tables: readonly string[];
  noteId: string | undefined;
  parts: readonly NotePart[] | undefined;
  /** Of a long list of notes: reads a few of them, and answers how they change what is held. */
  readNotes: ((noteIds: string[]) => Promise<(held: unknown) => unknown>) | undefined;
  /** What the log says when the read has failed. */
  failure: string | undefined;
}

declare module '@tanstack/react-query' {
  interface Register {
    queryMeta: Partial<Watched>;
  }
}

/** The tables whose changes say which notes they are about. */
const TABLES_OF_NOTES = new Set(['lecture_notes', 'note_components']);

function concerns({ accountId, tables, noteIds }: DesktopSyncStoreChange, { meta }: Query): boolean {
  if (!meta?.tables || (meta.accountId !== undefined && meta.accountId !== accountId)) return false;
  const isOtherNote = meta.noteId !== undefined && noteIds !== undefined && !noteIds.includes(meta.noteId);
  return tables.some((table) => meta.tables?.includes(table) && !(isOtherNote && TABLES_OF_NOTES.has(table)));
}

/** From then on reading the whole list is no slower. */
const FEW_NOTES = 50;

interface Due {
  /** No answer of a save can stand in for the read. */
  isCertain: boolean;
  /** When nothing else was written than these notes. */
  noteIds: ReadonlySet<string> | undefined;
}

/** Reads again what was written, once writes pause; of each read never two at a time. */
export class StaleReads {
  readonly #cache: QueryCache;
  readonly #due = new Map<Query, Due>();
  #pause: ReturnType<typeof setTimeout> | undefined;
  /** When the first of them was written that no save answers for. */
  #dueSince: number | undefined;

  constructor(cache: QueryCache) {
    this.#cache = cache;
  }

  hear(change: DesktopSyncStoreChange): void {
    for (const query of this.#cache.getAll()) {
      if (!concerns(change, query)) continue;
      // What nobody shows now is then read when somebody does.
      query.invalidate();
      const isOfNotes = change.tables.every(
        (table) => TABLES_OF_NOTES.has(table) || !query.meta?.tables?.includes(table),
      );
      this.#readLater(query, {
        isCertain: change.isOwn !== true || isRunning(query),
        noteIds: isOfNotes && !isRunning(query) && change.noteIds ? new Set(change.noteIds) : undefined,
      });
    }
  }

  /** A screen of this window has changed a part of a note: the others needn't wait for the core's own word of it. */
  changedHere(part: NotePart, noteId: string, accountId: AccountId): void {
    for (const query of this.#cache.getAll()) {
      const { meta } = query;
      if (!meta?.parts?.includes(part) || (meta.noteId !== undefined && meta.noteId !== noteId)) continue;
      const isOfAny = accountId === undefined || meta.accountId === undefined;
      if (!isOfAny && meta.accountId !== accountId) continue;
      query.invalidate();
      if (!query.isActive()) continue;
      if (isRunning(query)) {
        // It comes to its end: lines of a recording may follow each other faster than it takes.
        this.#readLater(query, CERTAIN);
        continue;
      }
      if (this.#due.get(query)?.isCertain === false) this.#due.delete(query);
      readNotes(query, [noteId]).catch(() => {}); // The cache has logged it.
    }
  }

  /** The answer of a save has taken the place of what was read. */
  answered(query: Query): void {
    if (isRunning(query)) {
      // What it will tell may be older than the save, or hold what others wrote.
      void query.cancel({ revert: true });
      this.#readLater(query, CERTAIN);
    } else if (this.#due.get(query)?.isCertain === false) {
      this.#due.delete(query);
    }
  }

  #readLater(query: Query, due: Due): void {
    const before = this.#due.get(query);
    this.#due.set(query, {
      isCertain: due.isCertain || before?.isCertain === true,
      noteIds: before ? before.noteIds && due.noteIds?.union(before.noteIds) : due.noteIds,
    });
    clearTimeout(this.#pause);
    if (due.isCertain) this.#dueSince ??= Date.now();
    const longest =
      this.#dueSince === undefined ? LONGEST_PAUSE_MS : this.#dueSince + LONGEST_PAUSE_MS - Date.now();
    this.#pause = setTimeout(() => this.#readDue(), Math.max(0, Math.min(STORE_CHANGE_DEBOUNCE_MS, longest)));
  }

  #readDue(): void {
    const all = [...this.#due];
    this.#due.clear();
    this.#dueSince = undefined;
    for (const [query, { noteIds }] of all) {
      if (!query.isActive()) continue;
      // The one under way began before the write: it has to end first, and then tells too little.
      const isOlder = isRunning(query);
      const isFew = !isOlder && noteIds && noteIds.size <= FEW_NOTES;
      (isFew ? readNotes(query, [...noteIds]) : query.fetch())
        .catch(() => {}) // The cache has logged it.
        .then(() => isOlder && this.#readLater(query, CERTAIN));
    }
  }
}

const CERTAIN: Due = { isCertain: true, noteIds: undefined };

async function readNotes(query: Query, noteIds: string[]): Promise<unknown> {
  const reading = query.state.data === undefined ? undefined : query.meta?.readNotes?.(noteIds);
  const takeIn = await reading?.catch(() => undefined);
  return takeIn ? query.setData(takeIn(query.state.data), { manual: true }) : query.fetch();
}

function isRunning(query: Query): boolean {
  return query.state.fetchStatus !== 'idle';
}
