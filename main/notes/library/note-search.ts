/*
 * Finds the notes that hold a query by collecting their ids in a set: first from note titles, then
 * from the texts and titles of components. One last query fetches and orders those notes, so a
 * note that matches in several places comes back once. Query and texts are folded by the same
 * function, without which they would not compare.
 */
import { activeContentRowSql } from '#main/database/access-filters.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readPages } from '#main/database/store/read-pages.ts';
import { sql, valuesSql } from '#main/database/store/sql.ts';
import { getNoteComponentPlainText } from '#shared/notes/component-text.ts';
import type { LectureNoteSearchResult } from '#shared/notes/lecture-note.ts';
import { foldSearchText } from '#shared/texts/folded-text.ts';
import { FOLDER_COLUMNS, LATEST_CHANGE_FIRST, notesInFoldersSql, readNotes } from './note-rows.ts';
import { type SearchedComponent, SearchedTexts } from './searched-texts.ts';

/**
 * Lives as long as the module, so that one search can use the texts that an earlier one read.
 */
const plainTexts = new SearchedTexts((component) => foldSearchText(getNoteComponentPlainText(component)));

/** The notes whose title, or any component's title or text, holds the query; the latest changed first. */
export async function searchNotes(store: DataStore, query: string): Promise<LectureNoteSearchResult[]> {
  const wanted = foldSearchText(query.trim());
  // An empty text is contained in every other, so a blank query would match all notes.
  if (!wanted) return [];

  const matching = new Set<string>();
  const titles = sql`SELECT id, title FROM lecture_notes WHERE ${activeContentRowSql()}`;
  for await (const page of readPages<{ id: string; title: string | null }>(store, titles)) {
    for (const { id, title } of page) if (holds(title, wanted)) matching.add(id);
  }
  // Holds the length of each text but not the text itself; `find` reads the texts that it doesn't
  // have yet.
  const components: (SearchedComponent & { note_id: string; title: string })[] = [];
  const all = sql`SELECT id, note_id, title, updated_hlc, octet_length(content_text) AS length
    FROM note_components WHERE ${activeContentRowSql()}`;
  for await (const page of readPages<(typeof components)[number]>(store, all)) components.push(...page);
  const found = new Set<string>();
  await plainTexts.find(store, components, [wanted], (id) => found.add(id));
  for (const { id, note_id, title } of components) {
    if (found.has(id) || holds(title, wanted)) matching.add(note_id);
  }
  // Most searches find little: only that is put in order.
  return readNotes<LectureNoteSearchResult>(
    store,
    sql`SELECT note.id, note.folder_id, note.title, note.lecture_date, note.status, note.type, note.created_at,
        note.updated_at, ${FOLDER_COLUMNS}
      ${notesInFoldersSql()} AND note.id IN ${valuesSql(matching)} ORDER BY ${LATEST_CHANGE_FIRST}`,
  );
}

function holds(text: string | null, wanted: string): boolean {
  return text !== null && foldSearchText(text).includes(wanted);
}
