/*
 * Finds notes by a substring, ignoring case, in three steps from cheap to costly: note titles,
 * component titles, then the texts of components whose notes haven't matched yet. The ids found
 * gather in one set, and the notes, already sorted by the first query, are filtered by it at the
 * end, so the order in which matches turn up doesn't matter.
 */
import { setImmediate as letOthersWork } from 'node:timers/promises';
import { activeContentRowSql } from '#main/database/access-filters.ts';
import type { DataStore } from '#main/database/data-store.ts';
import { readAll, sql, valuesSql } from '#main/database/sql.ts';
import { getNoteComponentPlainText } from '#shared/component-text.ts';
import type { LectureNoteSearchResult } from '#shared/lecture-note.ts';
import { FOLDER_COLUMNS, LATEST_CHANGE_FIRST, notesInFoldersSql } from './note-rows.ts';

/** The notes whose title, or any component's title or text, holds the query; the latest changed first. */
export async function searchNotes(store: DataStore, query: string): Promise<LectureNoteSearchResult[]> {
  const wanted = query.trim().toLowerCase();
  // The empty string is part of every text, so a blank query would otherwise match whatever has a
  // title.
  if (!wanted) return [];

  const notes = await readAll<LectureNoteSearchResult>(
    store,
    sql`SELECT note.id, note.folder_id, note.title, note.lecture_date, note.status, note.type, note.created_at,
        note.updated_at, ${FOLDER_COLUMNS}
      ${notesInFoldersSql()} ORDER BY ${LATEST_CHANGE_FIRST}`,
  );
  const matching = new Set(notes.filter(({ title }) => holds(title, wanted)).map(({ id }) => id));
  const components = await readAll<SearchedComponent>(
    store,
    sql`SELECT id, note_id, title, updated_hlc, coalesce(octet_length(content_text), 0) AS length
      FROM note_components WHERE ${activeContentRowSql()}`,
  );
  for (const { note_id, title } of components) if (holds(title, wanted)) matching.add(note_id);

  // So far only sizes were read. Empty components and those of notes found by a title drop out
  // here, before their texts are loaded.
  const searched = components.filter(({ note_id, length }) => length > 0 && !matching.has(note_id));
  for await (const { note_id, text } of readTexts(store, searched)) {
    if (text.includes(wanted)) matching.add(note_id);
  }
  return notes.filter(({ id }) => matching.has(id));
}

interface SearchedComponent {
  id: string;
  note_id: string;
  title: string;
  updated_hlc: string;
  length: number;
}

function holds(text: string | null, wanted: string): boolean {
  return text?.toLowerCase().includes(wanted) ?? false;
}

/** Long texts of many notes don't fit into memory at once. */
const BATCH_LENGTH = 4_000_000;

async function* readTexts(
  store: DataStore,
  components: readonly SearchedComponent[],
): AsyncGenerator<{ note_id: string; text: string }> {
  let batch: SearchedComponent[] = [];
  let length = 0;
  for (const component of components) {
    batch.push(component);
    length += component.length;
    // The size is checked after adding, so a batch may exceed the limit: 3,000,000 and 2,000,000
    // bytes are read together. The last component closes a batch that is still small.
    if (length < BATCH_LENGTH && component !== components.at(-1)) continue;
    const rows = await readAll<{ note_id: string; component_type: string; content_text: string }>(
      store,
      sql`SELECT note_id, component_type, content_text FROM note_components
        WHERE id IN ${valuesSql(batch.map(({ id }) => id))}`,
    );
    for (const row of rows)
      yield { note_id: row.note_id, text: getNoteComponentPlainText(row).toLowerCase() };
    await letOthersWork();
    batch = [];
    length = 0;
  }
}
