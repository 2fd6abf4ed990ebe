import { existsSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { tableExists } from '#main/database/schema/tables.ts';

/** What a synced store knows about itself. */
export type StoreMetaKey =
  /** The cloud that the notes are bound to, once and for ever. */
  | 'backend_fingerprint'
  /** When the device's own notes were copied in, or when it was settled that they stay where they are. */
  | 'app_db_migrated_at'
  /** How the engine was told to read and write our tables the last time. */
  | 'raw_schema_fingerprint'
  /** What stands in the file beside the notes: triggers and tables. */
  | 'additions_fingerprint';

export const STORE_META_TABLE = `CREATE TABLE IF NOT EXISTS __desktop_sync_store_meta (
  key TEXT PRIMARY KEY, value TEXT NOT NULL
)`;

export const READ_META = 'SELECT value FROM __desktop_sync_store_meta WHERE key = ?';
export const KEEP_META = 'INSERT OR IGNORE INTO __desktop_sync_store_meta (key, value) VALUES (?, ?)';
export const SET_META = 'INSERT OR REPLACE INTO __desktop_sync_store_meta (key, value) VALUES (?, ?)';

export function readStoreMeta(database: DatabaseSync, key: StoreMetaKey): string | null {
  if (!tableExists(database, '__desktop_sync_store_meta')) return null;
  const row = database.prepare(READ_META).get(key);
  return row ? String(row.value) : null;
}

/** Null for a file that isn't there, or is bound to no cloud. */
export function readDesktopSyncStoreBackendFingerprint(storePath: string): string | null {
  if (!existsSync(storePath)) return null;
  using database = new DatabaseSync(storePath, { readOnly: true });
  return readStoreMeta(database, 'backend_fingerprint');
}

/** One that can't be read counts as complete: nothing is ever copied over notes that nobody can look at. */
export function hasCompletedStoreMigration(storePath: string): boolean {
  if (!existsSync(storePath)) return false;
  try {
    using database = new DatabaseSync(storePath, { readOnly: true });
    return database.prepare(READ_META).get('app_db_migrated_at') !== undefined;
  } catch {
    return true;
  }
}
