import { hash } from 'node:crypto';
import type {
  UnappliedWrite,
  UnappliedWriteCursor,
  UnappliedWritePage,
} from '#bridge/contract/desktop-sync.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { hasTable, readAll, readFirst, sql, write } from '#main/database/store/sql.ts';
import { readDocumentOrigin } from '#main/documents/stored-document.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import type { SyncUploadOperation } from './sent-hlcs.ts';

/** Changes of this device that didn't get into the cloud. They are kept before they leave the queue. */
const TABLE_NAME = 'desktop_sync_unapplied_writes';
export const UNAPPLIED_WRITES_TABLE = `CREATE TABLE IF NOT EXISTS ${TABLE_NAME} (
  id TEXT PRIMARY KEY,
  table_name TEXT NOT NULL,
  row_id TEXT NOT NULL,
  operation_json TEXT NOT NULL,
  reason_code TEXT NOT NULL,
  queue_id INTEGER,
  created_at TEXT NOT NULL DEFAULT (strftime('%Y-%m-%dT%H:%M:%fZ', 'now'))
)`;
export const UNAPPLIED_WRITES_INDEX = `CREATE INDEX IF NOT EXISTS desktop_sync_unapplied_rows
  ON ${TABLE_NAME} (table_name, row_id)`;

const REASON = /^[a-z][a-z0-9_]{0,95}$/;
export const ARCHIVE_ID = /^[0-9a-f]{64}$/;
const CREATED_AT = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}\.\d{3}Z$/;
const PAGE_SIZE = 25;

export interface HeldBackWrite {
  readonly operation: SyncUploadOperation;
  readonly reason: string;
  readonly queueId: number | null;
}

export async function preserveUnappliedWrites(
  store: DataStore,
  writes: readonly HeldBackWrite[],
): Promise<void> {
  if (writes.length === 0) return;
  if (writes.some(({ reason }) => !REASON.test(reason)))
    throw new Error('desktop_sync_invalid_recovery_reason');
  await store.writeTransaction(async (transaction) => {
    for (const { operation, reason, queueId } of writes) {
      const { table, id: rowId, op, opData } = operation;
      const sorted = Object.fromEntries(
        Object.entries(opData).sort(([one], [other]) => (one < other ? -1 : 1)),
      );
      const payload = JSON.stringify({ table, id: rowId, op, opData: sorted });
      const id = hash('sha256', JSON.stringify([queueId, payload]));
      await write(
        transaction,
        sql`INSERT INTO desktop_sync_unapplied_writes
            (id, table_name, row_id, operation_json, reason_code, queue_id)
          VALUES (${id}, ${table}, ${rowId ?? ''}, ${payload}, ${reason}, ${queueId})
          ON CONFLICT (id) DO UPDATE SET reason_code = excluded.reason_code`,
      );
      if (reason === 'personal_sync_disabled' && op === 'patch')
        await dropCovered(transaction, operation, id);
    }
  });
}

/**
 * While personal notes don't sync, each save of a text comes here, whole. An earlier one says nothing that the later one
 * doesn't. What the cloud has refused stays: others may have written meanwhile.
 */
async function dropCovered(
  transaction: DataStore,
  { table, id: rowId, opData }: SyncUploadOperation,
  id: string,
): Promise<void> {
  const columns = JSON.stringify(Object.keys(opData));
  await write(
    transaction,
    sql`DELETE FROM desktop_sync_unapplied_writes
      WHERE table_name = ${table} AND row_id = ${rowId} AND id <> ${id}
        AND reason_code = 'personal_sync_disabled' AND operation_json ->> 'op' = 'patch'
        AND NOT EXISTS (SELECT key FROM json_each(operation_json, '$.opData')
          EXCEPT SELECT value FROM json_each(${columns}))`,
  );
}

/**
 * Whole rows that were only sent once more, and that the cloud has as new or newer: nothing of them was written here, unless
 * it was held back meanwhile.
 */
export async function findRepeatedRows(
  store: DataStore,
  refused: readonly Pick<HeldBackWrite, 'operation' | 'reason'>[],
): Promise<SyncUploadOperation[]> {
  const repeated = refused
    .filter(({ reason }) => reason === 'stale_hlc')
    .map(({ operation }) => operation)
    // What has never come from the cloud names no user, and what moves into a team space goes up whole, too.
    .filter(({ op, opData }) => op === 'put' && opData.user_id && !opData.space_id);
  if (repeated.length === 0) return [];
  const rows = JSON.stringify(repeated.map(({ table, id }) => [table, id]));
  const heldBack = await readAll<{ table_name: string; row_id: string }>(
    store,
    sql`SELECT table_name, row_id FROM desktop_sync_unapplied_writes
      WHERE reason_code = 'personal_sync_disabled'
        AND (table_name, row_id) IN (SELECT value ->> 0, value ->> 1 FROM json_each(${rows}))`,
  );
  return repeated.filter(
    ({ table, id }) => !heldBack.some(({ table_name, row_id }) => table_name === table && row_id === id),
  );
}

