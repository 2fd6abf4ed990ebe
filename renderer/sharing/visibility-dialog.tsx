/*
 * Draws a dialog in which a new visibility is picked for a link. The pick stays in local state
 * until it is applied, and then goes to the caller, who has to save it and close the dialog.
 * Cancelling just asks the caller to close.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import type { ShareVisibility } from '#shared/sharing/share-records.ts';
import { VisibilityChoices } from './share-choices.tsx';

/** Lets a link be seen by others than before. */
export function VisibilityDialog({
  open,
  noteTitle,
  visibility,
  onApply,
  onOpenChange,
}: {
  open: boolean;
  noteTitle: string;
  /** As it is. */
  visibility: ShareVisibility;
  onApply: (visibility: ShareVisibility) => void;
  onOpenChange: (open: boolean) => void;
}) {
  const { t } = useTranslation('share');
  const [choice, setChoice] = useState(visibility);
  // The state outlives a closing as long as the component stays mounted, so without this reset an
  // abandoned pick would be there at the next opening. A change of visibility while open also
  // replaces the pick.
  useEffect(() => {
    if (open) setChoice(visibility);
  }, [open, visibility]);
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="max-w-[400px]">
        <DialogHeader>
          <DialogTitle>{t('myShares.visibility')}</DialogTitle>
          <DialogDescription className="truncate">{noteTitle}</DialogDescription>
        </DialogHeader>
        <VisibilityChoices value={choice} onChange={setChoice} />
        <DialogFooter>
          <Button variant="outline" onClick={() => onOpenChange(false)}>
            {t('myShares.cancel')}
          </Button>
          <Button disabled={choice === visibility} onClick={() => onApply(choice)}>
            {t('myShares.apply')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
