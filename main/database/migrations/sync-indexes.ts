import type { DatabaseSync } from 'node:sqlite';
import { DESKTOP_SYNC_TABLE_NAMES } from '#main/foundation/records/table-definitions.ts';
import { TRIGGERS } from '../schema/schema.ts';
import { columnExists, tableExists } from '../schema/tables.ts';
import { CALENDAR_EVENT_INDEX_SQL } from './earlier-indexes.ts';

/** A unique index refuses rows that a download brings, and the download then stands still. */
export function dropUniqueIndexes(database: DatabaseSync): void {
  if (!tableExists(database, 'note_components')) return;
  database.exec(`
    DROP INDEX IF EXISTS idx_note_components_unique_summary_per_note;
    DROP INDEX IF EXISTS idx_note_components_unique_transcript_per_note;
    DROP INDEX IF EXISTS idx_lecture_notes_calendar_event_id;`);
  if (tableExists(database, 'lecture_notes')) database.exec(CALENDAR_EVENT_INDEX_SQL);
}

/** Keywords are content too, so the triggers that renew revisions learn about them here. */
export function addFolderKeywords(database: DatabaseSync): void {
  if (!tableExists(database, 'folders')) return;
  if (!columnExists(database, 'folders', 'keywords')) {
    database.exec('ALTER TABLE folders ADD COLUMN keywords TEXT');
  }
  for (const table of [...DESKTOP_SYNC_TABLE_NAMES, 'file_ref_local_files'] as const) {
    database.exec(`DROP TRIGGER IF EXISTS ${table}_updated_at`);
    if (tableExists(database, table)) database.exec(TRIGGERS[`${table}_updated_at`]);
  }
}
