/*
 * Takes lecture_notes and folders from one early form to the next. Each step looks at the tables
 * themselves and not at a version number, so a change that is already there is mostly skipped.
 * Columns are added in place, while removing one or lifting a NOT NULL goes through rebuildTable,
 * which throws unless foreign keys are off.
 */
import type { DatabaseSync } from 'node:sqlite';
import { columnExists, tableColumns, tableExists } from '../schema/tables.ts';
import { createFoldersTableSql, createLectureNotesTableSql } from './earlier-tables.ts';
import { rebuildTable } from './rebuild-table.ts';
import { keepingEditTimes } from './rewrite-rows.ts';

/** The first changes to notes and folders, from the time when their ids were still integers. */

export function allowNotesWithoutFolder(database: DatabaseSync): void {
  if (!columnExists(database, 'lecture_notes', 'folder_id')) {
    database.exec(createLectureNotesTableSql());
    return;
  }
  // Once the column accepts NULL there is nothing left to do, and the costly copy is spared.
  if (isRequired(database, 'lecture_notes', 'folder_id')) rebuildLectureNotes(database);
}

export function removeFolderDisplayOrder(database: DatabaseSync): void {
  if (!tableExists(database, 'folders')) {
    database.exec(createFoldersTableSql());
    return;
  }
  if (!columnExists(database, 'folders', 'display_order')) return;
  // rebuildTable carries over only columns that the new form has too, which is how display_order
  // goes.
  rebuildTable(database, { table: 'folders', createTableSql: createFoldersTableSql() });
}

export function removeNoteDisplayOrder(database: DatabaseSync): void {
  if (!tableExists(database, 'lecture_notes')) {
    database.exec(createLectureNotesTableSql());
    return;
  }
  if (columnExists(database, 'lecture_notes', 'display_order')) rebuildLectureNotes(database);
}

export function markNotesAsLegacy(database: DatabaseSync): void {
  if (!tableExists(database, 'lecture_notes')) return;
  if (!columnExists(database, 'lecture_notes', 'type')) {
    database.exec(`
      ALTER TABLE lecture_notes ADD COLUMN type TEXT NOT NULL DEFAULT 'legacy'
        CHECK (type IN ('slide', 'note', 'voice_note', 'legacy'))`);
  }
  // Matters when the column was there before: a column just added holds 'legacy' in every row, and
  // the condition then finds nothing to write.
  keepingEditTimes(database, 'lecture_notes', () => {
    database.exec("UPDATE lecture_notes SET type = 'legacy' WHERE type <> 'legacy'");
  });
  database.exec('CREATE INDEX IF NOT EXISTS idx_lecture_notes_type ON lecture_notes(type)');
}

export function addFolderColour(database: DatabaseSync): void {
  if (!tableExists(database, 'folders') || columnExists(database, 'folders', 'color_hue')) return;
  database.exec('ALTER TABLE folders ADD COLUMN color_hue INTEGER');
}

export function mergeVoiceNotesIntoNotes(database: DatabaseSync): void {
  if (!tableExists(database, 'lecture_notes')) return;
  // Runs even if no voice note exists. 'voice_note' becomes 'note' during the copy and 'slide'
  // stays 'slide'; an old table without a type column gets the new form's default instead.
  rebuildTable(database, {
    table: 'lecture_notes',
    createTableSql: createLectureNotesTableSql(),
    values: { type: "CASE old.type WHEN 'voice_note' THEN 'note' ELSE old.type END" },
  });
}

export function addCalendarEvents(database: DatabaseSync): void {
  if (!tableExists(database, 'lecture_notes')) return;
  for (const column of ['calendar_event_id', 'calendar_event_start', 'calendar_event_end']) {
    if (columnExists(database, 'lecture_notes', column)) continue;
    database.exec(`ALTER TABLE lecture_notes ADD COLUMN ${column} TEXT`);
  }
  // Two notes can't share an event, while notes without one stay out of the index. An index that
  // already has this name is kept as it is, unique or not.
  database.exec(`
    CREATE UNIQUE INDEX IF NOT EXISTS idx_lecture_notes_calendar_event_id
    ON lecture_notes(calendar_event_id) WHERE calendar_event_id IS NOT NULL`);
}

export function allowNotesWithoutTitle(database: DatabaseSync): void {
  // isRequired is false for a table that doesn't exist, so none is created here.
  if (isRequired(database, 'lecture_notes', 'title')) rebuildLectureNotes(database);
}

function rebuildLectureNotes(database: DatabaseSync): void {
  rebuildTable(database, { table: 'lecture_notes', createTableSql: createLectureNotesTableSql() });
}

/** False for a missing table or column. */
function isRequired(database: DatabaseSync, table: string, name: string): boolean {
  return tableColumns(database, table).some((column) => column.name === name && column.notnull === 1);
}
