/*
 * Holds the SELECT statements that read note components, from a single row to counts over all of
 * them. Each one puts activeContentRowSql on the components, and those that go by folder put it on
 * the note and the folder too, so a new query here has to do the same. The column lists expect the
 * table under the alias `component`. Rows come back with their whole metadata; forReaders shortens
 * it before they go to a window.
 */
import { activeContentRowSql } from '#main/database/access-filters.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { rawSql, readAll, readFirst, type SqlFragment, sql, valuesSql } from '#main/database/store/sql.ts';
import type {
  NoteComponent,
  NoteComponentFile,
  NoteComponentRevision,
  NoteComponentRow,
  NoteComponentStats,
  NoteComponentType,
} from '#shared/notes/note-component.ts';
import { withoutDocument } from '#shared/rich-text/component-metadata.ts';

/** Reads note components: only those that live and that the running account may see. */

export type NoteComponentInFolder = NoteComponentRow & { note_title: string | null; folder_name: string };

/** A component that a quiz can be made from, without its text. */
export interface StudySourceRow {
  id: string;
  note_id: string;
  /**
   * The same three types as in readStudySources. Rows aren't checked at run time, so both places
   * must change together.
   */
  component_type: 'slides' | 'meeting_notes' | 'transcript';
  updated_hlc: string;
}

/**
 * `file_inode` is left out on purpose: columns() adds it in its own form.
 */
const SHARED_COLUMNS = [
  'id',
  'note_id',
  'component_type',
  'title',
  'content_text',
  'metadata',
  'display_order',
  'file_ref_id',
  'created_at',
  'updated_at',
  'updated_hlc',
];
const ROW_COLUMNS = [...SHARED_COLUMNS, 'user_id', 'channel_id', 'deleted_at', 'schema_version'];

/**
 * The names go into the statement as they are, not as bound values, so pass constants only. For
 * `id` and `title` it gives `component.id, component.title` and then the inode.
 */
function columns(names: readonly string[]): SqlFragment {
  const list = names.map((name) => `component.${name}`).join(', ');
  // Read as text because an inode may exceed 2^53, beyond which a JavaScript number loses digits.
  return rawSql(`${list}, CAST(component.file_inode AS TEXT) AS file_inode`);
}

/** Every column, for `note_components AS component`. */
export const COMPONENT_ROW_COLUMNS = columns(ROW_COLUMNS);

/**
 * For one note's components of a type. The plus keeps SQLite from its index of types, which it prefers and which would
 * lead through the components of all notes.
 */
export function componentTypeSql(type: string): SqlFragment {
  // The column stands without a table name, so this fits only queries in which no other table has
  // a `component_type`.
  return sql`+component_type = ${type}`;
}

/** The document that a text was written in is long, and says nothing to anybody but the core. */
export const forReaders = <C extends { readonly metadata: string | null }>(component: C): C => ({
  ...component,
  metadata: withoutDocument(component.metadata),
});

/** An empty text and an empty list are no transcript. The length is read without loading the text. */
const HAS_TRANSCRIPT = rawSql("component_type = 'transcript' AND octet_length(content_text) > 2");

/**
 * Null doesn't tell an unknown id from a component that is deleted or hidden from the account.
 */
export function readComponent(store: DataStore, id: string): Promise<NoteComponentRow | null> {
  return readFirst(
    store,
    sql`SELECT ${columns(ROW_COLUMNS)} FROM note_components AS component
      WHERE id = ${id} AND ${activeContentRowSql('component')}`,
  );
}

export function readComponentsByType(
  store: DataStore,
  noteId: string,
  type: NoteComponentType,
): Promise<NoteComponentRow[]> {
  // Title and id settle the order where `display_order` is equal, so it stays the same from call
  // to call.
  return readAll(
    store,
    sql`SELECT ${columns(ROW_COLUMNS)} FROM note_components AS component
      WHERE note_id = ${noteId} AND ${componentTypeSql(type)} AND ${activeContentRowSql('component')}
      ORDER BY display_order, title, id`,
  );
}

