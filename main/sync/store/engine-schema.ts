import { DatabaseSync } from 'node:sqlite';
import { Schema } from '@powersync/common';
import { createLatestSchema } from '#main/database/schema/schema.ts';
import {
  channelStorageColumn,
  channelStorageTable,
  DESKTOP_SYNC_DOWNLOAD_ONLY_TABLE_DEFINITIONS,
  DESKTOP_SYNC_TABLE_DEFINITIONS,
  DESKTOP_SYNC_TABLE_NAMES,
  type SyncTableDefinition,
  type SyncTableName,
} from '#main/foundation/records/table-definitions.ts';

/**
 * How the sync engine reads and writes our own tables. It knows them by the names that they have on the way, the
 * statements use those of the database.
 */

/** By these names other code drops triggers and makes them again. */
export interface NamedTrigger {
  readonly name: string;
  readonly sql: string;
  readonly params?: readonly string[];
}

export function createDesktopSyncStoreSchema(): Schema {
  const schema = new Schema({});
  using latest = new DatabaseSync(':memory:');
  createLatestSchema(latest);
  const rawTable = (definition: SyncTableDefinition) => describeTable(latest, definition);
  const uploaded = DESKTOP_SYNC_TABLE_DEFINITIONS.map((definition) => [
    definition.table,
    { ...rawTable(definition), delete: parkRemoval(definition.table) },
  ]);
  const downloaded = DESKTOP_SYNC_DOWNLOAD_ONLY_TABLE_DEFINITIONS.map((definition) => [
    definition.table,
    rawTable(definition),
  ]);
  schema.withRawTables(Object.fromEntries([...uploaded, ...downloaded]));
  return schema;
}

function describeTable(latest: DatabaseSync, { table, columns }: SyncTableDefinition) {
  const tableName = channelStorageTable(table);
  const stored = columns.map(channelStorageColumn);
  const values = stored.map((column) => valueSql(latest, tableName, column));
  const names = stored.map((column) => `"${column}"`).join(', ');
  const updates = stored
    .filter((column) => column !== 'id')
    .map((column) => `"${column}" = excluded."${column}"`)
    .join(', ');
  return {
    schema: { tableName, syncedColumns: stored },
    put: {
      sql: `INSERT INTO "${tableName}" (${names}) VALUES (${values.join(', ')})
        ON CONFLICT (id) DO UPDATE SET ${updates}`,
      params: columns.map((column) => (column === 'id' ? ('Id' as const) : { Column: column })),
    },
  };
}

/**
 * A row that lacks what a column requires would be refused, and with it all others. It gets what a new row of this device
 * has there, or nothing.
 */
function valueSql(latest: DatabaseSync, table: string, column: string): string {
  const required = latest
    .prepare('SELECT dflt_value AS standard FROM pragma_table_info(?) WHERE name = ? AND "notnull"')
    .get(table, column);
  return required ? `coalesce(?, ${required.standard ?? "''"})` : '?';
}

/** The row stays until it is known to be really gone from the cloud. */
const parkRemoval = (table: SyncTableName) => ({
  sql: `INSERT OR REPLACE INTO pending_sync_removals (table_name, row_id) VALUES ('${table}', ?)`,
  params: ['Id' as const],
});

/** What queues local writes for upload; the engine makes the triggers itself. */
export function buildRawTableCrudTriggerStatements(schema: Schema): NamedTrigger[] {
  const uploaded: ReadonlySet<string> = new Set(DESKTOP_SYNC_TABLE_NAMES);
  return schema.rawTables
    .filter(({ name }) => uploaded.has(name))
    .flatMap((table) =>
      ['INSERT', 'UPDATE', 'DELETE'].map((write) => {
        const name = `${table.name}_${write.toLowerCase()}`;
        const params = [JSON.stringify(Schema.rawTableToJson(table)), name, write];
        return { name, sql: 'SELECT powersync_create_raw_table_crud_trigger(?, ?, ?)', params };
      }),
    );
}

/** A row that the cloud sends again isn't removed any more. */
export function buildPendingRemovalCancellationTriggerStatements(): NamedTrigger[] {
  return DESKTOP_SYNC_TABLE_NAMES.flatMap((table) =>
    ['insert', 'update'].map((write) => {
      const name = `${table}_cancel_pending_removal_after_${write}`;
      const sql = `CREATE TRIGGER IF NOT EXISTS ${name} AFTER ${write.toUpperCase()} ON ${table}
        WHEN powersync_in_sync_operation()
        BEGIN DELETE FROM pending_sync_removals WHERE table_name = '${table}' AND row_id = NEW.id; END`;
      return { name, sql };
    }),
  );
}

/**
 * Marks the notes that another device has put into the trash, for `captureSyncTombstonedNotes`. One that waits already is
 * marked once more, so that it is heard of; `OR IGNORE` counts for nothing under the engine's upserts.
 */
export const TOMBSTONE_TRIGGER: NamedTrigger = {
  name: 'lecture_notes_trash_sync_tombstone',
  sql: `CREATE TRIGGER IF NOT EXISTS lecture_notes_trash_sync_tombstone AFTER UPDATE OF deleted_at ON lecture_notes
    WHEN powersync_in_sync_operation() AND OLD.deleted_at IS NULL AND NEW.deleted_at IS NOT NULL
    BEGIN
      INSERT INTO note_trash_tombstones (note_id) VALUES (NEW.id)
        ON CONFLICT (note_id) DO UPDATE SET note_id = excluded.note_id;
    END`,
};

/** All triggers that call functions of the engine: with them, a connection without it can't write. */
export function engineTriggers(schema: Schema): NamedTrigger[] {
  return [
    ...buildRawTableCrudTriggerStatements(schema),
    ...buildPendingRemovalCancellationTriggerStatements(),
    TOMBSTONE_TRIGGER,
  ];
}
