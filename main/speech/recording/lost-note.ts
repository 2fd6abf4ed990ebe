import type { RecordingFileResult } from '#main/audio/encoding/live-encoder.ts';
import { takeRecordingAlong } from '#main/audio/files/recording-file.ts';
import { assertNoteAccessible } from '#main/database/access-filters.ts';
import { readFirst, sql } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { LectureNotesRepository } from '#main/notes/library/lecture-notes-repository.ts';
import { hasCode } from '#shared/coded-error.ts';
import { getLocalDateString } from '#shared/texts/dates.ts';
import type { RecordingSession } from './recording-session.ts';

/**
 * A note of a channel may go while somebody records into it: a colleague deletes it, or the channel is closed to the user.
 * What was said then goes into a new note of the user's own.
 */
export interface SharedNote {
  readonly title: string | null;
}

/** Null for a personal note: nobody but its owner takes it away. */
export async function readSharedNote(noteId: string): Promise<SharedNote | null> {
  const note = await readFirst<{ title: string | null; channel_id: string | null }>(
    getDataStore(),
    sql`SELECT title, channel_id FROM lecture_notes WHERE id = ${noteId}`,
  );
  return note?.channel_id ? { title: note.title } : null;
}

/** Before the last lines are written. Never fails. */
export async function leaveLostNote(session: RecordingSession): Promise<void> {
  try {
    if (!session.sharedNote || (await isThere(session.noteId))) return;
    const { title } = session.sharedNote;
    const note = await new LectureNotesRepository().createLectureNote({
      title,
      lecture_date: getLocalDateString(),
    });
    console.warn(`[Orchestrator] Note ${session.noteId} is gone; its recording goes into ${note.id}`);
    session.noteId = note.id;
    session.hasLostNote = true;
    session.transcript?.moveTo(note.id);
  } catch (error) {
    console.error('[Orchestrator] The recording of a note that is gone has no other note:', error);
  }
}

const kept = new WeakSet<RecordingSession>();

/** Once the file is closed. What others recorded into it before stays behind. */
export async function takeSoundAlong(
  session: RecordingSession,
  recording: RecordingFileResult,
): Promise<void> {
  if (!session.hasLostNote || kept.has(session)) return;
  kept.add(session);
  await takeRecordingAlong(session.noteId, recording, session.appendOffsetMs);
}

function isThere(noteId: string): Promise<boolean> {
  return assertNoteAccessible(noteId).then(
    () => true,
    (error) => !hasCode(error, 'note_access_revoked'),
  );
}
