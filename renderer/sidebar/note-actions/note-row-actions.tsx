/*
 * Gathers what can be done to a note from its row: generating a title, sharing, renaming, changing
 * the date, moving and deleting. Renaming and moving write through the account's data API at once
 * and then reload the sidebar tree. Changing the date and deleting first store a target in state,
 * which opens the matching dialog in `dialogs`; without that element drawn, those two calls show
 * nothing. Failures of renaming, moving and deleting are logged and shown as toasts here, so
 * callers needn't catch them.
 */
import { lazy, type ReactNode, Suspense, useCallback, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { flushAllPendingSaves } from '#renderer/documents/pending-saves.ts';
import { trackProductEvent } from '#renderer/foundation/analytics.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import type { NoteNode } from '#renderer/notes/tree-model.ts';
import { type ShareNote, useShareNote } from '#renderer/sharing/share-note.tsx';
import { DeleteNoteDialog } from './delete-note-dialog.tsx';
import { useGenerateTitle } from './use-generate-title.ts';
import { useLeaveDeletedNotes } from './use-leave-deleted-notes.ts';

/** Fetched when a date is first changed: the calendar is large, and the window opens sooner without it. */
const NoteModalForPlatform = lazy(async () => ({
  default: (await import('./change-date-dialog.tsx')).NoteModalForPlatform,
}));

/** Each acts in the account it is given, else in the one whose notes are shown around it. */
export interface NoteRowActions {
  generateTitle(noteId: string, accountId?: AccountId): Promise<void>;
  shareNote: ShareNote['openShareDialog'];
  /** The title is trimmed and differs from the present one. */
  renameNote(node: Pick<NoteNode, 'originalId' | 'accountId'>, title: string): Promise<void>;
  changeDate(noteId: string, currentDate: string, accountId?: AccountId): void;
  /** Null: out of all folders. */
  moveNote(noteId: string, folderId: string | null, accountId?: AccountId): Promise<void>;
  /** Asks first. */
  deleteNote(noteId: string, accountId?: AccountId): void;
  /** Drawn once by the caller. */
  dialogs: ReactNode;
}

/**
 * The account is settled when the action is chosen and kept with the id. If another account is
 * shown while a dialog is open, the dialog still acts on the note it was opened for.
 */
interface Target {
  noteId: string;
  accountId: AccountId;
}

export function useNoteRowActions(): NoteRowActions {
  const { t } = useTranslation('sidebar');
  const sidebar = useSidebar();
  const { refreshTreeData } = sidebar;
  const shownAccountId = sidebar.accountId;
  const leaveDeletedNotes = useLeaveDeletedNotes();
  const { openShareDialog, ShareDialog } = useShareNote();
  // Non-null means the date window is open. The whole object is spread into that window as its
  // props, so its field names have to match them.
  const [dating, setDating] = useState<(Target & { currentDate: string }) | null>(null);
  const [deleting, setDeleting] = useState<Target | null>(null);

  // An absent account falls back to the shown one. The promise resolves after a failure too, so a
  // caller can't tell from it whether the new name was saved.
  const renameNote = useCallback<NoteRowActions['renameNote']>(
    async ({ originalId: noteId, accountId = shownAccountId }, title) => {
      try {
        const note = await getAccountDataApi(accountId).lectureNotes.update(noteId, { title });
        // An update without a note in answer doesn't reject by itself; throwing brings it to the
        // same log and toast as a real error.
        if (!note) throw new Error('The note is gone');
        await refreshTreeData();
        // Not awaited: the rename is finished without it.
        void trackProductEvent('note_renamed', { note_id: noteId });
      } catch (error) {
        console.error(`Failed to rename note ${noteId}:`, error);
        showErrorToast(t('updateNoteError'));
      }
    },
    [t, shownAccountId, refreshTreeData],
  );

  const moveNote = useCallback(
    async (noteId: string, folderId: string | null, accountId: AccountId = shownAccountId) => {
      try {
        const note = await getAccountDataApi(accountId).lectureNotes.move(noteId, folderId);
        // As with renaming, an empty answer counts as a failure, and the tree isn't reloaded.
        if (!note) throw new Error('The move was refused');
        await refreshTreeData();
      } catch (error) {
        console.error(`Failed to move note ${noteId}:`, error);
        showErrorToast(t('moveNoteError'));
      }
    },
    [t, shownAccountId, refreshTreeData],
  );

  // Runs when the user confirms. The order matters: pending saves first, then the deletion, then
  // leaving the note, then the tree. If the saves fail, the note isn't deleted.
  const confirmDelete = async () => {
    if (!deleting) return;
    // Copied out before the state is cleared. Clearing it closes the dialog at once, while the
    // work below goes on with the copy.
    const { noteId, accountId } = deleting;
    setDeleting(null);
    try {
      // What was written and drawn a moment ago goes into the trash with the note.
      await flushAllPendingSaves();
      const isDeleted = await getAccountDataApi(accountId).lectureNotes.delete(noteId);
      if (!isDeleted) throw new Error('The note was not deleted');
      leaveDeletedNotes([noteId], accountId);
      await refreshTreeData();
    } catch (error) {
      console.error(t('deleteNoteError'), error);
      showErrorToast(t('deleteNoteError'));
    }
  };

  // The object is new on every render, so effects should depend on a single function of it. Hooks
  // are called inside it, so no early return may be put above.
  return {
    generateTitle: useGenerateTitle(),
    shareNote: openShareDialog,
    renameNote,
    changeDate: useCallback(
      (noteId, currentDate, accountId = shownAccountId) => setDating({ noteId, currentDate, accountId }),
      [shownAccountId],
    ),
    moveNote,
    deleteNote: useCallback(
      (noteId, accountId = shownAccountId) => setDeleting({ noteId, accountId }),
      [shownAccountId],
    ),
    dialogs: (
      <>
        {ShareDialog}
        <DeleteNoteDialog
          open={deleting !== null}
          onOpenChange={(open) => !open && setDeleting(null)}
          onConfirm={confirmDelete}
        />
        {dating && (
          <Suspense>
            <NoteModalForPlatform {...dating} mode="editDate" isOpen onClose={() => setDating(null)} />
          </Suspense>
        )}
      </>
    ),
  };
}
