/*
 * Finds the notes that are empty in the account shown in the sidebar and lets the user open one of
 * them or delete the whole list. A hook holds the open state and hands out an opener together with
 * the dialog element. While the dialog is open, a query loads the candidates, and they feed the
 * rows, the count and the delete button. Deletion passes through a second, confirming dialog, then
 * leaves the deleted notes, reloads the sidebar tree and either closes or loads the list again,
 * depending on whether some notes failed.
 */
import { useQuery } from '@tanstack/react-query';
import { FileText, FileX, LoaderCircle, Trash2 } from 'lucide-react';
import { type ReactNode, useCallback, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { accountRead } from '#renderer/foundation/reads/reads.ts';
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '#renderer/kit/alert-dialog.tsx';
import { Button } from '#renderer/kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { showErrorToast, showSuccessToast } from '#renderer/kit/toast.tsx';
import { useNote } from '#renderer/notes/note-provider.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import type { EmptyNoteCleanupCandidate } from '#shared/notes/lecture-note.ts';
import { getNoteDisplayName } from '#shared/notes/note-title.ts';
import { formatDateFull } from '#shared/texts/dates.ts';
import { useLeaveDeletedNotes } from './use-leave-deleted-notes.ts';

/**
 * The open state lives here rather than in the dialog, so a menu entry can open a window that is
 * drawn elsewhere in the caller's tree. The opener keeps its identity between renders, while the
 * element is made anew on every render with the current state.
 */
export function useEmptyNotesCleanupDialog(): {
  openEmptyNotesCleanupDialog: () => void;
  /** Drawn once by the caller. */
  EmptyNotesCleanupDialog: ReactNode;
} {
  const [open, setOpen] = useState(false);
  return {
    openEmptyNotesCleanupDialog: useCallback(() => setOpen(true), []),
    EmptyNotesCleanupDialog: <EmptyNotesCleanupDialog open={open} onOpenChange={setOpen} />,
  };
}

/**
 * One shared array stands in while there is no data, so the fallback isn't a new array on each
 * render.
 */
const NO_NOTES: EmptyNoteCleanupCandidate[] = [];

/**
 * Builds the query options for one account. The dialog spreads them into useQuery and adds its own
 * `enabled`, which ties the loading to the window being open.
 */
const emptyNotesRead = (accountId: AccountId) =>
  accountRead(accountId, {
    key: ['emptyNotes'],
    tables: ['lecture_notes', 'note_components', 'folders'],
    read: ({ lectureNotes }) => lectureNotes.getEmptyCleanupCandidates(),
    failure: '[EmptyNotesCleanupDialog] Failed to load notes:',
  });

/** Lists the empty notes of the account whose notes are shown around it, and deletes them all. */
export function EmptyNotesCleanupDialog({
  open,
  onOpenChange,
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}) {
  const { t } = useTranslation('sidebar');
  const { accountId, refreshTreeData } = useSidebar();
  const { lectureNotes } = useAccountDataApi(accountId);
  const { selectNote } = useNote();
  const leaveDeletedNotes = useLeaveDeletedNotes();
  // Nothing is fetched until the dialog opens. `isPending` holds while there is neither data nor
  // an error, so a later refetch keeps the present rows instead of bringing the loading notice
  // back. After a failed first load the count is 0, which keeps the delete button disabled.
  const {
    data: candidates = NO_NOTES,
    error,
    isPending: isLoading,
    refetch,
  } = useQuery({ ...emptyNotesRead(accountId), enabled: open });
  const [isDeleting, setIsDeleting] = useState(false);
  // Separate from `open`: the confirmation lies over the list, and cancelling it leads back to the
  // list.
  const [isConfirming, setIsConfirming] = useState(false);
  const count = candidates.length;

  // In an effect, so a failed load is told once for its error and not again with every render.
  useEffect(() => {
    if (error) showErrorToast(t('emptyNotesCleanupLoadError'));
  }, [error, t]);
  // The confirmation is dropped with the dialog, or it would stand there at once the next time the
  // list is opened.
  useEffect(() => {
    if (!open) setIsConfirming(false);
  }, [open]);

  // Deletion can succeed in part. With 5 candidates, of which 3 are deleted and 2 fail, the user
  // gets a success toast for 3 and an error toast, and the dialog stays open with a fresh list.
  // With no failures it closes.
  const deleteAll = async () => {
    // The buttons are disabled in these cases too; the check here keeps an empty list or a run
    // under way from sending a request whatever the caller does.
    if (count === 0 || isDeleting) return;
    setIsDeleting(true);
    try {
      // Sends the ids of the listed notes, not a request for whatever is empty by now: only what
      // the user could see in the list is asked to be deleted.
      const { deletedIds, failedIds } = await lectureNotes.deleteEmpty(candidates.map(({ id }) => id));
      // Comes before the tree is reloaded, so the open note is left before its row goes.
      leaveDeletedNotes(deletedIds, accountId);
      await refreshTreeData();
      if (deletedIds.length > 0) {
        showSuccessToast(t('emptyNotesCleanupDeletedToast', { count: deletedIds.length }));
      }
      if (failedIds.length > 0) {
        showErrorToast(t('emptyNotesCleanupDeleteError'));
        // Awaited before the `finally` below, so the buttons stay disabled until the list has been
        // asked for again.
        await refetch();
      } else {
        onOpenChange(false);
      }
    } catch (error) {
      console.error('[EmptyNotesCleanupDialog] Failed to delete notes:', error);
      showErrorToast(t('emptyNotesCleanupDeleteError'));
    } finally {
      // Runs after success and failure alike. The confirmation was kept open during the work and
      // closes here; after an error the list behind it is still there for another try.
      setIsDeleting(false);
      setIsConfirming(false);
    }
  };

  // The account goes along with the id, since ids may repeat between accounts. The dialog closes
  // so that the note can be seen.
  const openNote = (noteId: string) => {
    selectNote(noteId, accountId);
    onOpenChange(false);
  };

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="flex max-h-[min(76vh,560px)] flex-col gap-0 overflow-hidden p-0">
        <DialogHeader className="p-6 pr-12 pb-4">
          <DialogTitle>{t('emptyNotesCleanupTitle')}</DialogTitle>
          <DialogDescription>{t('emptyNotesCleanupDescription')}</DialogDescription>
        </DialogHeader>
        <div className="min-h-40 flex-1 overflow-y-auto border-y px-3 py-2" aria-busy={isLoading}>
          {isLoading ? (
            <Notice icon={<LoaderCircle className="size-5 animate-spin" aria-hidden />}>
              {t('emptyNotesCleanupLoading')}
            </Notice>
          ) : count === 0 ? (
            <Notice icon={<FileX className="size-5" aria-hidden />}>{t('emptyNotesCleanupEmpty')}</Notice>
          ) : (
            <ul>
              {candidates.map((note) => (
                <li key={note.id}>
                  <CandidateRow note={note} onOpen={() => openNote(note.id)} />
                </li>
              ))}
            </ul>
          )}
        </div>
        <div className="flex items-center justify-between gap-4 px-6 py-4">
          <span className="text-muted-foreground text-sm tabular-nums">
            {t('emptyNotesCleanupCount', { count })}
          </span>
          <Button
            variant="destructive"
            disabled={isLoading || isDeleting || count === 0}
            onClick={() => setIsConfirming(true)}
          >
            {isDeleting ? <LoaderCircle className="animate-spin" aria-hidden /> : <Trash2 aria-hidden />}
            {t('emptyNotesCleanupDeleteAll')}
          </Button>
        </div>

        <AlertDialog open={isConfirming} onOpenChange={setIsConfirming}>
          <AlertDialogContent>
            <AlertDialogHeader>
              <AlertDialogTitle>{t('emptyNotesCleanupConfirmTitle')}</AlertDialogTitle>
              <AlertDialogDescription>
                {t('emptyNotesCleanupConfirmDescription', { count })}
              </AlertDialogDescription>
            </AlertDialogHeader>
            <AlertDialogFooter>
              <AlertDialogCancel disabled={isDeleting}>{t('emptyNotesCleanupCancel')}</AlertDialogCancel>
              <AlertDialogAction
                variant="destructive"
                disabled={isDeleting}
                onClick={(event) => {
                  // It stays until the notes are gone.
                  event.preventDefault();
                  // The promise can be dropped because deleteAll catches its own failures and
                  // tells the user.
                  void deleteAll();
                }}
              >
                {t('emptyNotesCleanupConfirmAction')}
              </AlertDialogAction>
            </AlertDialogFooter>
          </AlertDialogContent>
        </AlertDialog>
      </DialogContent>
    </Dialog>
  );
}

