import { copyFileSync, renameSync } from 'node:fs';
import path from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import type { DesktopSyncClaimState } from '#bridge/contract/desktop-sync.ts';
import { checkedCopy, removeDatabaseFiles, unfinishedCopy } from '#main/database/start/backups.ts';
import { connectDatabase } from '#main/database/store/connection.ts';
import { runInTransaction, runWithForeignKeysDisabled } from '#main/database/store/transaction.ts';
import { flushFile, flushFolder } from '#main/foundation/files/replace-file.ts';
import { buildSyncBlobR2KeyPrefix, LOCAL_SYNC_BLOB_USER } from '#main/foundation/records/blob-keys.ts';
import { DESKTOP_SYNC_TABLE_NAMES } from '#main/foundation/records/table-definitions.ts';

/** Personal notes that no cloud has must outlive a change of clouds. */

/** Notes that have all gone up are where they belong. */
export function areNotesOnlyHere({ status, personalSyncEnabled }: DesktopSyncClaimState): boolean {
  return status !== 'claimed' || personalSyncEnabled === false;
}

/** What a store holds of its cloud: where sync stands, and what the cloud decides. */
const OF_THE_CLOUD =
  /^(ps_|__desktop_sync_|desktop_sync_|note_trash_tombstones$|pending_sync_removals$|workspace|channel)/;

/**
 * Puts the personal notes of a store, with all that belongs to them, ready to be opened in its place: the next opening
 * finds them there, also after a crash.
 */
export function keepPersonalNotes(source: string, storePath: string): void {
  const copy = unfinishedCopy(storePath);
  removeDatabaseFiles(copy);
  copyFileSync(source, copy);
  const database = connectDatabase(copy);
  try {
    runWithForeignKeysDisabled(database, () => runInTransaction(database, () => forgetCloud(database)));
    // All in one file: a log beside it would not come along.
    database.exec('PRAGMA journal_mode = DELETE');
  } finally {
    database.close();
  }
  flushFile(copy);
  renameSync(copy, checkedCopy(storePath));
  flushFolder(path.dirname(storePath));
}

function forgetCloud(database: DatabaseSync): void {
  const objects = database
    .prepare("SELECT type, name, sql FROM sqlite_schema WHERE type IN ('trigger', 'table')")
    .all();
  for (const { type, name, sql } of objects) {
    if (type === 'trigger' && String(sql).includes('powersync_')) database.exec(`DROP TRIGGER "${name}"`);
  }
  for (const { type, name } of objects) {
    // Made anew, and empty, when the notes are opened.
    if (type === 'table' && OF_THE_CLOUD.test(String(name))) database.exec(`DROP TABLE "${name}"`);
  }
  for (const table of DESKTOP_SYNC_TABLE_NAMES)
    database.exec(`DELETE FROM ${table} WHERE channel_id IS NOT NULL`);
  database
    .prepare('UPDATE file_refs SET r2_key = ? || id')
    .run(buildSyncBlobR2KeyPrefix(LOCAL_SYNC_BLOB_USER));
}
