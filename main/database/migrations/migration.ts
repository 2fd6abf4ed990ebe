import type { DatabaseSync } from 'node:sqlite';

/**
 * One numbered step that brings an older database nearer to the latest schema.
 *
 * The runner calls `apply` inside a transaction of its own and records the version in that same transaction:
 * a body neither begins nor commits, and never writes to the `migrations` table. Throwing undoes everything.
 *
 * A body looks at the tables and columns that are really there, skips what is done already, and can run again
 * without changing anything. It gets the plain connection:
 * - integers above 2^53 (inodes) make a read throw: read them as text (`CAST(… AS TEXT)`) or with `setReadBigInts`;
 * - foreign keys can't be switched inside a transaction, so an entry that drops a table which others refer to sets
 *   `disableForeignKeys`;
 * - helpers: `rebuild-table.ts`; in `../schema` `tables.ts` (what exists), `schema.ts` (today's tables), `revision-sql.ts`
 *   (stamps made by SQL) and `channel-schema.ts` (team spaces become channels); in `#main/foundation/records` `row-id.ts`
 *   and `hlc.ts`.
 */
export interface Migration {
  readonly version: number;
  /** Logged when it runs. */
  readonly name: string;
  readonly disableForeignKeys?: boolean;
  /**
   * Loads what `apply` needs but the core doesn't load at start, such as the rich-text kit (`await import(…)` into
   * a variable of the migration's module). Awaited before `apply`; it touches no database.
   */
  readonly prepare?: () => Promise<void>;
  readonly apply: (database: DatabaseSync) => void;
}
