import { hash } from 'node:crypto';
import { setImmediate as letOthersWork } from 'node:timers/promises';
import { KIND_OF_TABLE, type TransferKind } from '#main/accounts/stores/transfer-guards.ts';
import type { DataStore, SqlRow } from '#main/database/store/data-store.ts';
import { rawSql, readFirst, sql } from '#main/database/store/sql.ts';
import { buildSyncBlobR2Key, LOCAL_SYNC_BLOB_USER } from '#main/foundation/records/blob-keys.ts';
import {
  channelStorageColumn,
  DESKTOP_SYNC_TABLE_DEFINITIONS,
  type SyncTableName,
} from '#main/foundation/records/table-definitions.ts';

/**
 * What a row says, as one short text. The cloud makes the same one of its own copy, so it can tell whether it has a row
 * without getting it once more; here it shows whether a row is still what it was.
 */

/** Sync gives a row others without changing what it says. */
const UNCOMPARED: ReadonlySet<string> = new Set(['updated_at', 'updated_hlc', 'schema_version']);
const BOOLEANS: ReadonlySet<string> = new Set(['is_favorite', 'is_aborted']);
const DATES: ReadonlySet<string> = new Set(['created_at', 'calendar_event_start', 'calendar_event_end']);
const JSON_TEXTS: ReadonlySet<string> = new Set([
  'metadata',
  'context_config',
  'attachments',
  'message_json',
]);
const HAS_ZONE = /(z|[+-]\d\d:?\d\d)$/i;

export const TABLE_OF_KIND = Object.fromEntries(
  Object.entries(KIND_OF_TABLE).map(([table, kind]) => [kind, table]),
) as Record<TransferKind, SyncTableName>;

const columnsOf = Object.fromEntries(
  DESKTOP_SYNC_TABLE_DEFINITIONS.map(({ table, columns }) => [
    table,
    columns.filter((column) => !UNCOMPARED.has(column)).sort(),
  ]),
) as Record<SyncTableName, string[]>;

/** `row` has the names of the way, with `space_id`. */
export function verificationPayload(table: SyncTableName, row: Readonly<Record<string, unknown>>): string {
  return JSON.stringify(
    columnsOf[table].map((column) => [column, payloadValue(column, row[column] ?? null)]),
  );
}

function payloadValue(column: string, value: unknown): unknown {
  if (value === null) return null;
  if (BOOLEANS.has(column)) return Boolean(value);
  if (column === 'size_bytes') return Number(value);
  if (typeof value !== 'string') return value;
  if (DATES.has(column)) {
    const date = new Date(HAS_ZONE.test(value) ? value : `${value.replace(' ', 'T')}Z`);
    // What an early version wrote may be no date at all; then the text itself counts.
    return Number.isNaN(date.getTime()) ? value : date.toISOString();
  }
  return JSON_TEXTS.has(column) ? sortedJson(value) : value;
}

function sortedJson(text: string): string {
  try {
    return JSON.stringify(JSON.parse(text), (_key, value) =>
      value && typeof value === 'object' && !Array.isArray(value)
        ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)))
        : value,
    );
  } catch {
    return text;
  }
}

/** Of a row as a store has it. Whose it is and where its bytes lie counts as if sync had settled it already. */
export function digestRow(kind: TransferKind, row: SqlRow, accountId: string | null): string {
  const owner = (row.user_id as string | null) ?? accountId;
  const uploaded = { r2_key: buildSyncBlobR2Key(owner ?? LOCAL_SYNC_BLOB_USER, String(row.id)) };
  const sent = {
    ...row,
    user_id: owner,
    space_id: row.channel_id,
    ...(kind === 'file_ref' && uploaded),
  };
  return hash('sha256', verificationPayload(TABLE_OF_KIND[kind], sent));
}

const selected = Object.fromEntries(
  DESKTOP_SYNC_TABLE_DEFINITIONS.map(({ table, columns }) => {
    const stored = columns.map(channelStorageColumn);
    // Inodes may pass what a number holds.
    return [
      table,
      table === 'note_components' ? [...stored, 'CAST(file_inode AS TEXT) AS file_inode'] : stored,
    ];
  }),
);

/** One at a time: all transcripts of a folder at once would take the memory, and hold up everybody. */
export function readRow(store: DataStore, kind: TransferKind, id: string): Promise<SqlRow | null> {
  const table = TABLE_OF_KIND[kind];
  return readFirst(
    store,
    sql`SELECT ${rawSql(selected[table]?.join(', ') ?? '')} FROM ${rawSql(table)} WHERE id = ${id}`,
  );
}

const TURN_MS = 20;

/** To be awaited between pieces of long work: lets others work when it has taken its time, and ends it when it shall end. */
export function createTurns(signal?: AbortSignal): () => Promise<void> {
  let beganAt = performance.now();
  return async () => {
    signal?.throwIfAborted();
    if (performance.now() - beganAt < TURN_MS) return;
    await letOthersWork();
    beganAt = performance.now();
    signal?.throwIfAborted();
  };
}
