/*
 * Shows a row that unfolds into the list of deleted notes, from which each can be restored or
 * deleted permanently. The list is mounted only while it is unfolded, so its query and its state
 * start anew with each opening. Both actions run through `act`, which marks the note as busy,
 * turns a failure into the alert and then frees the buttons. Restoring ends at the note with the
 * settings closed; deleting permanently stays here and reads the list again.
 */
import { useQuery } from '@tanstack/react-query';
import { LoaderCircle, RotateCcw, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { accountRead } from '#renderer/foundation/reads/reads.ts';
import { Button } from '#renderer/kit/button.tsx';
import { useConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import type { NoteTrashItem } from '#shared/notes/lecture-note.ts';
import { getNoteDisplayName } from '#shared/notes/note-title.ts';
import { trashDaysLeft } from '#shared/texts/durations.ts';
import { SettingsRow } from '../settings-row.tsx';

/** The notes that were deleted: each can come back, or go for good before its time is up. */
export function NoteTrashSection({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation('common');
  const [isOpen, setIsOpen] = useState(false);
  return (
    <div>
      <SettingsRow label={t('noteTrash.title')} description={t('noteTrash.description')}>
        <Button variant="outline" size="sm" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
          {t(isOpen ? 'noteTrash.hide' : 'noteTrash.show')}
        </Button>
      </SettingsRow>
      {isOpen && <DeletedNotes onClose={onClose} />}
    </div>
  );
}

function DeletedNotes({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation('common');
  const accountId = useAccountId();
  const { refreshTreeData } = useSidebar();
  const { navigate } = useNavigation();
  const { confirm, confirmDialog } = useConfirmDialog();
  // A later read can fail while the earlier list is still there: then the alert stands above the
  // old rows. The spinner needs both to be missing, data and error.
  const { data, isError, refetch } = useQuery({
    ...accountRead(accountId, {
      key: ['noteTrash'],
      tables: ['lecture_notes'],
      read: () => api.noteTrash.list(),
      failure: '[Settings] Failed to list the deleted notes:',
    }),
    // Notes also go from it by themselves: each opening looks anew.
    staleTime: 0,
    gcTime: 0,
  });
  // One id for the whole list: while it is set, the buttons of every row are disabled, so no
  // second action can start before the first has ended. The row with this id shows the spinner.
  const [busyId, setBusyId] = useState<string | null>(null);
  const [hasFailed, setHasFailed] = useState(false);

  // Doesn't reject when the action fails, which is why the click handlers can drop its promise.
  // Any step that throws inside `action` counts as a failure, also one after the call that changed
  // the note. The alert of an earlier attempt goes as soon as the next one starts.
  const act = async (item: NoteTrashItem, action: () => Promise<unknown>) => {
    setBusyId(item.id);
    setHasFailed(false);
    try {
      await action();
    } catch (error) {
      console.error(`[Settings] Failed to change the deleted note ${item.id}:`, error);
      setHasFailed(true);
    }
    setBusyId(null);
  };
  const restore = (item: NoteTrashItem) =>
    act(item, async () => {
      // The note is opened by the id that comes back from restoring, not by the id of the item in
      // the trash.
      const { noteId } = await api.noteTrash.restore(item.id);
      // Awaited first, so that the sidebar has been refreshed before the note opens. If this
      // fails, the two steps below are skipped and the settings stay open with the alert.
      await refreshTreeData();
      navigate({ section: 'note', noteId });
      onClose();
    });
  const deletePermanently = async (item: NoteTrashItem) => {
    // Asked before `act`, so that no row is busy while the dialog waits, and a refusal changes
    // nothing.
    const isWanted = await confirm({
      title: t('noteTrash.deleteConfirmTitle'),
      description: t('noteTrash.deleteConfirmDescription'),
      confirmLabel: t('noteTrash.deletePermanently'),
      variant: 'destructive',
    });
    if (!isWanted) return;
    await act(item, async () => {
      // The call can also answer false without rejecting. Throwing brings that to the same alert
      // as any other failure.
      if (!(await api.noteTrash.deletePermanently(item.id))) throw new Error('The note was not deleted');
      // Awaited inside `act`, so the buttons stay disabled until the list has been read again. A
      // failed read doesn't throw here; it shows through `isError`.
      await refetch();
    });
  };

  return (
    <div className="pb-4 text-sm">
      {(hasFailed || isError) && (
        <p role="alert" className="pb-2 text-destructive text-xs">
          {t('noteTrash.failed')}
        </p>
      )}
      {!data && !isError && <LoaderCircle className="size-4 animate-spin" aria-label={t('loading')} />}
      {data?.length === 0 && <p className="text-muted-foreground">{t('noteTrash.empty')}</p>}
      <ul className="flex flex-col gap-3">
        {data?.map((item) => (
          <DeletedNote
            key={item.id}
            item={item}
            isRestoring={busyId === item.id}
            isBusy={busyId !== null}
            onRestore={() => void restore(item)}
            onDelete={() => void deletePermanently(item)}
          />
        ))}
      </ul>
      {confirmDialog}
    </div>
  );
}

function DeletedNote({
  item,
  isRestoring,
  isBusy,
  onRestore,
  onDelete,
}: {
  item: NoteTrashItem;
  isRestoring: boolean;
  isBusy: boolean;
  onRestore: () => void;
  onDelete: () => void;
}) {
  const { t, i18n } = useTranslation('common');
  // The default title is kept in another namespace than the rest of the texts here, hence the
  // second translator.
  const { t: tModal } = useTranslation('modal');
  const title = getNoteDisplayName(item.title, tModal('titleDefault'));
  // Formatted in the app's language rather than the system's, to match the sentence that it is put
  // into.
  const date = new Date(item.deletedAt).toLocaleDateString(i18n.language, { dateStyle: 'long' });
  const days = trashDaysLeft(item.expiresAt);
  return (
    <li aria-label={title} className="flex items-center gap-2">
      <div className="min-w-0 flex-1">
        <div className="truncate">{title}</div>
        {item.preview && <div className="truncate text-muted-foreground text-xs">{item.preview}</div>}
        <div className="text-muted-foreground text-xs tabular-nums">
          {t('noteTrash.deletedOn', { date })} · {t('noteTrash.daysLeft', { days })}
        </div>
      </div>
      <Button variant="outline" size="sm" disabled={isBusy} onClick={onRestore}>
        {isRestoring ? <LoaderCircle aria-hidden className="animate-spin" /> : <RotateCcw aria-hidden />}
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
