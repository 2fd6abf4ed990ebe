/*
 * Builds the SQL for indexes and triggers, and installs the revision triggers itself. The index
 * builders only return text, which the caller must run once the tables and columns named in it
 * exist. The trigger part walks the list of synced tables, compares the columns that could matter
 * with those the table really has, and writes a trigger for just these. That way one function
 * serves tables of different ages.
 */
import type { DatabaseSync } from 'node:sqlite';
import {
  channelStorageColumn,
  DESKTOP_SYNC_TABLE_DEFINITIONS,
} from '#main/foundation/records/table-definitions.ts';
import { nextRevisionSql } from '../schema/revision-sql.ts';
import { COLUMNS_WITHOUT_REVISION } from '../schema/schema.ts';
import { tableColumns } from '../schema/tables.ts';

/** Indexes and triggers as they stood before team spaces became channels, beside `earlier-tables.ts`. */

export function createSyncedTableIndexesSql(): string {
  // IF NOT EXISTS lets the whole batch run again, but it compares names only: an index with the
  // same name and another definition stays as it is. The partial indexes leave out rows whose
  // column is null, and a query can use them only if its own condition rules those rows out too.
  return `
CREATE INDEX IF NOT EXISTS idx_folders_parent_id ON folders(parent_id);
CREATE INDEX IF NOT EXISTS idx_folders_path ON folders(path);
CREATE INDEX IF NOT EXISTS idx_folders_user_hlc ON folders(user_id, updated_hlc);
CREATE INDEX IF NOT EXISTS idx_folders_user_deleted ON folders(user_id, deleted_at) WHERE deleted_at IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_file_refs_user_hlc ON file_refs(user_id, updated_hlc);
CREATE INDEX IF NOT EXISTS idx_file_refs_user_deleted ON file_refs(user_id, deleted_at) WHERE deleted_at IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_file_refs_user_kind ON file_refs(user_id, kind);
CREATE INDEX IF NOT EXISTS idx_file_refs_user_content_hash ON file_refs(user_id, content_hash) WHERE content_hash IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_file_refs_user_r2_key ON file_refs(user_id, r2_key);
CREATE INDEX IF NOT EXISTS idx_lecture_notes_folder_id ON lecture_notes(folder_id);
CREATE INDEX IF NOT EXISTS idx_lecture_notes_status ON lecture_notes(status);
CREATE INDEX IF NOT EXISTS idx_lecture_notes_type ON lecture_notes(type);
CREATE INDEX IF NOT EXISTS idx_lecture_notes_user_hlc ON lecture_notes(user_id, updated_hlc);
CREATE INDEX IF NOT EXISTS idx_lecture_notes_user_deleted ON lecture_notes(user_id, deleted_at) WHERE deleted_at IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_note_components_note_id ON note_components(note_id);
CREATE INDEX IF NOT EXISTS idx_note_components_type ON note_components(component_type);
CREATE INDEX IF NOT EXISTS idx_note_components_file ON note_components(file_inode);
CREATE INDEX IF NOT EXISTS idx_note_components_file_ref ON note_components(file_ref_id) WHERE file_ref_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_note_components_user_hlc ON note_components(user_id, updated_hlc);
CREATE INDEX IF NOT EXISTS idx_note_components_user_deleted ON note_components(user_id, deleted_at) WHERE deleted_at IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_file_ref_local_files_inode ON file_ref_local_files(file_inode);
CREATE INDEX IF NOT EXISTS idx_file_metadata_path ON file_metadata(file_path);
CREATE INDEX IF NOT EXISTS idx_file_metadata_hash ON file_metadata(hash_sha256);
CREATE INDEX IF NOT EXISTS idx_chat_sessions_note_id ON chat_sessions(note_id);
CREATE INDEX IF NOT EXISTS idx_chat_sessions_user_hlc ON chat_sessions(user_id, updated_hlc);
CREATE INDEX IF NOT EXISTS idx_chat_sessions_user_deleted ON chat_sessions(user_id, deleted_at) WHERE deleted_at IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_chat_messages_session_id ON chat_messages(session_id);
CREATE INDEX IF NOT EXISTS idx_chat_messages_user_hlc ON chat_messages(user_id, updated_hlc);
CREATE INDEX IF NOT EXISTS idx_chat_messages_user_deleted ON chat_messages(user_id, deleted_at) WHERE deleted_at IS NOT NULL;
${CALENDAR_EVENT_INDEX_SQL}`;
}

