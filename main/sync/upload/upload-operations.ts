import type { CrudEntry } from '@powersync/common';
import type { DataStore } from '#main/database/store/data-store.ts';
import { rawSql, readFirst, sql } from '#main/database/store/sql.ts';
import { readDocumentOrigin } from '#main/documents/stored-document.ts';
import { DESKTOP_SYNC_TABLE_NAMES, type SyncTableName } from '#main/foundation/records/table-definitions.ts';
import type { SyncUploadOperation } from './sent-hlcs.ts';

/** How a queued change looks on its way to the cloud. */

/** The id travels beside the data. */
const SERVER_OWNED_FIELDS: ReadonlySet<string> = new Set(['id']);

/** SQLite keeps them as numbers. */
const BOOLEAN_FIELDS: ReadonlySet<string> = new Set([
  'lecture_notes.is_favorite',
  'chat_messages.is_aborted',
]);

/** A row gets these with each change, beside what the change is about. */
export const REVISION_FIELDS: ReadonlySet<string> = new Set(['updated_at', 'updated_hlc']);

type QueuedChange = Pick<CrudEntry, 'op' | 'table' | 'id' | 'opData'>;

export function createSyncUploadOperation({ op, table, id, opData }: QueuedChange): SyncUploadOperation {
  const kind = readSyncOperationKind(op);
  const name = readSyncTable(table);
  return { id, op: kind, opData: kind === 'delete' ? {} : normalizeOperationData(name, opData), table: name };
}

function readSyncTable(table: string): SyncTableName {
  const name = DESKTOP_SYNC_TABLE_NAMES.find((one) => one === table);
  if (!name) throw new Error(`desktop_sync_unknown_table: ${table}`);
  return name;
}

function readSyncOperationKind(op: string): SyncUploadOperation['op'] {
  const kind = op.toLowerCase();
  if (kind !== 'put' && kind !== 'patch' && kind !== 'delete')
    throw new Error(`desktop_sync_unknown_operation: ${op}`);
  return kind;
}

export function normalizeOperationData(
  table: SyncTableName,
  data: Readonly<Record<string, unknown>> = {},
): Record<string, unknown> {
  const { channel_id: channel, space_id: space } = data;
  if (channel !== undefined && space !== undefined && channel !== space) {
    throw new Error('sync_channel_scope_conflict');
  }
  const fields = Object.entries(data).flatMap(([column, value]) => {
    if (value === undefined || SERVER_OWNED_FIELDS.has(column)) return [];
    const field = column === 'channel_id' ? 'space_id' : column;
    const isBoolean = BOOLEAN_FIELDS.has(`${table}.${field}`) && value !== null;
    return [[field, isBoolean ? Boolean(value) : withoutNull(value)]];
  });
  return Object.fromEntries(fields);
}

/** Some PDFs have it in their text. The cloud's database takes no such letter, and all that waits would wait behind it. */
const withoutNull = (value: unknown) => (typeof value === 'string' ? value.replaceAll('\0', '') : value);

/** Says only that a row was changed; what was changed is queued beside it and carries the revision, too. */
export function isMetadataOnlyPatch({ op, opData }: SyncUploadOperation): boolean {
  return op === 'patch' && Object.keys(opData).every((field) => REVISION_FIELDS.has(field));
}

/** Only the columns that were changed are queued, and the revision isn't always among them. */
export async function ensureOperationUpdatedHlc(
  store: DataStore,
  { op, table, id, opData }: SyncUploadOperation,
): Promise<void> {
  if (op === 'delete' || typeof opData.updated_hlc === 'string') return;
  const row = await readFirst<{ updated_at: string; updated_hlc: string }>(
    store,
    sql`SELECT updated_at, updated_hlc FROM ${rawSql(table)} WHERE id = ${id}`,
  );
  if (!row) return;
  opData.updated_hlc = row.updated_hlc;
  opData.updated_at ??= row.updated_at;
}

/**
 * Where two people have come to the same text, only its document is new. Others may be changing the text at this moment, and a
 * document that isn't of the text beside it counts for nothing.
 */
export async function ensureTextOfDocument(
  store: DataStore,
  { op, table, id, opData }: SyncUploadOperation,
): Promise<void> {
  const { content_text: text, metadata } = opData;
  if (op !== 'patch' || table !== 'note_components' || text !== undefined) return;
  if (typeof metadata !== 'string' || !readDocumentOrigin(metadata)) return;
  const row = await readFirst<Record<string, unknown>>(
    store,
    sql`SELECT content_text, metadata FROM note_components WHERE id = ${id}`,
  );
  if (row) Object.assign(opData, normalizeOperationData(table, row));
}

/** Those that may go up while personal notes stay here: of rows in team spaces, or on their way into or out of one. */
export async function filterSpaceOnlyOperations(
  store: DataStore,
  operations: readonly SyncUploadOperation[],
): Promise<SyncUploadOperation[]> {
  const kept: SyncUploadOperation[] = [];
  for (const operation of operations) {
    const { table, id, op, opData } = operation;
    const row = await readFirst<{ channel_id: string | null }>(
      store,
      sql`SELECT channel_id FROM ${rawSql(table)} WHERE id = ${id}`,
    );
    // A patch without a space takes a row out of one; a whole row without one is personal.
    const concernsSpace = op === 'put' ? Boolean(opData.space_id) : 'space_id' in opData;
    if (concernsSpace || row?.channel_id) kept.push(operation);
  }
  return kept;
}
