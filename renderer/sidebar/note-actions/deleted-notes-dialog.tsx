/*
 * Lists the deleted notes and lets the user restore one or delete it for good. The list is read
 * while the dialog is open, and both actions run through one function that marks a note as busy,
 * reports a failure and reads the list again. Restoring also refreshes the sidebar tree, and
 * permanent deletion asks for confirmation first. Rows hold no state of their own: they get a
 * note, a busy flag and two callbacks.
 */
import { queryOptions, useQuery } from '@tanstack/react-query';
import { LoaderCircle, RotateCcw, Trash2 } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import { useConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import type { NoteTrashItem } from '#shared/notes/lecture-note.ts';
import { getNoteDisplayName } from '#shared/notes/note-title.ts';
import { formatDateFull, getLocalDateString } from '#shared/texts/dates.ts';
import { trashDaysLeft } from '#shared/texts/durations.ts';

const trashRead = queryOptions({
  queryKey: ['noteTrash'],
  queryFn: () => api.noteTrash.list(),
  // Notes also go from it by themselves: each opening looks anew.
  staleTime: 0,
  meta: { failure: 'Failed to list the deleted notes:' },
});

/** The trash of notes: each can come back, or go for good before its time is up. */
export function DeletedNotesDialog({
  open,
  onOpenChange,
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}) {
  const { t } = useTranslation('common');
  const { refreshTreeData } = useSidebar();
  const { confirm, confirmDialog } = useConfirmDialog();
  // A closed dialog does not read by itself; refetch in act still works whatever enabled says.
  const { data, error, refetch } = useQuery({ ...trashRead, enabled: open });
  // Tied to the error, so an ordinary render does not repeat the toast.
  useEffect(() => {
    if (error) showErrorToast(t('noteTrash.failed'));
  }, [error, t]);
  /** Null until they are read. */
  const items = data ?? (error ? [] : null);
  // The id of the note being changed. One busy note disables the buttons of every row, so changes
  // run one at a time.
  const [busyId, setBusyId] = useState<string | null>(null);

  // Runs an action for one note and takes care of the busy mark, errors and the new list, so the
  // callers only supply the call itself. A rejected action ends here and does not reach the
  // caller.
  const act = async (item: NoteTrashItem, action: () => Promise<unknown>) => {
    if (busyId !== null) return;
    setBusyId(item.id);
    try {
      await action();
    } catch (error) {
      console.error(`Failed to change the deleted note ${item.id}:`, error);
      showErrorToast(t('noteTrash.failed'));
    }
    // Runs after a failure too, since the list may no longer match what is stored. By default
    // refetch resolves even when the read fails, so the busy mark is still cleared, and only after
    // the new list has been asked for.
    await refetch();
    setBusyId(null);
  };
  // The tree is refreshed only once the note is back; refreshing earlier could miss it.
  const restore = (item: NoteTrashItem) =>
    act(item, async () => {
      await api.noteTrash.restore(item.id);
      await refreshTreeData();
    });
  // The question comes before act, so no note is marked busy while the user decides, and declining
  // leaves everything as it was.
  const deletePermanently = async (item: NoteTrashItem) => {
    const isWanted = await confirm({
      title: t('noteTrash.deleteConfirmTitle'),
      description: t('noteTrash.deleteConfirmDescription'),
      confirmLabel: t('noteTrash.deletePermanently'),
      variant: 'destructive',
    });
    if (!isWanted) return;
    await act(item, async () => {
      // A false answer is turned into an error, so that act reports it like a rejected call.
      if (!(await api.noteTrash.deletePermanently(item.id))) throw new Error('The note was not deleted');
    });
  };

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="flex max-h-[min(76vh,560px)] max-w-[560px] flex-col gap-0 overflow-hidden p-0">
        <DialogHeader className="p-6 pr-12 pb-4">
          <DialogTitle>{t('noteTrash.title')}</DialogTitle>
          <DialogDescription>{t('noteTrash.description')}</DialogDescription>
        </DialogHeader>
        <div className="min-h-40 flex-1 overflow-y-auto border-t px-3 py-2" aria-busy={items === null}>
          {items === null ? (
            <Notice>
              <LoaderCircle className="size-5 animate-spin" aria-hidden />
            </Notice>
          ) : items.length === 0 ? (
            <Notice>
              <Trash2 className="size-5" aria-hidden />
              {t('noteTrash.empty')}
            </Notice>
          ) : (
            <ul>
              {items.map((item) => (
                <DeletedNote
                  key={item.id}
                  item={item}
                  isBusy={busyId !== null}
                  onRestore={() => void restore(item)}
                  onDelete={() => void deletePermanently(item)}
                />
              ))}
            </ul>
          )}
        </div>
        {confirmDialog}
      </DialogContent>
    </Dialog>
  );
}

/**
 * Shared by the spinner and the empty text. The status role lets screen readers announce the text
 * without moving the focus.
 */
function Notice({ children }: { children: ReactNode }) {
  return (
    <div
      role="status"
      className="flex min-h-36 flex-col items-center justify-center gap-2 text-muted-foreground text-sm"
    >
      {children}
    </div>
  );
}

/**
 * The row's title also names the list item for screen readers, and the line with the preview is
 * left out when there is none.
 */
function DeletedNote({
  item,
  isBusy,
  onRestore,
  onDelete,
}: {
  item: NoteTrashItem;
  isBusy: boolean;
  onRestore: () => void;
  onDelete: () => void;
}) {
  const { t } = useTranslation('common');
  const { t: tModal } = useTranslation('modal');
  const title = getNoteDisplayName(item.title, tModal('titleDefault'));
  // The moment of deletion is turned into the user's local day first. A note deleted at 23:30 UTC
  // shows the following day for someone at UTC+2.
  const date = formatDateFull(getLocalDateString(new Date(item.deletedAt)));
  const days = trashDaysLeft(item.expiresAt);
  return (
    <li aria-label={title} className="flex items-center gap-2 rounded-md px-3 py-2 hover:bg-accent/50">
      <div className="min-w-0 flex-1">
        <div className="truncate text-sm">{title}</div>
        {item.preview && <div className="truncate text-muted-foreground text-xs">{item.preview}</div>}
        <div className="text-muted-foreground text-xs tabular-nums">
          {t('noteTrash.deletedOn', { date })} · {t('noteTrash.daysLeft', { days })}
        </div>
      </div>
      <Button variant="outline" size="sm" disabled={isBusy} onClick={onRestore}>
        <RotateCcw aria-hidden />
        {t('noteTrash.restore')}
      </Button>
      <Button
        variant="ghost"
        size="icon-sm"
        disabled={isBusy}
        aria-label={t('noteTrash.deletePermanently')}
        title={t('noteTrash.deletePermanently')}
        onClick={onDelete}
      >
        <Trash2 aria-hidden />
      </Button>
    </li>
  );
}
