import { channelStorageColumn, type SyncTableDefinition } from './table-definitions.ts';

/** Travel beside the row's data, not in it. */
const UNSENT_UPLOAD_COLUMNS: ReadonlySet<string> = new Set(['id']);

/**
 * The statement that queues whole rows of a table for upload, as if they were new; callers append the condition that
 * picks the rows. Ordinary edits queue themselves, but only with the columns that changed.
 */
export function buildEnqueuePutSql(
  { table, columns }: SyncTableDefinition,
  /** Columns without a value go along as null, which empties them in the cloud; else they are left out. */
  options: { preserveNulls?: boolean } = {},
): string {
  const members = columns
    .filter((column) => !UNSENT_UPLOAD_COLUMNS.has(column))
    // Without the stripping a text that holds JSON would go up as an object.
    .map((column) => `'${column}', powersync_strip_subtype(${channelStorageColumn(column)})`);
  const row = `json_object(${members.join(', ')})`;
  return `INSERT INTO powersync_crud (op, id, type, data)
SELECT 'PUT', id, '${table}', ${options.preserveNulls ? row : `powersync_diff('{}', ${row})`} FROM ${table}`;
}

/**
 * A row that the cloud has, with all that was written of it here since: that is queued by itself, or was held back. What was
 * sent takes a moment to come back down.
 */
export const isInCloudSql = (table: string): string => `(
  (EXISTS (SELECT 1 FROM ps_oplog WHERE row_type = '${table}' AND row_id = ${table}.id)
    OR EXISTS (SELECT 1 FROM desktop_sync_arriving_rows WHERE table_name = '${table}' AND row_id = ${table}.id))
  AND NOT EXISTS (SELECT 1 FROM desktop_sync_unapplied_writes WHERE table_name = '${table}' AND row_id = ${table}.id))`;
