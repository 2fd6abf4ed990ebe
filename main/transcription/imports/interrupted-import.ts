import { mkdir, readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { safeBroadcast } from '#bridge/server/events.ts';
import { findCanonicalRecordingFile, readRecordingDurationMs } from '#main/audio/files/recording-file.ts';
import { getStoragePath } from '#main/database/paths.ts';
import { replaceFile } from '#main/foundation/files/replace-file.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { recordTranscriptGap } from '#main/notes/transcripts/transcript-gaps.ts';
import { getExistingEntries } from '#main/notes/transcripts/transcript-store.ts';
import { rememberFirstPart } from './first-parts.ts';
import { deleteUnwrittenNote } from './unwritten-note.ts';

/**
 * A mark for each file that is being written into a note. One that is still there at a start tells of a crash: the note
 * has a part of the sound, or none, and no text of it.
 */
interface Mark {
  noteId: string;
  fileName: string;
  fileSize: number;
  isNewNote: boolean;
  /** Where it begins on the note's audio timeline. */
  startMs: number;
  /** What the note had before. */
  lines: number;
  language: string;
}

/** Of a file that still waits for its turn. */
type WaitingMark = Pick<Mark, 'fileName'> & { noteId?: undefined };

const marksFolder = () => getStoragePath('unfinished-imports');
const running = new Set<string>();

/** Takes the mark away, or leaves one for a file of which the note has nothing: the next start tells of it. */
type EndMark = (isLeftOut?: boolean) => Promise<void>;

export function markImport(file: Omit<Mark, 'lines'>): Promise<EndMark> {
  return writeMark(file.fileName, async () => ({
    ...file,
    lines: (await getExistingEntries(file.noteId)).length,
  }));
}

export function markWaitingFile(fileName: string): Promise<EndMark> {
  return writeMark(fileName, async () => ({ fileName }));
}

async function writeMark(fileName: string, describe: () => Promise<Mark | WaitingMark>): Promise<EndMark> {
  const path = join(marksFolder(), createUuidV7());
  running.add(path);
  try {
    const mark = await describe();
    await mkdir(marksFolder(), { recursive: true });
    replaceFile(path, JSON.stringify(mark));
  } catch (error) {
    console.warn('[Transcription IPC] A crash during this import would not be noticed:', error);
  }
  return async (isLeftOut = false) => {
    try {
      if (isLeftOut) replaceFile(path, JSON.stringify({ fileName } satisfies WaitingMark));
      else await rm(path, { force: true });
    } catch (error) {
      console.warn('[Transcription IPC] The mark of an import stays as it was:', error);
    }
    running.delete(path);
  };
}

/** The names of the files that have to be imported again; of those in `kept` the first part stays where it is. */
export async function finishInterruptedImports(): Promise<{ names: string[]; kept: string[] }> {
  const names: string[] = [];
  const kept: string[] = [];
  // In the order in which they were chosen.
  for (const name of (await readdir(marksFolder()).catch(() => [])).sort()) {
    const path = join(marksFolder(), name);
    if (running.has(path)) continue;
    try {
      const mark: Mark | WaitingMark = JSON.parse(await readFile(path, 'utf8'));
      const left = mark.noteId === undefined ? 'nothing' : await finishImport(mark);
      if (left !== null) names.push(mark.fileName);
      if (left === 'part' && !(mark as Mark).isNewNote) kept.push(mark.fileName);
    } catch (error) {
      console.error('[Transcription IPC] An interrupted import stays as it is:', error);
    }
    await rm(path, { force: true });
  }
  return { names, kept };
}

/** What the note has of the file; null where all was written, or the note is gone. */
async function finishImport(mark: Mark): Promise<'part' | 'nothing' | null> {
  const { noteId, isNewNote, startMs, lines, language } = mark;
  if (!(await DatabaseService.getInstance().lectureNotes.getLectureNoteById(noteId))) return null;
  if ((await getExistingEntries(noteId)).length > lines) return null;
  const filePath = await findCanonicalRecordingFile(noteId);
  const endMs = filePath && (await readRecordingDurationMs(filePath));
  if (endMs) {
    const gap = { sessionId: null, wallClockBaseMs: null, wait: null };
    await recordTranscriptGap({ ...gap, noteId, startMs, endMs, language });
    safeBroadcast('transcriptGaps:changed', { noteId });
    if (isNewNote) await rememberFirstPart(noteId, mark);
    return 'part';
  }
  if (isNewNote) await deleteUnwrittenNote(noteId);
  return 'nothing';
}
