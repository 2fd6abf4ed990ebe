import type { DataStore } from '#main/database/store/data-store.ts';
import { hasTable, rawSql, readAll, readFirst, sql, valuesSql, write } from '#main/database/store/sql.ts';
import {
  channelStorageColumn,
  DESKTOP_SYNC_TABLE_DEFINITIONS,
  type SyncTableName,
} from '#main/foundation/records/table-definitions.ts';
import { CodedError } from '#shared/coded-error.ts';

/**
 * Keeps rows that move to another account as they are, on both sides: what is written into them meanwhile would be lost,
 * or differ from what was checked. Only what sync downloads gets through, so a move looks at its rows again.
 */

export type TransferKind = 'folder' | 'file_ref' | 'note' | 'component' | 'chat_session' | 'chat_message';

export interface ReservedRow {
  readonly kind: TransferKind;
  readonly id: string;
}

/** What names rows of a table in a reservation. */
export const KIND_OF_TABLE: Readonly<Record<SyncTableName, TransferKind>> = {
  folders: 'folder',
  file_refs: 'file_ref',
  lecture_notes: 'note',
  note_components: 'component',
  chat_sessions: 'chat_session',
  chat_messages: 'chat_message',
};

const TABLE = `CREATE TABLE IF NOT EXISTS account_transfer_reservations (
  kind TEXT NOT NULL, entity_id TEXT NOT NULL, job_id TEXT NOT NULL, side TEXT NOT NULL DEFAULT 'source',
  PRIMARY KEY (kind, entity_id))`;

const isReserved = (kind: TransferKind, id: string) =>
  `EXISTS (SELECT 1 FROM account_transfer_reservations WHERE kind = '${kind}' AND entity_id = ${id})`;

/** By table, the rows that a reservation holds: its own, and those that hang on them. */
const HELD: Readonly<Record<string, (row: string) => string>> = {
  folders: (row) => `${isReserved('folder', `${row}.id`)} OR ${isReserved('folder', `${row}.parent_id`)}`,
  file_refs: (row) => isReserved('file_ref', `${row}.id`),
  lecture_notes: (row) => `${isReserved('note', `${row}.id`)} OR ${isReserved('folder', `${row}.folder_id`)}`,
  note_components: (row) =>
    `${isReserved('component', `${row}.id`)} OR ${isReserved('note', `${row}.note_id`)}
      OR ${isReserved('file_ref', `${row}.file_ref_id`)}`,
  chat_sessions: (row) =>
    `${isReserved('chat_session', `${row}.id`)} OR ${isReserved('note', `${row}.note_id`)}`,
  chat_messages: (row) =>
    `${isReserved('chat_message', `${row}.id`)} OR ${isReserved('chat_session', `${row}.session_id`)}`,
  file_ref_local_files: (row) => isReserved('file_ref', `${row}.file_ref_id`),
  note_transcription_context: (row) => isReserved('note', `${row}.note_id`),
  transcript_gaps: (row) => isReserved('note', `${row}.note_id`),
  file_metadata: (row) => `EXISTS (SELECT 1 FROM note_components AS component
      WHERE component.file_inode = ${row}.inode
        AND (${isReserved('component', 'component.id')} OR ${isReserved('note', 'component.note_id')}))
    OR EXISTS (SELECT 1 FROM file_ref_local_files AS link
      WHERE link.file_inode = ${row}.inode AND ${isReserved('file_ref', 'link.file_ref_id')})`,
};

/** Sync writes these by itself while it takes an account's rows over, or has sent a file. Nobody's words are in them. */
const FREE_COLUMNS: ReadonlySet<string> = new Set([
  'user_id',
  'r2_key',
  'updated_at',
  'updated_hlc',
  'schema_version',
]);

const GUARDED_COLUMNS: Readonly<Record<string, readonly string[]>> = {
  ...Object.fromEntries(
    DESKTOP_SYNC_TABLE_DEFINITIONS.map(({ table, columns }) => [
      table,
      columns.filter((column) => !FREE_COLUMNS.has(column)).map(channelStorageColumn),
    ]),
  ),
  file_metadata: ['file_path', 'file_size', 'hash_sha256'],
};