/**
 * Fills the list area while there are no rows. The status role lets screen readers announce the
 * change from loading to empty.
 */
function Notice({ icon, children }: { icon: ReactNode; children: ReactNode }) {
  return (
    <div
      role="status"
      className="flex min-h-36 flex-col items-center justify-center gap-2 text-muted-foreground text-sm"
    >
      {icon}
      {children}
    </div>
  );
}

/**
 * The whole row is one button that opens the note. A note without a title of its own gets the
 * translated default name, and the folder part is left out when there is no folder name.
 */
function CandidateRow({ note, onOpen }: { note: EmptyNoteCleanupCandidate; onOpen: () => void }) {
  const { t } = useTranslation('modal');
  return (
    <button
      type="button"
      onClick={onOpen}
      className="flex h-9 w-full items-center gap-2 rounded-md px-3 text-left text-sm outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring"
    >
      <FileText className="size-4 shrink-0 text-muted-foreground" aria-hidden />
      <span className="min-w-0 flex-1 truncate">{getNoteDisplayName(note.title, t('titleDefault'))}</span>
      <span className="shrink-0 text-muted-foreground text-xs tabular-nums">
        {formatDateFull(note.lecture_date)}
      </span>
      {note.folder_name && (
        <span className="flex shrink-0 gap-1 text-muted-foreground text-xs">
          ·<span className="max-w-32 truncate">{note.folder_name}</span>
        </span>
      )}
    </button>
  );
}