/**
 * Kept apart from the batch above because it also needs the `teamspace_members` table and the
 * `space_id` columns.
 */
export function createTeamspaceIndexesSql(): string {
  return `
CREATE INDEX IF NOT EXISTS idx_folders_space_id ON folders(space_id) WHERE space_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_lecture_notes_space_id ON lecture_notes(space_id) WHERE space_id IS NOT NULL;
${TEAMSPACE_MEMBERS_INDEX_SQL}`;
}

export const TEAMSPACE_MEMBERS_INDEX_SQL = `
CREATE INDEX IF NOT EXISTS idx_teamspace_members_space_id ON teamspace_members(space_id);`;

/** Not unique: a download must be able to apply a second live note of one event. */
export const CALENDAR_EVENT_INDEX_SQL = `
CREATE INDEX IF NOT EXISTS idx_lecture_notes_calendar_event_id ON lecture_notes(calendar_event_id)
  WHERE calendar_event_id IS NOT NULL AND deleted_at IS NULL;`;

/** When an update renews a row's revision: always, or only when one of the columns has really changed. */
export type RevisionRenewal = 'every-write' | 'changed-value';

/**
 * Gives each synced table that exists the trigger that renews `updated_at` and `updated_hlc` after a local edit,
 * in place of the one it has. A write that brings its own revision (a download) is left alone.
 */
export function replaceRevisionTriggers(database: DatabaseSync, renewal: RevisionRenewal): void {
  for (const { table } of DESKTOP_SYNC_TABLE_DEFINITIONS) {
    // Dropping comes first because the CREATE below has no IF NOT EXISTS and would fail on a
    // trigger that is still there. For a table that doesn't exist the drop does nothing.
    database.exec(`DROP TRIGGER IF EXISTS ${table}_updated_at`);
    const existing = tableColumns(database, table).map((column) => column.name);
    if (existing.length === 0) continue;

    // The definitions list more names than an older table may have, and a `NEW.x` for an absent
    // column would make updates of the table fail.
    const columns = revisionColumns(table).filter((column) => existing.includes(column));
    // IS NOT compares nulls as values: from NULL to 'a' counts as a change, from NULL to NULL
    // doesn't. With `<>` both would give NULL, and the trigger would miss the first.
    const changed = columns.map((column) => `NEW.${column} IS NOT OLD.${column}`).join(' OR ');
    // Saving the title 'A' over 'A' renews the revision under 'every-write' but not under
    // 'changed-value'.
    const condition = renewal === 'changed-value' ? ` AND (${changed})` : '';
    // An equal `updated_hlc` before and after marks a local edit, as a write with its own revision
    // changes it. The new revision is derived from the old one. The row is found by `NEW.id`, so
    // an update that changes the id still reaches it.
    database.exec(`
CREATE TRIGGER ${table}_updated_at
AFTER UPDATE OF ${columns.join(', ')} ON ${table}
WHEN NEW.updated_hlc = OLD.updated_hlc${condition}
BEGIN
  UPDATE ${table} SET updated_at = CURRENT_TIMESTAMP, updated_hlc = ${nextRevisionSql('OLD.updated_hlc')}
  WHERE id = NEW.id;
END`);
  }
}

/** Both names of the owning team space: a table has one or the other, by its age. */
function revisionColumns(table: string): string[] {
  const definition = DESKTOP_SYNC_TABLE_DEFINITIONS.find((candidate) => candidate.table === table);
  if (!definition) throw new Error(`No desktop sync definition for table: ${table}`);
  // The set drops the repeats that arise where a column has the same name in both forms. The
  // caller then keeps the names that the table has.
  const names = new Set(definition.columns.flatMap((column) => [column, channelStorageColumn(column)]));
  return [...names].filter((column) => !COLUMNS_WITHOUT_REVISION.has(column));
}

/**
 * Has no WHEN, so every update of a row renews its time. The inner update doesn't fire the trigger
 * again because SQLite leaves recursive triggers off by default. These rows have no `updated_hlc`
 * to renew.
 */
export const LOCAL_FILE_TRIGGER_SQL = `
CREATE TRIGGER IF NOT EXISTS file_ref_local_files_updated_at AFTER UPDATE ON file_ref_local_files
BEGIN
  UPDATE file_ref_local_files SET updated_at = CURRENT_TIMESTAMP WHERE file_ref_id = NEW.file_ref_id;
END`;
