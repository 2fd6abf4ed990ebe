import type { Query, QueryCache } from '@tanstack/react-query';
import type { DesktopSyncStoreChange } from '#bridge/contract/desktop-sync.ts';
import type { AccountId } from './navigation/location.ts';

/** Writes come in bursts; reading again waits until they pause this long. */
export const STORE_CHANGE_DEBOUNCE_MS = 300;

/** What makes the answer of a read old. */
export interface Watched extends Record<string, unknown> {
  accountId: AccountId;
  tables: readonly string[];
  noteId: string | undefined;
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

/** Reads again what was written, once writes pause; of each read never two at a time. */
export class StaleReads {
  readonly #cache: QueryCache;
  /** True when no answer of a save can stand in for the read. */
  readonly #due = new Map<Query, boolean>();
  #pause: ReturnType<typeof setTimeout> | undefined;

  constructor(cache: QueryCache) {
    this.#cache = cache;
  }

  hear(change: DesktopSyncStoreChange): void {
    for (const query of this.#cache.getAll()) {
      if (!concerns(change, query)) continue;
      // What nobody shows now is then read when somebody does.
      query.invalidate();
      this.#readLater(query, change.isOwn !== true || isRunning(query));
    }
  }

  /** The answer of a save has taken the place of what was read. */
  answered(query: Query): void {
    if (isRunning(query)) {
      // What it will tell may be older than the save, or hold what others wrote.
      void query.cancel({ revert: true });
      this.#readLater(query, true);
    } else if (this.#due.get(query) === false) {
      this.#due.delete(query);
    }
  }

  #readLater(query: Query, isCertain: boolean): void {
    this.#due.set(query, isCertain || this.#due.get(query) === true);
    clearTimeout(this.#pause);
    this.#pause = setTimeout(() => this.#readDue(), STORE_CHANGE_DEBOUNCE_MS);
  }

  #readDue(): void {
    const queries = [...this.#due.keys()];
    this.#due.clear();
    for (const query of queries) {
      if (!query.isActive()) continue;
      // The one under way began before the write: it has to end first, and then tells too little.
      const isOlder = isRunning(query);
      query
        .fetch()
        .catch(() => {}) // The cache has logged it.
        .then(() => isOlder && this.#readLater(query, true));
    }
  }
}

function isRunning(query: Query): boolean {
  return query.state.fetchStatus !== 'idle';
}
