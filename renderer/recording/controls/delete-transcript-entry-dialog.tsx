/*
 * Confirms the deletion of a transcript entry and, where its audio can be deleted, offers a
 * checkbox for that. It deletes nothing itself: the answer goes to `onConfirm`, and the caller
 * holds the open state.
 */
import { useEffect, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Checkbox } from '#renderer/kit/checkbox.tsx';
import { ConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';

/** Asks before a section of the transcript goes, and whether its sound goes too. */
export function DeleteTranscriptEntryDialog({
  open,
  onOpenChange,
  canDeleteAudio,
  onConfirm,
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /**
   * False hides the checkbox and makes the answer false, even if it was ticked before.
   */
  canDeleteAudio: boolean;
  onConfirm: (deleteAudio: boolean) => void;
}) {
  const { t } = useTranslation('transcript');
  const [deleteAudio, setDeleteAudio] = useState(false);
  const id = useId();
  // The choice outlives a closing while the component stays mounted. Without this reset, a tick
  // made for one entry would still be set when the dialog opens for the next.
  useEffect(() => {
    if (open) setDeleteAudio(false);
  }, [open]);
  return (
    <ConfirmDialog
      open={open}
      onOpenChange={onOpenChange}
      title={t('deleteEntryDialogTitle')}
      description={t('deleteEntryDialogDescription')}
      confirmLabel={t('deleteEntryConfirm')}
      variant="destructive"
      onConfirm={() => onConfirm(canDeleteAudio && deleteAudio)}
    >
      {canDeleteAudio && (
        <label htmlFor={id} className="flex gap-3 text-sm">
          <Checkbox
            id={id}
            className="mt-0.5"
            checked={deleteAudio}
            onCheckedChange={(checked) => setDeleteAudio(checked === true)}
          />
          <span>
            {t('deleteEntryWithAudio')}
            <span className="block text-muted-foreground text-xs">
              {t('deleteEntryWithAudioDescription')}
            </span>
          </span>
        </label>
      )}
    </ConfirmDialog>
  );
}
