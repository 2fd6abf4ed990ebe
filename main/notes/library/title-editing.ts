import { isUnnamedNoteTitle } from '#shared/notes/note-title.ts';
import { DatabaseService } from '../database-service.ts';

/** Titles come from the user and from a language model. What the user types always wins. */

export type TitleSaveOutcome = 'saved' | 'editing' | 'note-not-found' | 'custom-title';

/** The title fields that are open in some window, by note. */
const openEdits = new Map<string, Set<string>>();
/** Rises with every edit that begins. */
const editVersions = new Map<string, number>();
let lastSessionId = 0;

export function beginNoteTitleEditing(noteId: string): string {
  const sessionId = String(++lastSessionId);
  openEdits.set(noteId, (openEdits.get(noteId) ?? new Set()).add(sessionId));
  editVersions.set(noteId, editVersion(noteId) + 1);
  return sessionId;
}

export function endNoteTitleEditing(noteId: string, sessionId: string): void {
  const sessions = openEdits.get(noteId);
  if (!sessions?.delete(sessionId)) {
    throw new Error(`Unknown note title editing session: ${noteId}/${sessionId}`);
  }
  if (sessions.size === 0) openEdits.delete(noteId);
}

const editVersion = (noteId: string) => editVersions.get(noteId) ?? 0;

/** Answers a question: whether the user has opened the title since, or has it open now. */
export function watchTitleEdits(noteId: string): () => boolean {
  const version = editVersion(noteId);
  return () => openEdits.has(noteId) || editVersion(noteId) !== version;
}

export async function saveGeneratedNoteTitleIfUnnamed(
  noteId: string,
  title: string,
): Promise<TitleSaveOutcome> {
  const wasTouched = watchTitleEdits(noteId);
  if (wasTouched()) return 'editing';

  const { lectureNotes } = DatabaseService.getInstance();
  const note = await lectureNotes.getLectureNoteById(noteId);
  if (!note) return 'note-not-found';
  if (!isUnnamedNoteTitle(note.title)) return 'custom-title';
  if (wasTouched()) return 'editing';

  const isSaved = await lectureNotes.compareAndSetLectureNoteTitle(
    noteId,
    note.title,
    title,
    () => !wasTouched(),
  );
  if (wasTouched()) return 'editing';
  return isSaved ? 'saved' : 'custom-title';
}
