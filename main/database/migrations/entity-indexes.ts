import type { DatabaseSync } from 'node:sqlite';
import { tableColumns } from '../schema/tables.ts';

/**
 * What notes had as indexes and triggers when their ids became UUIDs. The unique ones last until the tables are
 * prepared for sync.
 */
const INDEXES: readonly { name: string; table: string; column: string; uniqueWhere?: string }[] = [
  { name: 'idx_folders_parent_id', table: 'folders', column: 'parent_id' },
  { name: 'idx_folders_path', table: 'folders', column: 'path' },
  { name: 'idx_lecture_notes_folder_id', table: 'lecture_notes', column: 'folder_id' },
  { name: 'idx_lecture_notes_status', table: 'lecture_notes', column: 'status' },
  { name: 'idx_lecture_notes_type', table: 'lecture_notes', column: 'type' },
  {
    name: 'idx_lecture_notes_calendar_event_id',
    table: 'lecture_notes',
    column: 'calendar_event_id',
    uniqueWhere: 'calendar_event_id IS NOT NULL',
  },
  { name: 'idx_note_components_note_id', table: 'note_components', column: 'note_id' },
  { name: 'idx_note_components_type', table: 'note_components', column: 'component_type' },
  { name: 'idx_note_components_file', table: 'note_components', column: 'file_inode' },
  {
    name: 'idx_note_components_unique_summary_per_note',
    table: 'note_components',
    column: 'note_id',
    uniqueWhere: "component_type = 'summary'",
  },
  { name: 'idx_chat_sessions_note_id', table: 'chat_sessions', column: 'note_id' },
  { name: 'idx_chat_messages_session_id', table: 'chat_messages', column: 'session_id' },
  { name: 'idx_file_metadata_path', table: 'file_metadata', column: 'file_path' },
  { name: 'idx_file_metadata_hash', table: 'file_metadata', column: 'hash_sha256' },
  { name: 'idx_plugin_storage_plugin_id', table: 'plugin_storage', column: 'plugin_id' },
];

/** The columns that tell a row of each table whose edits are timed. */
const TIMED_TABLES: Readonly<Record<string, readonly string[]>> = {
  folders: ['id'],
  lecture_notes: ['id'],
  note_components: ['id'],
  chat_sessions: ['id'],
  installed_plugins: ['id'],
  plugin_storage: ['plugin_id', 'key'],
};

/** Makes what is missing and possible: an older database may lack a table or a column. */
export function recreateSchemaObjects(database: DatabaseSync): void {
  const has = (table: string, columns: readonly string[]) => {
    const existing = tableColumns(database, table).map((column) => column.name);
    return columns.every((column) => existing.includes(column));
  };

  for (const { name, table, column, uniqueWhere } of INDEXES) {
    if (!has(table, [column])) continue;
    // Notes that break the rule must not keep the program from starting; the rule itself is dropped later on.
    if (uniqueWhere && hasDuplicates(database, table, column, uniqueWhere)) continue;
    database.exec(`
      CREATE ${uniqueWhere ? 'UNIQUE ' : ''}INDEX IF NOT EXISTS ${name} ON ${table}(${column})
      ${uniqueWhere ? `WHERE ${uniqueWhere}` : ''}`);
  }

  for (const [table, keys] of Object.entries(TIMED_TABLES)) {
    if (!has(table, ['updated_at', ...keys])) continue;
    database.exec(`
      CREATE TRIGGER IF NOT EXISTS ${table}_updated_at AFTER UPDATE ON ${table}
      BEGIN
        UPDATE ${table} SET updated_at = CURRENT_TIMESTAMP WHERE ${keys.map((key) => `${key} = NEW.${key}`).join(' AND ')};
      END`);
  }
}

function hasDuplicates(database: DatabaseSync, table: string, column: string, where: string): boolean {
  const sql = `SELECT 1 FROM ${table} WHERE ${where} GROUP BY ${column} HAVING count(*) > 1 LIMIT 1`;
  return database.prepare(sql).get() !== undefined;
}
