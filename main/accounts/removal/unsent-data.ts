import { DatabaseSync } from 'node:sqlite';
import { tableExists } from '#main/database/schema/tables.ts';
import { buildSyncBlobR2KeyPrefix, LOCAL_SYNC_BLOB_USER } from '#main/foundation/records/blob-keys.ts';
import { CodedError } from '#shared/coded-error.ts';

/** Rows that say that something is on this device alone. */
const UNSENT: Readonly<Record<string, string>> = {
  ps_crud: '1',
  desktop_sync_unapplied_writes: '1',
  local_summary_results: '1',
  note_transcription_context: "trim(context) <> ''",
  account_transfer_reservations: '1',
  pending_sync_removals: '1',
  // Films never leave their device.
  note_components: 'deleted_at IS NULL AND file_inode IS NOT NULL AND file_ref_id IS NULL',
  file_refs: `deleted_at IS NULL AND substr(r2_key, 1, ${buildSyncBlobR2KeyPrefix(LOCAL_SYNC_BLOB_USER).length})
    = '${buildSyncBlobR2KeyPrefix(LOCAL_SYNC_BLOB_USER)}'`,
};

/** Texts from before there was sync were never queued, and the start of a team's sync empties the queue. */
const PERSONAL = ['folders', 'lecture_notes', 'note_components', 'chat_sessions', 'chat_messages'];

/** Fails when the notes of an account, which are closed, may hold what is nowhere else. */
export function assertEverythingSent(
  databasePath: string,
  { backend, isPersonalSynced }: { backend: string | null; isPersonalSynced: boolean },
): void {
  using database = new DatabaseSync(databasePath, { readOnly: true });
  const has = (table: string, condition: string) =>
    tableExists(database, table) &&
    database.prepare(`SELECT 1 FROM ${table} WHERE ${condition} LIMIT 1`).get();

  const bound = tableExists(database, '__desktop_sync_store_meta')
    ? database.prepare("SELECT value FROM __desktop_sync_store_meta WHERE key = 'backend_fingerprint'").get()
    : undefined;
  if ((bound?.value ?? null) !== backend) throw new CodedError('local_data_backend_mismatch');
  const isUnsent =
    Object.entries(UNSENT).some(([table, condition]) => has(table, condition)) ||
    (!isPersonalSynced && PERSONAL.some((table) => has(table, 'deleted_at IS NULL AND channel_id IS NULL')));
  if (isUnsent) throw new CodedError('local_data_unapplied');
}
