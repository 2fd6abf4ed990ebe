import { createHash } from 'node:crypto';
import { mkdir, readdir, readFile, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { findCanonicalRecordingFile } from '#main/audio/files/recording-file.ts';
import { activeRowSql } from '#main/database/access-filters.ts';
import { getStoragePath } from '#main/database/paths.ts';
import { readAll, sql } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { replaceFile } from '#main/foundation/files/replace-file.ts';
import { deleteLectureNoteSafely } from '#main/notes/library/safe-delete.ts';
import { Emitter } from '#shared/emitter.ts';

/**
 * A note that was made for a file has only its first part when the import was interrupted. Once the file has been
 * imported again that note is of no use, unless somebody has done something with it.
 */
interface FirstPart {
  fileName: string;
  fileSize: number;
  /** Tells whether the note is still as the import left it. */
  content: string | null;
}

/** The first part of this file stays in a note of its own, beside the whole of it. */
export const firstParts = new Emitter<{ kept: string }>();

const folder = () => getStoragePath('interrupted-imports');

async function read(noteId: string): Promise<FirstPart | null> {
  const text = await readFile(join(folder(), noteId), 'utf8').catch(() => null);
  return text === null ? null : JSON.parse(text);
}

export async function rememberFirstPart(
  noteId: string,
  { fileName, fileSize }: Pick<FirstPart, 'fileName' | 'fileSize'>,
): Promise<void> {
  const part: FirstPart = { fileName, fileSize, content: await contentOf(noteId) };
  await mkdir(folder(), { recursive: true });
  replaceFile(join(folder(), noteId), JSON.stringify(part));
}

/** For what Orvo writes into notes by itself: it isn't the user's work. */
export async function whileUntouched<T>(noteId: string, write: () => Promise<T>): Promise<T> {
  const part = await read(noteId);
  const isUntouched = part !== null && part.content === (await contentOf(noteId));
  const result = await write();
  if (isUntouched) await rememberFirstPart(noteId, part);
  return result;
}

/** All of the file is in a note now. */
export async function removeFirstParts(
  wholeNoteId: string,
  { fileName, fileSize }: Pick<FirstPart, 'fileName' | 'fileSize'>,
): Promise<void> {
  for (const noteId of await readdir(folder()).catch(() => [])) {
    const part = await read(noteId);
    if (part?.fileName !== fileName || part.fileSize !== fileSize) continue;
    const content = await contentOf(noteId);
    const isOfNoUse = noteId !== wholeNoteId && part.content === content;
    const isGone =
      content === null ||
      (isOfNoUse && (await deleteLectureNoteSafely(noteId, { fileDisposition: 'trash' }).catch(() => false)));
    if (!isGone) firstParts.emit('kept', fileName);
    await rm(join(folder(), noteId), { force: true });
  }
}

/** Null when the note is gone. */
async function contentOf(noteId: string): Promise<string | null> {
  const store = getDataStore();
  const [note] = await readAll(
    store,
    sql`SELECT title, folder_id, channel_id, lecture_date, is_favorite FROM lecture_notes
      WHERE id = ${noteId} AND ${activeRowSql()}`,
  );
  if (!note) return null;
  // What is known of a recording beside its sound changes by itself.
  const components = await readAll(
    store,
    sql`SELECT id, title, content_text, metadata FROM note_components
      WHERE note_id = ${noteId} AND component_type <> 'recording' AND ${activeRowSql()} ORDER BY id`,
  );
  const chats = await readAll(store, sql`SELECT id FROM chat_sessions WHERE note_id = ${noteId} ORDER BY id`);
  const recording = await findCanonicalRecordingFile(noteId);
  const content = [note, components, chats, recording && (await stat(recording)).size];
  return createHash('sha256').update(JSON.stringify(content)).digest('hex');
}
