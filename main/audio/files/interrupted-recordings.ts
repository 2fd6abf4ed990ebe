import { existsSync } from 'node:fs';
import { readdir, readFile, rm, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { getStoragePath } from '#main/database/paths.ts';
import { readFirst, sql } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { replaceFile } from '#main/foundation/files/replace-file.ts';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import { refreshFileArtifactsAfterWrite } from '#main/notes/files/file-artifacts.ts';
import { disposeFile } from '#main/notes/files/file-disposal.ts';
import { FileMetadataRepository } from '#main/notes/files/file-metadata-repository.ts';
import { ensureRecordingComponent } from './recording-file.ts';

/**
 * A mark beside each recording that is being written. One that is still there at a start tells of a crash: the sound is
 * in the file, but the note may not know the file yet, or knows it as it was before.
 */
const MARK = '.recording';
const beingWritten = new Set<string>();

/** The result takes the mark away; with `isOwed` the next start gives the note its recording. */
export function markRecording(noteId: string, filePath: string): (isOwed?: boolean) => void {
  const mark = filePath + MARK;
  beingWritten.add(mark);
  try {
    replaceFile(mark, noteId);
  } catch (error) {
    // The disk may be full; it may have room again before the recording ends.
    console.error('[Recording] A crash would be noticed late:', error);
  }
  return (isOwed = false) => {
    beingWritten.delete(mark);
    if (isOwed) return;
    rm(mark, { force: true }).catch((error) => console.error('[Recording] A mark stays:', mark, error));
  };
}

export async function finishInterruptedRecordings(): Promise<void> {
  const folder = getStoragePath('recordings');
  const names = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith(MARK));
  for (const mark of names.map((name) => join(folder, name))) {
    if (beingWritten.has(mark)) continue;
    const filePath = mark.slice(0, -MARK.length);
    try {
      if (existsSync(filePath)) await finishRecording(await readFile(mark, 'utf8'), filePath);
      await rm(mark, { force: true });
    } catch (error) {
      console.error('[Recording] An interrupted recording stays as it is:', filePath, error);
    }
  }
}

async function finishRecording(noteId: string, filePath: string): Promise<void> {
  if ((await stat(filePath)).size === 0) {
    await removeEmptyRecording(noteId, filePath);
  } else if (await new FileMetadataRepository().getFileByPath(filePath)) {
    await refreshFileArtifactsAfterWrite(filePath);
  } else if (await isDeleted(noteId)) {
    // It goes with its note, as it would have without the crash.
    await disposeFile(filePath, 'trash');
  } else {
    const recording = { filePath, fileName: basename(filePath), isAppending: false };
    if (!(await ensureRecordingComponent(noteId, recording))) throw new Error('The note doesn’t take it');
  }
  console.log('[Recording] Finished after a crash:', filePath);
}

async function removeEmptyRecording(noteId: string, filePath: string): Promise<void> {
  const components = new NoteComponentsRepository();
  for (const { id, file } of await components.getNoteComponentsByNoteId(noteId)) {
    if (file?.file_path === filePath) await components.deleteNoteComponent(id, { fileDisposition: 'delete' });
  }
  await rm(filePath, { force: true });
}

async function isDeleted(noteId: string): Promise<boolean> {
  const note = await readFirst<{ deleted_at: string | null }>(
    getDataStore(),
    sql`SELECT deleted_at FROM lecture_notes WHERE id = ${noteId}`,
  );
  return Boolean(note?.deleted_at);
}
