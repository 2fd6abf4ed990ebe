import { activeContentRowSql } from '#main/database/access-filters.ts';
import type { DataStore } from '#main/database/data-store.ts';
import { readAll, sql } from '#main/database/sql.ts';
import type { LectureNoteSearchResult } from '#shared/notes/lecture-note.ts';
import { FOLDER_COLUMNS, LATEST_CHANGE_FIRST, notesInFoldersSql, readNotes } from './note-rows.ts';
import { keptTextOf, readTexts, type SearchedComponent } from './searched-texts.ts';

/** The notes whose title, or any component's title or text, holds the query; the latest changed first. */
export async function searchNotes(store: DataStore, query: string): Promise<LectureNoteSearchResult[]> {
  const wanted = query.trim().toLowerCase();
  if (!wanted) return [];

  const notes = await readNotes<LectureNoteSearchResult>(
    store,
    sql`SELECT note.id, note.folder_id, note.title, note.lecture_date, note.status, note.type, note.created_at,
        note.updated_at, ${FOLDER_COLUMNS}
      ${notesInFoldersSql()} ORDER BY ${LATEST_CHANGE_FIRST}`,
  );
  const matching = new Set(notes.filter(({ title }) => holds(title, wanted)).map(({ id }) => id));
  const components = await readAll<SearchedComponent & { note_id: string; title: string }>(
    store,
    sql`SELECT id, note_id, title, updated_hlc, octet_length(content_text) AS length
      FROM note_components WHERE ${activeContentRowSql()}`,
  );
  const unread = components.filter((component) => {
    if (matching.has(component.note_id)) return false;
    const text = component.length ? keptTextOf(component) : '';
    if (holds(component.title, wanted) || text?.includes(wanted)) matching.add(component.note_id);
    return text === undefined;
  });
  for await (const { component, text } of readTexts(store, unread)) {
    if (text.includes(wanted)) matching.add(component.note_id);
  }
  return notes.filter(({ id }) => matching.has(id));
}

function holds(text: string | null, wanted: string): boolean {
  return text?.toLowerCase().includes(wanted) ?? false;
}