function guards(table: string, isLocal: string): string[] {
  const held = HELD[table] as (row: string) => string;
  const isOther = GUARDED_COLUMNS[table]?.map((column) => `OLD.${column} IS NOT NEW.${column}`).join(' OR ');
  const guard = (event: string, condition: string) =>
    `CREATE TEMP TRIGGER IF NOT EXISTS transfer_guard_${table}_${event.toLowerCase()} BEFORE ${event} ON main.${table}
      WHEN ${isLocal} AND EXISTS (SELECT 1 FROM account_transfer_reservations) AND (${condition})
      BEGIN SELECT RAISE(ABORT, 'transfer_in_progress'); END`;
  return [
    guard('INSERT', held('NEW')),
    guard('UPDATE', `(${isOther ?? '1'}) AND (${held('OLD')} OR ${held('NEW')})`),
    guard('DELETE', held('OLD')),
  ];
}

const hasReservations = (store: DataStore) => hasTable(store, 'account_transfer_reservations');

/**
 * Before the first reservation, and whenever a store opens that had some. The guards are triggers of the connection that
 * writes: they leave nothing in the file that would stand in the way of migrations and of copies.
 */
export async function installTransferGuards(store: DataStore): Promise<void> {
  await store.writeTransaction(async (transaction) => {
    if (!(await hasReservations(transaction))) await transaction.exec(TABLE);
    const engine = await readFirst(
      transaction,
      sql`SELECT 1 FROM pragma_function_list WHERE name = 'powersync_in_sync_operation'`,
    );
    const isLocal = engine ? 'NOT powersync_in_sync_operation()' : '1';
    for (const table of Object.keys(HELD)) {
      // A store gets some of them with their first row, which then has no guard until the next reservation.
      if (!(await hasTable(transaction, table))) continue;
      for (const statement of guards(table, isLocal)) await transaction.exec(statement);
    }
  });
}

/** For the notes that a store already holds back, once it is open again. */
export async function guardReservedRows(store: DataStore): Promise<void> {
  if (await hasReservations(store)) await installTransferGuards(store);
}

/** All or none, in the transaction of the caller. Holding once more what the job holds already changes nothing. */
export async function reserveTransferRows(
  transaction: DataStore,
  jobId: string,
  rows: readonly ReservedRow[],
  side: 'source' | 'target',
): Promise<void> {
  const list = JSON.stringify(rows.map(({ kind, id }) => [kind, id]));
  await write(
    transaction,
    sql`INSERT OR IGNORE INTO account_transfer_reservations (kind, entity_id, job_id, side)
      SELECT value ->> 0, value ->> 1, ${jobId}, ${side} FROM json_each(${list})`,
  );
  const other = await readFirst(
    transaction,
    sql`SELECT 1 FROM json_each(${list}) JOIN account_transfer_reservations
        ON kind = value ->> 0 AND entity_id = value ->> 1
      WHERE job_id <> ${jobId} OR side <> ${side}`,
  );
  if (other) throw new CodedError('transfer_source_busy');
}

export async function releaseTransferRows(store: DataStore, jobId: string): Promise<void> {
  if (!(await hasReservations(store))) return;
  await write(store, sql`DELETE FROM account_transfer_reservations WHERE job_id = ${jobId}`);
}

/** The moves that hold rows of the store. */
export async function listReservingJobs(store: DataStore): Promise<string[]> {
  if (!(await hasReservations(store))) return [];
  const jobs = await readAll<{ job_id: string }>(
    store,
    sql`SELECT DISTINCT job_id FROM account_transfer_reservations`,
  );
  return jobs.map(({ job_id }) => job_id);
}

/** Which of these rows of a table no move holds. */
export async function withoutReservedRows<Row>(
  store: DataStore,
  table: SyncTableName,
  rows: readonly Row[],
  idOf: (row: Row) => string,
): Promise<Row[]> {
  if (rows.length === 0 || !(await hasReservations(store))) return [...rows];
  const held = await readAll<{ id: string }>(
    store,
    sql`SELECT id FROM ${rawSql(table)} AS held
      WHERE id IN ${valuesSql(rows.map(idOf))} AND (${rawSql(HELD[table]?.('held') ?? '0')})`,
  );
  const ids = new Set(held.map(({ id }) => id));
  return rows.filter((row) => !ids.has(idOf(row)));
}
