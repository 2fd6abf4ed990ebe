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

/** The user's own note that has what the cloud never got of one that is gone. */
interface KeptPart {
  readonly noteId: string;
  /** Of its components. */
  readonly types: ReadonlySet<string>;
}

const keptParts = new Map<string, KeptPart>();

/** A recording that still runs goes on there: it has begun with the same file and the same lines. */
export function rememberKeptPart(lostNoteId: string, part: KeptPart): void {
  keptParts.set(lostNoteId, part);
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
    const kept = keptParts.get(session.noteId);
    const noteId = kept && (await isThere(kept.noteId)) ? kept.noteId : await createNote(session.sharedNote);
    const hasPart = (type: string) => noteId === kept?.noteId && kept.types.has(type);
    console.warn(`[Orchestrator] Note ${session.noteId} is gone; its recording goes into ${noteId}`);
    session.noteId = noteId;
    session.hasLostNote = true;
    if (hasPart('recording')) takenAlong.add(session);
    session.transcript?.moveTo(noteId, { isWritten: hasPart('transcript') });
  } catch (error) {
    console.error('[Orchestrator] The recording of a note that is gone has no other note:', error);
  }
}

async function createNote({ title }: SharedNote): Promise<string> {
  const note = { title, lecture_date: getLocalDateString() };
  return (await new LectureNotesRepository().createLectureNote(note)).id;
}

const takenAlong = new WeakSet<RecordingSession>();

/** Once the file is closed. What others recorded into it before stays behind. */
export async function takeSoundAlong(
  session: RecordingSession,
  recording: RecordingFileResult,
): Promise<void> {
  if (!session.hasLostNote || takenAlong.has(session)) return;
  takenAlong.add(session);
  await takeRecordingAlong(session.noteId, recording, session.appendOffsetMs);
}

function isThere(noteId: string): Promise<boolean> {
  return assertNoteAccessible(noteId).then(
    () => true,
    (error) => !hasCode(error, 'note_access_revoked'),
  );
}
