import { getMeetingNotesService } from '#main/documents/registry.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { deleteLectureNoteSafely, type SafeDeleteOptions } from '#main/notes/library/safe-delete.ts';

/** For a note that was made for a file and got nothing of it: it goes, unless the user has written in it meanwhile. */
export async function deleteUnwrittenNote(noteId: string, options: SafeDeleteOptions = {}): Promise<void> {
  await getMeetingNotesService().flushNote(noteId);
  const components = await DatabaseService.getInstance().noteComponents.getNoteComponentsByNoteId(noteId);
  if (components.length === 0)
    await deleteLectureNoteSafely(noteId, { ...options, fileDisposition: 'delete' });
}
