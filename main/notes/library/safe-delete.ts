import { assertNoteWorkNotReserved } from '#main/accounts/stores/transfer-reservations.ts';
import { acquireNoteWork } from '#main/database/note-work.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { DatabaseService } from '../database-service.ts';
import type { FileDisposalOptions } from '../files/file-disposal.ts';
import { collectFolderContents } from './folder-notes.ts';

/**
 * Deletes notes that nobody is working on: a recording or a transcription would go on into a note that is gone. Fails
 * with "note_work_active" or "transfer_in_progress".
 */

export interface SafeDeleteOptions extends FileDisposalOptions {
  /** For work that gives up the note it holds itself. */
  readonly ownsNoteWork?: boolean;
}

export function deleteLectureNoteSafely(noteId: string, options: SafeDeleteOptions = {}): Promise<boolean> {
  return whileNobodyWorks([noteId], options, () =>
    DatabaseService.getInstance().lectureNotes.deleteLectureNote(noteId, options),
  );
}

export async function deleteFolderSafely(
  folderId: string,
  options: FileDisposalOptions = {},
): Promise<boolean> {
  const { noteIds } = await collectFolderContents(folderId);
  return whileNobodyWorks(noteIds, options, () =>
    DatabaseService.getInstance().folders.deleteFolder(folderId, options),
  );
}

async function whileNobodyWorks(
  noteIds: readonly string[],
  { ownsNoteWork }: SafeDeleteOptions,
  remove: () => Promise<boolean>,
): Promise<boolean> {
  const accountId = getAccountOperationContext()?.accountId;
  const release = ownsNoteWork ? () => {} : acquireNoteWork(accountId, noteIds, 'move');
  try {
    for (const id of noteIds) await assertNoteWorkNotReserved(id);
    return await remove();
  } finally {
    release();
  }
}
