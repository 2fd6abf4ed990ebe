/*
 * Answers the bridge's noteTrash requests by looking up the trash root anew on each call and
 * handing it to the functions that list, restore or delete entries.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { CodedError } from '#shared/coded-error.ts';
import { deleteTrashEntry, getNoteTrashRoot, listNoteTrash } from './note-trash-entries.ts';
import { restoreNoteFromTrash } from './note-trash-restore.ts';

export function setupNoteTrashHandlers(): void {
  createDomainHandlers('noteTrash', {
    list: () => {
      const trashRoot = getNoteTrashRoot();
      return trashRoot ? listNoteTrash(trashRoot) : [];
    },
    restore: (_caller, entryId) => restoreNoteFromTrash(requireTrashRoot(), entryId),
    deletePermanently: (_caller, entryId) => deleteTrashEntry(requireTrashRoot(), entryId),
  });
}

/**
 * An absent root is an empty list to a reader, but restoring or deleting then fails with
 * note_trash_unavailable.
 */
function requireTrashRoot(): string {
  const trashRoot = getNoteTrashRoot();
  if (!trashRoot) throw new CodedError('note_trash_unavailable');
  return trashRoot;
}
