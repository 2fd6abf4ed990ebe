import type { DatabaseSync } from 'node:sqlite';
import { buildLocalSyncBlobR2Key } from '#main/foundation/records/blob-keys.ts';
import { DESKTOP_SYNC_TABLE_NAMES, type SyncTableName } from '#main/foundation/records/table-definitions.ts';
import { NEW_ROW_REVISION_SQL } from '../schema/revision-sql.ts';
import { createLatestSchema, TABLES } from '../schema/schema.ts';
import { columnExists, tableExists } from '../schema/tables.ts';
import {
  createSyncedTableIndexesSql,
  LOCAL_FILE_TRIGGER_SQL,
  replaceRevisionTriggers,
} from './earlier-indexes.ts';
import {
  createChatMessagesTableSql,
  createChatSessionsTableSql,
  createFileMetadataTableSql,
  createFileRefLocalFilesTableSql,
  createFileRefsTableSql,
  createFoldersTableSql,
  createLatestNoteComponentsTableSql,
  createLectureNotesTableSql,
} from './earlier-tables.ts';
import { backfillFileRefs } from './file-references.ts';
import { rebuildTable, type TableRebuild } from './rebuild-table.ts';

/** Parents before the rows that refer to them. */
const EARLIER_TABLES: Readonly<Record<SyncTableName, string>> = {
  folders: createFoldersTableSql(),
  file_refs: createFileRefsTableSql(),
  lecture_notes: createLectureNotesTableSql(),
  note_components: createLatestNoteComponentsTableSql(),
  chat_sessions: createChatSessionsTableSql(),
  chat_messages: createChatMessagesTableSql(true),
};

/** What the rows of older tables lack, and which of them can't be kept. */
const ROWS: Readonly<Record<SyncTableName, Pick<TableRebuild, 'values' | 'fallbacks' | 'where'>>> = {
  folders: { fallbacks: { name: "'Untitled Folder'", path: "'/'" } },
  file_refs: { fallbacks: { kind: "'unknown'", r2_key: `'${buildLocalSyncBlobR2Key('')}' || old.id` } },
  lecture_notes: { fallbacks: { lecture_date: "date('now')" } },
  note_components: {
    fallbacks: { component_type: "'memo'", title: "'Component'" },
    where: 'old.note_id IS NOT NULL',
  },
  chat_sessions: {
    values: { note_id: '(SELECT id FROM lecture_notes WHERE id = old.note_id)' },
    fallbacks: { title: "'Chat'" },
  },
  chat_messages: { fallbacks: { role: "'user'", content: "''" }, where: 'old.session_id IS NOT NULL' },
};

/**
 * Brings the tables that travel between devices into the form that sync needs, and gives each file of a note a
 * reference that can travel. Can run on a newer database too: where team spaces are channels already, the tables
 * stay in today's form, with the owners of their rows.
 */
export function prepareForSync(database: DatabaseSync): void {
  const isLatest = DESKTOP_SYNC_TABLE_NAMES.some((table) => columnExists(database, table, 'channel_id'));
  const tables = isLatest ? TABLES : EARLIER_TABLES;

  dropRecreatedSchemaObjects(database);
  database.exec(createFileMetadataTableSql());
  for (const table of DESKTOP_SYNC_TABLE_NAMES) rebuildTableFromSelect(database, table, tables[table]);
  database.exec(createFileRefLocalFilesTableSql());
  backfillFileRefs(database);

  if (isLatest) {
    createLatestSchema(database);
    return;
  }
  database.exec(createSyncedTableIndexesSql());
  replaceRevisionTriggers(database, 'every-write');
  database.exec(LOCAL_FILE_TRIGGER_SQL);
}

function dropRecreatedSchemaObjects(database: DatabaseSync): void {
  for (const table of [...DESKTOP_SYNC_TABLE_NAMES, 'file_ref_local_files']) {
    database.exec(`DROP TRIGGER IF EXISTS ${table}_updated_at`);
  }
  database.exec(`
    DROP INDEX IF EXISTS idx_note_components_unique_summary_per_note;
    DROP INDEX IF EXISTS idx_note_components_unique_transcript_per_note;
    DROP INDEX IF EXISTS idx_lecture_notes_calendar_event_id;`);
}

function rebuildTableFromSelect(database: DatabaseSync, table: SyncTableName, createTableSql: string): void {
  if (!tableExists(database, table)) {
    database.exec(createTableSql);
    return;
  }
  const { values, fallbacks, where } = ROWS[table];
  rebuildTable(database, {
    table,
    createTableSql,
    values,
    fallbacks: { ...fallbacks, ...revisionFallbacks(database, table) },
    where,
    oldTable: `__p7_${table}_backup`,
  });
}

/** A row that has one time but not the other, or no revision yet, takes it from the time that it has. */
function revisionFallbacks(database: DatabaseSync, table: string): Record<string, string> {
  const times = ['updated_at', 'created_at'].filter((column) => columnExists(database, table, column));
  const time = `coalesce(${[...times.map((column) => `old.${column}`), 'NULL', 'CURRENT_TIMESTAMP'].join(', ')})`;
  return {
    created_at: time,
    updated_at: time,
    updated_hlc: `coalesce(strftime('%Y-%m-%dT%H:%M:%fZ', ${time}) || '-0000', ${NEW_ROW_REVISION_SQL})`,
  };
}
