import { getAccountOperationContext } from '#main/database/operation-context.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { hasTable, rawSql, readAll, readFirst, type SqlFragment, sql } from '#main/database/store/sql.ts';
import { CodedError } from '#shared/coded-error.ts';

/** Notes that are on their way from one account to another: nobody may write into them meanwhile. */

/** Sorted; empty in a store that never took part in a transfer. */
export async function listTransferNoteIds(store: DataStore): Promise<string[]> {
  if (!(await hasReservations(store))) return [];
  const notes = await readAll<{ entity_id: string }>(
    store,
    sql`SELECT entity_id FROM account_transfer_reservations WHERE kind = 'note' ORDER BY entity_id`,
  );
  return notes.map((note) => note.entity_id);
}

/** A write inside a transaction asks with that transaction. */
export async function assertNoteWorkNotReserved(
  noteId: string,
  store = getAccountOperationContext()?.dataStore,
): Promise<void> {
  if (!store || !(await hasReservations(store))) return;
  const reservation = await readFirst(
    store,
    sql`SELECT 1 FROM account_transfer_reservations WHERE (kind = 'note' AND entity_id = ${noteId})
      OR (kind = 'folder' AND entity_id = (SELECT folder_id FROM lecture_notes WHERE id = ${noteId}))`,
  );
  if (reservation) throw new CodedError('transfer_in_progress');
}

/** A condition that holds for rows of `lecture_notes` that may be read and written, by whatever alias they have. */
export async function unreservedNoteSql(store: DataStore, alias: string): Promise<SqlFragment> {
  if (!(await hasReservations(store))) return rawSql('TRUE');
  const reserved = (kind: string) =>
    `SELECT entity_id FROM account_transfer_reservations WHERE kind = '${kind}'`;
  return rawSql(`(${alias}.id NOT IN (${reserved('note')})
    AND (${alias}.folder_id IS NULL OR ${alias}.folder_id NOT IN (${reserved('folder')})))`);
}

const hasReservations = (store: DataStore) => hasTable(store, 'account_transfer_reservations');