/**
 * Enough to notice a change without loading the texts.
 */
const REVISION_COLUMNS = rawSql('id, component_type, updated_at, updated_hlc');

/**
 * The rows come in no promised order.
 */
export function readRevisionsOfNote(store: DataStore, noteId: string): Promise<NoteComponentRevision[]> {
  return readAll(
    store,
    sql`SELECT ${REVISION_COLUMNS} FROM note_components WHERE note_id = ${noteId} AND ${activeContentRowSql()}`,
  );
}

export function readRevision(store: DataStore, id: string): Promise<NoteComponentRevision | null> {
  return readFirst(
    store,
    sql`SELECT ${REVISION_COLUMNS} FROM note_components WHERE id = ${id} AND ${activeContentRowSql()}`,
  );
}

export async function readComponentsOfNote(store: DataStore, noteId: string): Promise<NoteComponent[]> {
  // The file's fields carry the prefix `file__` so that they don't collide with the component's
  // own, such as `created_at`. All may be null, since the LEFT JOIN keeps components without a
  // file.
  type FileColumns = { [K in keyof NoteComponentFile as `file__${K}`]: NoteComponentFile[K] | null };
  const rows = await readAll<NoteComponent & FileColumns>(
    store,
    sql`SELECT ${columns(SHARED_COLUMNS)}, CAST(file.inode AS TEXT) AS file__inode,
        file.file_path AS file__file_path, file.file_name AS file__file_name, file.file_size AS file__file_size,
        file.mime_type AS file__mime_type, file.hash_sha256 AS file__hash_sha256,
        file.created_at AS file__created_at, file.last_verified AS file__last_verified
      FROM note_components AS component LEFT JOIN file_metadata AS file ON file.inode = component.file_inode
      WHERE component.note_id = ${noteId} AND ${activeContentRowSql('component')}
      ORDER BY component.display_order, component.component_type, component.title, component.id`,
  );
  return rows.map((row) => {
    const own: [string, unknown][] = [];
    const file: [string, unknown][] = [];
    for (const [name, value] of Object.entries(row)) {
      // `file__file_name` becomes `file_name` of the file, while `title` stays with the component.
      // Fields that are null are left out of the file, except `created_at`, which is kept as null.
      if (!name.startsWith('file__')) own.push([name, value]);
      else if (value !== null || name === 'file__created_at') file.push([name.slice('file__'.length), value]);
    }
    const component = Object.fromEntries(own) as unknown as NoteComponent;
    // This inode comes from file_metadata and not from the component. A component that names a
    // file without a metadata row therefore gets no `file`, though its `file_inode` is set.
    if (row.file__inode !== null) component.file = Object.fromEntries(file) as unknown as NoteComponentFile;
    return component;
  });
}

export function readNoteIdsWithTranscript(store: DataStore, among?: readonly string[]): Promise<string[]> {
  return noteIds(store, HAS_TRANSCRIPT, among);
}

/** A note is a slide note while it holds slides, whatever its `type` says. */
export function readNoteIdsWithSlides(store: DataStore, among?: readonly string[]): Promise<string[]> {
  return noteIds(store, sql`component_type = 'slides'`, among);
}

/**
 * Leaving out `among` means all notes. An empty list is not the same: it is truthy, so the
 * restriction is still added.
 */
async function noteIds(
  store: DataStore,
  condition: SqlFragment,
  among?: readonly string[],
): Promise<string[]> {
  const rows = await readAll<{ note_id: string }>(
    store,
    sql`SELECT DISTINCT note_id FROM note_components WHERE ${condition} AND ${activeContentRowSql()}
      ${among ? sql`AND note_id IN ${valuesSql(among)}` : sql``}`,
  );
  return rows.map(({ note_id }) => note_id);
}

/** So many rows keep the others waiting for a few milliseconds. */
const STUDY_SOURCE_PAGE = 1000;

