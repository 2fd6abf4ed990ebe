/*
 * Soft-deletes the rows of a move by the ids in its reserved rows, in the source or in the copy.
 * For the source, removeNotes records the job and deletes notes and folders in the transaction it
 * is given; removeWhatHangsOn then clears chats, components and files in batches. isSourceRemoved
 * reads that record, so a move that resumes can tell which step it had reached. A copy is undone
 * in the opposite order and leaves no record.
 */
import {
  type ReservedRow,
  releaseTransferRows,
  type TransferKind,
} from '#main/accounts/stores/transfer-guards.ts';
import { activeRowSql, softDeleteAssignmentsSql } from '#main/database/access-filters.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { hasTable, rawSql, readFirst, sql, valuesSql, write } from '#main/database/store/sql.ts';
import { findShownImages } from '#main/notes/components/inline-images.ts';
import { ROWS_REMOVED_AT_ONCE } from '../constants.ts';
import { TABLE_OF_KIND } from './row-digests.ts';

/** Takes rows from one side of a move, once the other side is known to have them. */

const idsOf = (rows: readonly ReservedRow[], kind: TransferKind) =>
  rows.filter((row) => row.kind === kind).map(({ id }) => id);

/**
 * Rows that are already deleted don't match, so a repeated call leaves them as they are.
 */
async function deleteRows(store: DataStore, kind: TransferKind, ids: readonly string[]): Promise<void> {
  await write(
    store,
    sql`UPDATE ${rawSql(TABLE_OF_KIND[kind])} SET ${softDeleteAssignmentsSql()}
      WHERE id IN ${valuesSql(ids)} AND ${activeRowSql()}`,
  );
}

const REMOVALS = 'account_transfer_source_removals';

/** Beyond this the move only ends well: where the source was, nobody sees anything any more. */
export async function isSourceRemoved(source: DataStore, jobId: string): Promise<boolean> {
  // The table exists only once removeNotes has run in this store; without this check the query
  // would fail.
  if (!(await hasTable(source, REMOVALS))) return false;
  return (await readFirst(source, sql`SELECT 1 FROM ${rawSql(REMOVALS)} WHERE job_id = ${jobId}`)) !== null;
}

/** Notes and folders go together; what only hangs on them follows by and by. */
export async function removeNotes(
  transaction: DataStore,
  jobId: string,
  rows: readonly ReservedRow[],
): Promise<void> {
  await releaseTransferRows(transaction, jobId);
  await transaction.exec(`CREATE TABLE IF NOT EXISTS ${REMOVALS} (job_id TEXT PRIMARY KEY)`);
  // A second call for the same job fails on the primary key, before any note is deleted.
  await write(transaction, sql`INSERT INTO ${rawSql(REMOVALS)} (job_id) VALUES (${jobId})`);
  for (const kind of ['note', 'folder'] as const) await deleteRows(transaction, kind, idsOf(rows, kind));
}

/** Can be done again. Files that other notes name stay. */
export async function removeWhatHangsOn(
  store: DataStore,
  rows: readonly ReservedRow[],
  nextTurn: () => Promise<void>,
): Promise<void> {
  for (const kind of ['chat_message', 'chat_session', 'component'] as const) {
    const ids = idsOf(rows, kind);
    // With five ids and batches of two, the slices hold two, two and one.
    for (let start = 0; start < ids.length; start += ROWS_REMOVED_AT_ONCE) {
      await nextTurn();
      await deleteRows(store, kind, ids.slice(start, start + ROWS_REMOVED_AT_ONCE));
    }
  }
  // Components have to be gone by now: the query below keeps each file that an active component
  // names, and those of the moved notes would count too.
  await store.writeTransaction(async (transaction) => {
    const files = idsOf(rows, 'file_ref');
    // Pictures can be shown without a component that names them, so these ids are left out
    // separately.
    const shown = files.length > 0 ? await findShownImages(transaction, files) : new Set();
    await write(
      transaction,
      sql`UPDATE file_refs SET ${softDeleteAssignmentsSql()}
        WHERE id IN ${valuesSql(files.filter((id) => !shown.has(id)))} AND ${activeRowSql()}
          AND NOT EXISTS (SELECT 1 FROM note_components AS component
            WHERE component.file_ref_id = file_refs.id AND ${activeRowSql('component')})`,
    );
    // These rows are deleted outright, found by their note instead of an id of their own.
    for (const table of ['transcript_gaps', 'note_transcription_context', 'speaker_voiceprints']) {
      if (!(await hasTable(transaction, table))) continue;
      await write(
        transaction,
        sql`DELETE FROM ${rawSql(table)} WHERE note_id IN ${valuesSql(idsOf(rows, 'note'))}`,
      );
    }
  });
}

/** What was copied goes as a whole. */
export async function removeCopiedRows(
  transaction: DataStore,
  rows: readonly ReservedRow[],
  nextTurn: () => Promise<void>,
): Promise<void> {
  await removeWhatHangsOn(transaction, rows, nextTurn);
  for (const kind of ['note', 'folder'] as const) await deleteRows(transaction, kind, idsOf(rows, kind));
}
