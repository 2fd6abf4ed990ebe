/*
 * Lists the notes whose components all count as empty, and deletes nothing itself. One query reads
 * the notes and a second their components without the texts. Each note is then judged by component
 * types first, and texts are fetched singly only where the types leave it open.
 */
import { setImmediate as letOthersWork } from 'node:timers/promises';
import { activeContentRowSql } from '#main/database/access-filters.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, readFirst, sql, valuesSql } from '#main/database/store/sql.ts';
import { isNoteComponentEmptyForCleanup } from '#shared/notes/empty-note.ts';
import type { EmptyNoteCleanupCandidate } from '#shared/notes/lecture-note.ts';
import { notesInFoldersSql, readNotes } from './note-rows.ts';

interface ComponentToCheck {
  id: string;
  note_id: string;
  component_type: string;
}

const NOTES_AT_A_TIME = 500;

/** The notes that would lose nothing by being deleted, the latest changed first. */
export async function findEmptyNotes(
  store: DataStore,
  noteIds?: readonly string[],
): Promise<EmptyNoteCleanupCandidate[]> {
  // An empty array is truthy, so it still narrows the search; only leaving `noteIds` out looks at
  // all notes.
  const given = noteIds ? sql`AND note.id IN ${valuesSql(noteIds)}` : sql``;
  const notes = await readNotes<EmptyNoteCleanupCandidate>(
    store,
    sql`SELECT note.id, note.folder_id, folder.name AS folder_name, coalesce(folder.path, '/') AS folder_path,
        note.title, note.lecture_date, note.type, note.updated_at
      ${notesInFoldersSql()} AND note.type IN ('slide', 'note', 'legacy') ${given}
      ORDER BY julianday(note.updated_at) DESC, note.id DESC`,
  );
  const components = await readAll<ComponentToCheck>(
    store,
    sql`SELECT id, note_id, component_type FROM note_components
      WHERE note_id IN ${valuesSql(notes.map(({ id }) => id))} AND ${activeContentRowSql()}
      ORDER BY octet_length(content_text)`,
  );
  // Grouping keeps the order of the query, so each note's components stay sorted from the shortest
  // text up, as `areEmpty` expects.
  const byNote = Map.groupBy(components, (component) => component.note_id);

  const empty: EmptyNoteCleanupCandidate[] = [];
  for (const [index, note] of notes.entries()) {
    // A note without components has nothing to check and counts as empty.
    if (await areEmpty(store, byNote.get(note.id) ?? [])) empty.push(note);
    // Gives other work a turn after notes 0, 500, 1000 and so on, so a large library doesn't hold
    // up the process.
    if (index % NOTES_AT_A_TIME === 0) await letOthersWork();
  }
  return empty;
}

/** The shortest first: mostly it decides, and the long texts of a note need not be read. */
async function areEmpty(store: DataStore, components: readonly ComponentToCheck[]): Promise<boolean> {
  // Components that are never empty, such as a recording, answer without their text.
  if (components.some(({ component_type }) => !isNoteComponentEmptyForCleanup({ component_type })))
    return false;
  for (const { id, component_type } of components) {
    const row = await readFirst<{ content_text: string | null }>(
      store,
      sql`SELECT content_text FROM note_components WHERE id = ${id}`,
    );
    // A component whose row has gone since the list was read is judged as one without text.
    if (!isNoteComponentEmptyForCleanup({ component_type, content_text: row?.content_text ?? null }))
      return false;
  }
  return true;
}