/** In pages, since there may be tens of thousands. */
export async function* readStudySources(store: DataStore): AsyncGenerator<StudySourceRow[]> {
  let page: StudySourceRow[];
  let last = '';
  // Each page starts after the last id of the one before instead of at an offset, so rows that are
  // added or removed in between neither shift nor repeat the others.
  do {
    page = await readAll(
      store,
      sql`SELECT id, note_id, component_type, updated_hlc FROM note_components
        WHERE id > ${last} AND (${componentTypeSql('slides')} OR ${componentTypeSql('meeting_notes')}
          OR (${componentTypeSql('transcript')} AND octet_length(content_text) > 2)) AND ${activeContentRowSql()}
        ORDER BY id LIMIT ${STUDY_SOURCE_PAGE}`,
    );
    // The last page may be empty: 2000 sources give pages of 1000, 1000 and 0, and 2300 give 1000,
    // 1000 and 300. The array is read again when the consumer asks for more, so the consumer must
    // not change it.
    yield page;
    last = page.at(-1)?.id ?? '';
  } while (page.length === STUDY_SOURCE_PAGE);
}

/** Every component of the notes in folders, by folder path, note title, type and title. */
export function readComponentsInFolders(
  store: DataStore,
  ids?: readonly string[],
): Promise<NoteComponentInFolder[]> {
  // The result follows the folder order, not the order of `ids`.
  return readAll(
    store,
    sql`SELECT ${columns(ROW_COLUMNS)}, note.title AS note_title, folder.name AS folder_name
      ${fromFolders()} ${ids ? sql`AND component.id IN ${valuesSql(ids)}` : sql``} ${FOLDER_ORDER}`,
  );
}

/**
 * Same source and order as readComponentsInFolders, so a caller can take the ids first and then
 * fetch the rows in portions.
 */
export async function readComponentIdsInFolders(store: DataStore): Promise<string[]> {
  const rows = await readAll<{ id: string }>(
    store,
    sql`SELECT component.id ${fromFolders()} ${FOLDER_ORDER}`,
  );
  return rows.map(({ id }) => id);
}

/**
 * Ends inside the WHERE clause, so the caller can go on with AND or ORDER BY. The inner joins drop
 * components whose note lies in no folder.
 */
function fromFolders(): SqlFragment {
  return sql`FROM note_components AS component
    JOIN lecture_notes AS note ON note.id = component.note_id
    JOIN folders AS folder ON folder.id = note.folder_id
    WHERE ${activeContentRowSql('component')} AND ${activeContentRowSql('note')}
      AND ${activeContentRowSql('folder')}`;
}

const FOLDER_ORDER = rawSql(
  'ORDER BY folder.path, note.title, component.component_type, component.title, component.id',
);

/**
 * These types appear in the statistics even with a count of 0; others appear only if there are
 * some.
 */
const COUNTED_TYPES: readonly NoteComponentType[] = [
  'slides',
  'recording',
  'memo',
  'transcript',
  'summary',
  'slide_summary',
  'meeting_notes',
  'slide_memo',
  'slide_comment',
];

export async function readComponentStats(store: DataStore): Promise<NoteComponentStats> {
  const counts = await readAll<{ component_type: string; count: number }>(
    store,
    sql`SELECT component_type, count(*) AS count FROM note_components
      WHERE ${activeContentRowSql()} GROUP BY component_type`,
  );
  // `IN` counts a file once, however many components share it.
  const files = await readFirst<{ size: number | null }>(
    store,
    sql`SELECT sum(file_size) AS size FROM file_metadata
      WHERE inode IN (SELECT file_inode FROM note_components WHERE ${activeContentRowSql()})`,
  );
  const byType = Object.fromEntries(COUNTED_TYPES.map((type) => [type, 0]));
  for (const { component_type, count } of counts) byType[component_type] = count;
  // Summed over the rows found, so types outside COUNTED_TYPES count too.
  const total = counts.reduce((sum, { count }) => sum + count, 0);
  // The sum over no files is NULL in SQL, hence the 0.
  return { total, byType, totalFileSize: files?.size ?? 0 };
}
