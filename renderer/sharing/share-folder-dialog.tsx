/*
 * Shows the dialog in which a folder gets its link, has it updated or loses it. The frame handles
 * opening and closing, while the form inside draws what `useFolderShare` reports and hands the
 * user's choices back to it. The hook first checks how the folder is shared; then the choosers and
 * the button appear, and while work runs they are locked and the progress shows.
 */
import { useTranslation } from 'react-i18next';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { Button } from '#renderer/kit/button.tsx';
import { useConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { Progress } from '#renderer/kit/progress.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { SHARE_COMPONENT_KEYS } from '#shared/sharing/share-records.ts';
import { ComponentChips, ShareLink, VisibilityChoices } from './share-choices.tsx';
import { useFolderShare } from './use-folder-share.ts';

interface ShareFolderDialogProps {
  accountId: AccountId;
  open: boolean;
  onOpenChange: (open: boolean) => void;
  folderId: string;
  folderName: string;
}

/** One link for a folder, with all notes in it and below. */
export function ShareFolderDialog({ open, onOpenChange, ...folder }: ShareFolderDialogProps) {
  // `open` and `onOpenChange` stay with the frame; the rest describes the folder and goes to the
  // form. As the form is a child of the content, the hook's state lives no longer than the form is
  // mounted.
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="max-w-[440px]">
        <ShareFolderForm {...folder} />
      </DialogContent>
    </Dialog>
  );
}

function ShareFolderForm({
  accountId,
  folderId,
  folderName,
}: Pick<ShareFolderDialogProps, 'accountId' | 'folderId' | 'folderName'>) {
  const { t } = useTranslation('share');
  // Holds the state and the actions of the form, which itself keeps nothing but the confirmation.
  const folder = useFolderShare(accountId, folderId);
  const { confirm, confirmDialog } = useConfirmDialog();
  const { isChecking, isReady, isBusy, link, progress, error } = folder;
  const stopSharing = async () => {
    // Asked before `folder.stopSharing` is called, so the form isn't yet busy while the question
    // is open, and a refusal leaves the link as it was.
    const isWanted = await confirm({
      title: t('dialog.stopSharingTitle'),
      description: t('dialog.stopSharingDescription'),
      confirmLabel: t('dialog.stopSharing'),
      variant: 'destructive',
    });
    if (isWanted) await folder.stopSharing();
  };
  // The blocks don't exclude each other. When the dialog finds a sharing already under way,
  // `isBusy` is true but `isReady` isn't: progress and the locked button show, yet no choosers, as
  // the folder's settings haven't been read. The bar waits for `totalNotes` above 0, since 0 of 0
  // would give NaN; 3 of 12 notes give 25. `link` decides whether the button speaks of creating or
  // of updating.
  return (
    <>
      <DialogHeader>
        <DialogTitle>{t('dialog.shareFolder')}</DialogTitle>
        <DialogDescription className="truncate">{folderName}</DialogDescription>
      </DialogHeader>
      {isChecking && <Spinner className="my-6 size-5 justify-self-center" />}
      {link && <ShareLink url={link.shareUrl} />}
      {isReady && (
        <>
          <ComponentChips
            offered={SHARE_COMPONENT_KEYS}
            selection={folder.selection}
            disabled={isBusy}
            onChange={folder.setSelection}
          />
          <VisibilityChoices value={folder.visibility} disabled={isBusy} onChange={folder.setVisibility} />
        </>
      )}
      {isBusy && progress && progress.totalNotes > 0 && (
        <div className="grid gap-1.5 text-muted-foreground text-xs" role="status">
          <Progress
            label={t('dialog.creating')}
            value={(100 * progress.processedNotes) / progress.totalNotes}
          />
          <p className="flex gap-2">
            <span className="min-w-0 flex-1 truncate">{progress.currentNoteTitle}</span>
            <span className="tabular-nums">
              {t('dialog.folderProgress', {
                processed: progress.processedNotes,
                total: progress.totalNotes,
              })}
            </span>
          </p>
        </div>
      )}
      {error && (
        <p className="text-destructive text-sm" role="alert">
          {error}
        </p>
      )}
      {(isReady || isBusy) && (
        <DialogFooter>
          {link && (
            <Button variant="ghost" className="mr-auto" disabled={isBusy} onClick={stopSharing}>
              {t('dialog.stopSharing')}
            </Button>
          )}
          <Button disabled={isBusy} onClick={folder.share}>
            {isBusy && <Spinner className="size-4" />}
            {link
              ? t(isBusy ? 'dialog.updating' : 'dialog.update')
              : t(isBusy ? 'dialog.creating' : 'dialog.create')}
          </Button>
        </DialogFooter>
      )}
      {confirmDialog}
    </>
  );
}
