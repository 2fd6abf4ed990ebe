import { setImmediate as nextTurn } from 'node:timers/promises';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, sql, valuesSql } from '#main/database/store/sql.ts';
import { captureDataStore } from '#main/database/store/swappable-data-store.ts';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import { getNoteComponentPlainText } from '#shared/notes/component-text.ts';
import type { StudyNoteAvailability } from '#shared/study/study-records.ts';
import { AVAILABILITY_BATCH } from './constants.ts';

interface WrittenNote {
  readonly id: string;
  readonly updated_hlc: string;
}

/** By component: whether this state of a written note holds any words. The question is asked with every new note. */
const known = new WeakMap<DataStore, Map<string, { revision: string; hasText: boolean }>>();

/** Which notes a quiz can be made from, and from what of each. Others get their turn all along. */
export async function readNoteAvailability(): Promise<Record<string, StudyNoteAvailability>> {
  const store = captureDataStore();
  const notes: Record<string, StudyNoteAvailability> = {};
  const mark = (noteId: string, source: keyof StudyNoteAvailability) => {
    notes[noteId] ??= { transcript: false, note: false, pdf: false };
    notes[noteId][source] = true;
  };
  for await (const rows of new NoteComponentsRepository(store).getStudySourceRows()) {
    await nextTurn();
    const written = rows.filter(({ component_type }) => component_type === 'meeting_notes');
    const texts = await findTexts(store, written);
    for (const { id, note_id, component_type } of rows) {
      if (component_type === 'slides') mark(note_id, 'pdf');
      else if (component_type === 'transcript') mark(note_id, 'transcript');
      else if (texts.has(id)) mark(note_id, 'note');
    }
  }
  return notes;
}

/** The ids of those that hold more than blanks. */
async function findTexts(store: DataStore, notes: readonly WrittenNote[]): Promise<Set<string>> {
  const seen = known.get(store) ?? new Map<string, { revision: string; hasText: boolean }>();
  known.set(store, seen);
  const unread = notes.filter(({ id, updated_hlc }) => seen.get(id)?.revision !== updated_hlc);
  for (let start = 0; start < unread.length; start += AVAILABILITY_BATCH) {
    const batch = new Map(unread.slice(start, start + AVAILABILITY_BATCH).map((note) => [note.id, note]));
    const rows = await readAll<{ id: string; component_type: string; content_text: string | null }>(
      store,
      sql`SELECT id, component_type, content_text FROM note_components WHERE id IN ${valuesSql(batch.keys())}`,
    );
    for (const row of rows) {
      const revision = batch.get(row.id)?.updated_hlc ?? '';
      seen.set(row.id, { revision, hasText: holdsText(row) });
    }
    await nextTurn();
  }
  return new Set(notes.flatMap(({ id }) => (seen.get(id)?.hasText ? [id] : [])));
}

const LEAF_WITH_TEXT = /"text":"(?:\s|\\[nrt])*[^"\\\s]/;

/** Nearly every note has words in its first line, and needs no reading. */
function holdsText(row: { component_type: string; content_text: string | null }): boolean {
  return LEAF_WITH_TEXT.test(row.content_text ?? '') || getNoteComponentPlainText(row).trim() !== '';
}
