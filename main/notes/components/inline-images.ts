import { activeRowSql } from '#main/database/access-filters.ts';
import type { DataStore, SqlRow } from '#main/database/store/data-store.ts';
import { rawSql, readAll, type SqlFragment, sql, valuesSql } from '#main/database/store/sql.ts';
import { editorMediaReferenceIds, readableEditorMediaReferenceIds } from '#shared/notes/editor-media.ts';

/** Where a text may name an image of the editor or of a chat. */
const IMAGE_COLUMNS = {
  note_components: ['content_text', 'metadata'],
  chat_sessions: ['context_config'],
  chat_messages: ['content', 'attachments', 'message_json'],
} as const;

type TableWithImages = keyof typeof IMAGE_COLUMNS;
const TABLES = Object.keys(IMAGE_COLUMNS) as TableWithImages[];

export type InlineImageRows = Record<TableWithImages, SqlRow[]>;

type ExcludedRows = Partial<Record<TableWithImages, readonly string[]>>;

/** Whether some live row, other than the excluded ones, still shows the image. */
export async function hasLiveInlineImageReference(
  transaction: DataStore,
  fileRefId: string,
  excluded: ExcludedRows = {},
): Promise<boolean> {
  return (await findShownImages(transaction, [fileRefId], excluded)).has(fileRefId);
}

/** Which of the images such rows show. All are looked for at once, since every text has to be gone through. */
export async function findShownImages(
  transaction: DataStore,
  fileRefIds: readonly string[],
  excluded: ExcludedRows = {},
): Promise<Set<string>> {
  const shown = new Set<string>();
  for (const table of TABLES) {
    const columns = IMAGE_COLUMNS[table];
    const mayShow = columns.map((column) => `instr(${column}, 'orvo-file:') > 0`).join(' OR ');
    const rows = await readAll(
      transaction,
      sql`SELECT ${rawSql(textsWithImages(columns))} FROM ${rawSql(table)}
        WHERE (${rawSql(mayShow)}) AND ${activeRowSql()} AND id NOT IN ${valuesSql(excluded[table] ?? [])}`,
    );
    for (const text of rows.flatMap((row) => columns.map((column) => row[column]))) {
      if (typeof text !== 'string') continue;
      // An id alone may stand there for another reason, such as a link to the file.
      const mentioned = fileRefIds.filter((id) => !shown.has(id) && text.includes(id));
      // What somebody else's text names wrongly is no reason to keep this image, nor to fail.
      const references = mentioned.length > 0 ? readableEditorMediaReferenceIds(text) : [];
      for (const id of mentioned) if (references.includes(id)) shown.add(id);
    }
  }
  return shown;
}

/** Long transcripts stay in the database: only a text that may name an image is read. */
function textsWithImages(columns: readonly string[]): string {
  return columns
    .map((column) => `iif(instr(${column}, 'orvo-file:'), ${column}, NULL) AS ${column}`)
    .join(', ');
}

/**
 * The live rows of some notes that may show images, and the images that they show. `chats` picks among chat sessions
 * and messages by their own columns.
 */
export async function inlineImagesForNotes(
  transaction: DataStore,
  noteIds: readonly string[],
  chats: SqlFragment,
): Promise<{ rows: InlineImageRows; ids: string[] }> {
  const notes = valuesSql(noteIds);
  const sessions = sql`${activeRowSql()} AND note_id IN ${notes} AND ${chats}`;
  const conditions: Record<TableWithImages, SqlFragment> = {
    note_components: sql`${activeRowSql()} AND note_id IN ${notes}`,
    chat_sessions: sessions,
    chat_messages: sql`${activeRowSql()} AND ${chats}
      AND session_id IN (SELECT id FROM chat_sessions WHERE ${sessions})`,
  };

  const rows: InlineImageRows = { note_components: [], chat_sessions: [], chat_messages: [] };
  const ids = new Set<string>();
  for (const table of TABLES) {
    const columns = IMAGE_COLUMNS[table];
    rows[table] = await readAll(
      transaction,
      sql`SELECT id, ${rawSql(textsWithImages(columns))} FROM ${rawSql(table)} WHERE ${conditions[table]}`,
    );
    for (const row of rows[table]) {
      for (const column of columns) for (const id of editorMediaReferenceIds(row[column])) ids.add(id);
    }
  }
  return { rows, ids: [...ids].sort() };
}
