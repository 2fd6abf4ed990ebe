import { createHash } from 'node:crypto';
import type { DatabaseSync } from 'node:sqlite';
import type { Schema } from '@powersync/common';
import { isUpToDate } from '#main/database/schema/schema-stamp.ts';
import { tableExists } from '#main/database/schema/tables.ts';
import { connectDatabase } from '#main/database/store/connection.ts';
import { runInTransaction } from '#main/database/store/transaction.ts';
import { FETCHED_RECORDINGS_TABLE, FILE_VERSIONS_TABLE } from '../files/versions.ts';
import { ARRIVING_ROWS_TABLE } from '../upload/arriving-rows.ts';
import { SENT_HLC_TABLE } from '../upload/sent-hlcs.ts';
import { RECOVERY_COPIES_TABLE } from '../upload/unapplied-recovery.ts';
import { UNAPPLIED_WRITES_INDEX, UNAPPLIED_WRITES_TABLE } from '../upload/unapplied-writes.ts';
import { DesktopSyncBackendMismatchError } from './backend-mismatch.ts';
import { engineTriggers } from './engine-schema.ts';
import {
  KEEP_META,
  readDesktopSyncStoreBackendFingerprint,
  readStoreMeta,
  STORE_META_TABLE,
} from './store-meta.ts';
import { ALL_TEXTS_ARE_OWN, OWN_TEXTS_TABLE, REPLACED_TEXTS_TABLE } from './writer-triggers.ts';

/** What the sync of a store writes down in it, beside the notes and what the engine itself keeps. */
const BOOKKEEPING_TABLES = [
  STORE_META_TABLE,
  'CREATE TABLE IF NOT EXISTS note_trash_tombstones (note_id TEXT PRIMARY KEY)',
  SENT_HLC_TABLE,
  UNAPPLIED_WRITES_TABLE,
  UNAPPLIED_WRITES_INDEX,
  RECOVERY_COPIES_TABLE,
  FILE_VERSIONS_TABLE,
  FETCHED_RECORDINGS_TABLE,
  OWN_TEXTS_TABLE,
  REPLACED_TEXTS_TABLE,
  ARRIVING_ROWS_TABLE,
];

/**
 * Brings the file of a store to today's schema, before the engine opens it. A store that was made by another build, or
 * never was with the engine, loses the engine's triggers first: this connection lacks their functions. Null leaves the
 * store bound to no cloud, or to the one that it is bound to.
 */
export async function prepareDesktopSyncStoreSchema(
  storePath: string,
  backendFingerprint: string | null,
  schema: Schema,
): Promise<void> {
  // Before anything is written into it.
  assertBinding(readDesktopSyncStoreBackendFingerprint(storePath), backendFingerprint);
  using database = connectDatabase(storePath);
  const isReady =
    readStoreMeta(database, 'additions_fingerprint') === fingerprintAdditions(schema) && isUpToDate(database);
  if (!isReady) {
    dropRawTableCrudTriggers(database);
    // Loading the migrations takes longer than all the rest.
    const { initializeFreshDatabase, updateAccountDatabase } = await import('#main/database/start/update.ts');
    // Where local data was removed, nothing but the binding is left.
    if (tableExists(database, 'migrations')) await updateAccountDatabase(database);
    else initializeFreshDatabase(database);
    runInTransaction(database, () => {
      const knowsOwnTexts = tableExists(database, 'desktop_sync_own_texts');
      for (const table of BOOKKEEPING_TABLES) database.exec(table);
      // An earlier Orvo didn't note down who wrote which text.
      if (!knowsOwnTexts) database.exec(ALL_TEXTS_ARE_OWN);
    });
  }
  if (backendFingerprint === null) return;
  if (readStoreMeta(database, 'backend_fingerprint') === null) {
    database.prepare(KEEP_META).run('backend_fingerprint', backendFingerprint);
  }
  assertBinding(readStoreMeta(database, 'backend_fingerprint'), backendFingerprint);
}

function assertBinding(observed: string | null, expected: string | null): void {
  if (expected === null || observed === null || observed === expected) return;
  throw new DesktopSyncBackendMismatchError('store', expected, observed);
}

/** Those that an earlier build left, too. */
export function dropRawTableCrudTriggers(database: DatabaseSync): void {
  const triggers = database
    .prepare("SELECT name FROM sqlite_schema WHERE type = 'trigger' AND sql LIKE '%powersync_%'")
    .all();
  runInTransaction(database, () => {
    for (const { name } of triggers) database.exec(`DROP TRIGGER "${name}"`);
    if (tableExists(database, '__desktop_sync_store_meta')) {
      database.exec("DELETE FROM __desktop_sync_store_meta WHERE key = 'additions_fingerprint'");
    }
  });
}

export function fingerprintAdditions(schema: Schema): string {
  return createHash('sha256')
    .update(JSON.stringify([engineTriggers(schema), BOOKKEEPING_TABLES]))
    .digest('hex');
}
