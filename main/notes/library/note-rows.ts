import { activeContentRowSql } from '#main/database/access-filters.ts';
import { rawSql, type SqlFragment, sql } from '#main/database/sql.ts';

/** The parts that the queries of notes share: `note` is the note, `folder` its folder where that is visible. */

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
