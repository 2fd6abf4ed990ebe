import { readAll, readFirst, sql } from '#main/database/sql.ts';
import { getDataStore } from '#main/database/swappable-data-store.ts';

/** Spans of a recording that still have to be transcribed. A store gets their table with its first one. */
export async function listTranscriptGapNoteIds(): Promise<string[]> {
  const store = getDataStore();
  const table = await readFirst(
    store,
    sql`SELECT 1 FROM sqlite_schema WHERE type = 'table' AND name = 'transcript_gaps'`,
  );
  if (!table) return [];
  const notes = await readAll<{ note_id: string }>(store, sql`SELECT DISTINCT note_id FROM transcript_gaps`);
  return notes.map((note) => note.note_id);
}
