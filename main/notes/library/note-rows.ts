import { activeContentRowSql } from '#main/database/access-filters.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { rawSql, readAll, type SqlFragment, sql } from '#main/database/store/sql.ts';
import { toDateOnly } from '#shared/texts/dates.ts';

/** The parts that the queries of notes share: `note` is the note, `folder` its folder where that is visible. */

interface DatedRow {
  lecture_date: string;
  created_at?: string;
  updated_at?: string;
}

/** Integers above 2^53 come as the other kind. */
const isNumber = (value: unknown) => typeof value === 'number' || typeof value === 'bigint';

/**
 * Reads notes, or the named columns of them. Where a number was once written as a date, SQLite keeps it as one, and no
 * screen could show the note. A day that was lost that way becomes the one on which the note was made.
 */
export async function readNotes<Row extends DatedRow>(store: DataStore, query: SqlFragment): Promise<Row[]> {
  const notes = await readAll<Row>(store, query);
  for (const note of notes as DatedRow[]) {
    for (const column of ['created_at', 'updated_at'] as const) {
      if (isNumber(note[column])) note[column] = String(note[column]);
    }
    if (isNumber(note.lecture_date)) {
      note.lecture_date = toDateOnly(note.created_at ?? note.updated_at ?? '');
    }
  }
  return notes;
}

/** Of notes outside any folder that the account can see. */
export const ROOT_NAME = '루트';

export const FOLDER_COLUMNS = sql`coalesce(folder.name, ${ROOT_NAME}) AS folder_name, coalesce(folder.path, '/') AS folder_path`;

export function notesInFoldersSql(): SqlFragment {
  return sql`FROM lecture_notes AS note
    LEFT JOIN folders AS folder ON folder.id = note.folder_id AND ${activeContentRowSql('folder')}
    WHERE ${activeContentRowSql('note')}`;
}

/** Rows changed here and rows downloaded write one time in two forms, which don't compare as texts. */
export const LATEST_CHANGE_FIRST = rawSql(
  'julianday(note.updated_at) DESC, note.updated_hlc DESC, note.id DESC',
);
