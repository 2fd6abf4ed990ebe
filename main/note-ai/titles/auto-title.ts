import { safeBroadcast } from '#bridge/server/events.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { captureDataStore } from '#main/database/store/swappable-data-store.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { saveGeneratedNoteTitleIfUnnamed, watchTitleEdits } from '#main/notes/library/title-editing.ts';
import { isUnnamedNoteTitle } from '#shared/notes/note-title.ts';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { countTranscriptSpeakers } from '#shared/transcript/speakers.ts';
import { generateNoteTitle, titleSourceOf } from './title-generation.ts';

/** Names notes that nobody has named, once what was recorded into them is written down. */

type PendingTitle = Promise<string | null>;

/** Note ids are told apart by their store only. */
const inFlight = new WeakMap<DataStore, Map<string, PendingTitle>>();

export function getInFlightAutoTitles(): Map<string, PendingTitle> {
  const store = captureDataStore();
  const titles = inFlight.get(store) ?? new Map<string, PendingTitle>();
  inFlight.set(store, titles);
  return titles;
}

type ReadEntries = () => readonly TranscriptEntry[] | Promise<readonly TranscriptEntry[]>;

/** Joins a generation that is under way for the note. Whoever asks from now on finds it among those in flight. */
export function autoGenerateNoteTitle(noteId: string, readEntries: ReadEntries): PendingTitle {
  const titles = getInFlightAutoTitles();
  const pending = titles.get(noteId);
  if (pending) return pending;
  const generation = generateAndSaveAutoTitle(noteId, readEntries).finally(() => {
    if (titles.get(noteId) === generation) titles.delete(noteId);
  });
  titles.set(noteId, generation);
  return generation;
}

/** Null when the note has, or gets, a title from the user. */
export async function generateAndSaveAutoTitle(noteId: string, readEntries: ReadEntries): PendingTitle {
  const wasTouched = watchTitleEdits(noteId);
  if (wasTouched()) return null;
  const note = await DatabaseService.getInstance().lectureNotes.getLectureNoteById(noteId);
  if (!note || !isUnnamedNoteTitle(note.title) || wasTouched()) return null;

  const entries = await readEntries();
  const sourceText = titleSourceOf(entries);
  if (!sourceText) return null;
  const title = await generateNoteTitle(sourceText, noteId, {
    quotaHandling: 'silent',
    speakerCount: countTranscriptSpeakers(entries),
  });
  if (!title || (await saveGeneratedNoteTitleIfUnnamed(noteId, title)) !== 'saved') return null;
  const accountId = getAccountOperationContext()?.accountId ?? null;
  safeBroadcast('lectureNotes:titleUpdated', { accountId, noteId, title });
  console.log(`[AutoTitle] Generated title for note ${noteId}`);
  return title;
}
