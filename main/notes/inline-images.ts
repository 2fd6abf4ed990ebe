import { activeRowSql } from '#main/database/access-filters.ts';
import type { DataStore, SqlRow } from '#main/database/data-store.ts';
import { joinSql, rawSql, readAll, type SqlFragment, sql, valuesSql } from '#main/database/sql.ts';
import { editorMediaReferenceIds } from '#shared/editor-media.ts';

/** Where a text may name an image of the editor or of a chat. */
const IMAGE_COLUMNS = {
  note_components: ['content_text', 'metadata'],
  chat_sessions: ['context_config'],
  chat_messages: ['content', 'attachments', 'message_json'],
} as const;

type TableWithImages = keyof typeof IMAGE_COLUMNS;
const TABLES = Object.keys(IMAGE_COLUMNS) as TableWithImages[];

export type InlineImageRows = Record<TableWithImages, SqlRow[]>;

/** Whether some live row, other than the excluded ones, still shows the image. */
export async function hasLiveInlineImageReference(
  transaction: DataStore,
  fileRefId: string,
  excluded: Partial<Record<TableWithImages, readonly string[]>> = {},
): Promise<boolean> {
  for (const table of TABLES) {
    const columns = IMAGE_COLUMNS[table];
    const mentions = columns.map((column) => sql`instr(${rawSql(column)}, ${fileRefId}) > 0`);
    const rows = await readAll(
      transaction,
      sql`SELECT ${rawSql(columns.join(', '))} FROM ${rawSql(table)}
        WHERE ${activeRowSql()} AND (${joinSql(mentions, ' OR ')}) AND id NOT IN ${valuesSql(excluded[table] ?? [])}`,
    );
    // The id alone may stand there for another reason, such as a link to the file.
    const shows = (row: SqlRow) =>
      columns.some((column) => editorMediaReferenceIds(row[column]).includes(fileRefId));
    if (rows.some(shows)) return true;
  }
  return false;
}

/**
 * The live rows of some notes that may show images, and the images that they show. `notes` selects the notes' ids;
 * `chats` picks among chat sessions and messages by their own columns.
 */
export async function inlineImagesForNotes(
  transaction: DataStore,
  notes: SqlFragment,
  chats: SqlFragment,
): Promise<{ rows: InlineImageRows; ids: string[] }> {
  const sessions = sql`${activeRowSql()} AND note_id IN (${notes}) AND ${chats}`;
  const conditions: Record<TableWithImages, SqlFragment> = {
    note_components: sql`${activeRowSql()} AND note_id IN (${notes})`,
    chat_sessions: sessions,
    chat_messages: sql`${activeRowSql()} AND ${chats}
      AND session_id IN (SELECT id FROM chat_sessions WHERE ${sessions})`,
  };

  const rows: InlineImageRows = { note_components: [], chat_sessions: [], chat_messages: [] };
  const ids = new Set<string>();
  for (const table of TABLES) {
    const columns = IMAGE_COLUMNS[table];
    // Long transcripts stay in the database: only a text that may name an image is read.
    const texts = columns.map(
      (column) => `iif(instr(${column}, 'orvo-file:'), ${column}, NULL) AS ${column}`,
    );
    rows[table] = await readAll(
      transaction,
      sql`SELECT id, ${rawSql(texts.join(', '))} FROM ${rawSql(table)} WHERE ${conditions[table]}`,
    );
    for (const row of rows[table]) {
      for (const column of columns) for (const id of editorMediaReferenceIds(row[column])) ids.add(id);
    }
  }
  return { rows, ids: [...ids].sort() };
}