/** Whoever has a text now with this document has all that the cloud refused of it before; nobody misses that. */
export async function dropJoinedTexts(
  store: DataStore,
  { id, opData: { metadata } }: Pick<SyncUploadOperation, 'id' | 'opData'>,
): Promise<void> {
  const origin = typeof metadata === 'string' && readDocumentOrigin(metadata);
  if (!origin) return;
  await write(
    store,
    sql`DELETE FROM desktop_sync_unapplied_writes
      WHERE table_name = 'note_components' AND row_id = ${id} AND reason_code = 'stale_hlc'
        AND operation_json ->> 'op' = 'patch'
        AND operation_json ->> '$.opData.metadata' ->> '$.document.origin' = ${origin}
        AND NOT EXISTS (SELECT 1 FROM json_each(operation_json, '$.opData')
          WHERE key NOT IN ('content_text', 'metadata', 'updated_at', 'updated_hlc'))`,
  );
}

/** A recording saves its whole transcript again and again, and puts back what it misses: nobody misses what was refused. */
export async function dropRecordedTranscripts(store: DataStore, id: string): Promise<void> {
  await write(
    store,
    sql`DELETE FROM desktop_sync_unapplied_writes
      WHERE table_name = 'note_components' AND row_id = ${id} AND reason_code = 'stale_hlc'
        AND operation_json ->> 'op' = 'patch'
        AND NOT EXISTS (SELECT 1 FROM json_each(operation_json, '$.opData')
          WHERE key NOT IN ('content_text', 'updated_at', 'updated_hlc'))`,
  );
}

/** The cloud has the whole row now, as when a note that didn't sync is moved into a team space. */
export async function dropWritesBeforeWhole(
  store: DataStore,
  { table, id }: Pick<SyncUploadOperation, 'table' | 'id'>,
): Promise<void> {
  await write(
    store,
    sql`DELETE FROM desktop_sync_unapplied_writes
      WHERE table_name = ${table} AND row_id = ${id} AND operation_json ->> 'op' <> 'delete'
        AND (reason_code IN ('personal_sync_disabled', 'missing_row_patch')
          OR (reason_code = 'space_member_required' AND operation_json ->> 'op' = 'put'))`,
  );
}

/**
 * All personal rows have gone up as they are now, with what was held back while they didn't sync. Only rows that were removed
 * here meanwhile were not among them.
 */
export async function dropSentWrites(store: DataStore): Promise<void> {
  await write(
    store,
    sql`DELETE FROM desktop_sync_unapplied_writes
      WHERE reason_code = 'personal_sync_disabled' AND operation_json ->> 'op' <> 'delete'`,
  );
}

export async function countUnappliedWrites(store: DataStore): Promise<number> {
  if (!(await hasTable(store, TABLE_NAME))) return 0;
  const row = await readFirst<{ count: number }>(
    store,
    sql`SELECT count(*) AS count FROM desktop_sync_unapplied_writes`,
  );
  return row?.count ?? 0;
}

export async function listUnappliedWrites(
  store: DataStore,
  cursor?: UnappliedWriteCursor | null,
): Promise<UnappliedWritePage> {
  if (cursor && !isCursor(cursor)) throw new Error('desktop_sync_invalid_recovery_cursor');
  if (!(await hasTable(store, TABLE_NAME))) return { items: [], nextCursor: null };
  const older = cursor ? sql`WHERE (created_at, id) < (${cursor.createdAt}, ${cursor.id})` : sql``;
  const rows = await readAll<UnappliedWrite>(
    store,
    sql`SELECT id, table_name AS "table", row_id AS rowId, reason_code AS reason, created_at AS createdAt,
        operation_json AS operationJson
      FROM desktop_sync_unapplied_writes ${older} ORDER BY created_at DESC, id DESC LIMIT ${PAGE_SIZE + 1}`,
  );
  const items = rows.slice(0, PAGE_SIZE);
  const last = rows.length > PAGE_SIZE ? items.at(-1) : undefined;
  return { items, nextCursor: last ? { createdAt: last.createdAt, id: last.id } : null };
}

function isCursor(cursor: unknown): cursor is UnappliedWriteCursor {
  if (!isPlainObject(cursor)) return false;
  const { createdAt, id } = cursor;
  return (
    typeof createdAt === 'string' &&
    CREATED_AT.test(createdAt) &&
    typeof id === 'string' &&
    ARCHIVE_ID.test(id)
  );
}
