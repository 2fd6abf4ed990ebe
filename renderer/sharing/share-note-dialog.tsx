/*
 * Shows the dialog in which a note's link is made or updated, with the choice of its contents and
 * visibility. The form draws the state of `useNoteShare`: a loading line during the check, then
 * the link, the choosers and the button. Choices go back to the hook through its setters, and
 * `publish` is called without arguments.
 */
import { useTranslation } from 'react-i18next';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { Button } from '#renderer/kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { ComponentChips, ShareLink, VisibilityChoices } from './share-choices.tsx';
import { useNoteShare } from './use-note-share.ts';

export interface ShareNoteDialogProps {
  accountId: AccountId;
  open: boolean;
  onOpenChange: (open: boolean) => void;
  noteId: string;
  noteTitle: string;
}

/** What a note's link shows, and to whom. */
export function ShareNoteDialog({ open, onOpenChange, ...note }: ShareNoteDialogProps) {
  // `open` and `onOpenChange` serve the frame alone; the other props name the note and go on to
  // the form.
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="max-w-[440px]">
        {/* Made anew each time: nothing is kept of the time before. */}
        <ShareNoteForm {...note} />
      </DialogContent>
    </Dialog>
  );
}

function ShareNoteForm({
  accountId,
  noteId,
  noteTitle,
}: Pick<ShareNoteDialogProps, 'accountId' | 'noteId' | 'noteTitle'>) {
  const { t } = useTranslation('share');
  const { t: tModal } = useTranslation('modal');
  const share = useNoteShare(accountId, noteId);
  // `loaded` and `loaded.note` are separate questions. When loading ended without a note, an
  // existing link is still shown, but a notice replaces the choosers and the button is gone, as
  // there is nothing to publish. An undefined `isBehind` means that it isn't known whether the
  // link is up to date, so nothing is said about it.
  const { isChecking, isBusy, loaded, isBehind, error } = share;
  // The loaded title wins even when it is empty: with "Plan" passed in and "" loaded, the default
  // title shows, not "Plan". The title passed in counts only until a note is loaded.
  const title = (loaded?.note ? loaded.note.noteTitle : noteTitle) || tModal('titleDefault');
  const link = loaded?.link;
  // The error stands outside the choice between loading and loaded, so it shows even if `loaded`
  // was never filled.
  return (
    <>
      <DialogHeader>
        <DialogTitle>{t('dialog.shareNote')}</DialogTitle>
        <DialogDescription className="truncate">{title}</DialogDescription>
      </DialogHeader>
      {isChecking ? (
        <p className="flex items-center gap-2 py-6 text-muted-foreground text-sm" role="status">
          <Spinner className="size-4" />
          {t('dialog.loading')}
        </p>
      ) : (
        loaded && (
          <>
            {link && <ShareLink url={link.shareUrl} />}
            {loaded.note ? (
              <>
                <ComponentChips
                  offered={share.offered}
                  selection={share.selection}
                  disabled={isBusy}
                  onChange={share.setSelection}
                />
                <VisibilityChoices
                  value={share.visibility}
                  disabled={isBusy}
                  onChange={share.setVisibility}
                />
              </>
            ) : (
              <p className="text-sm">{t('dialog.noteMissing')}</p>
            )}
          </>
        )
      )}
      {error && (
        <p className="text-destructive text-sm" role="alert">
          {error}
        </p>
      )}
      {!isChecking && loaded?.note && (
        <DialogFooter className="items-center">
          {link && isBehind !== undefined && !isBusy && (
            <p className="mr-auto min-w-0 flex-1 text-muted-foreground text-xs" role="status">
              {t(isBehind ? 'dialog.outOfDate' : 'dialog.upToDate')}
            </p>
          )}
          <Button disabled={isBusy} onClick={share.publish}>
            {isBusy && <Spinner className="size-4" />}
            {link
              ? t(isBusy ? 'dialog.updating' : 'dialog.update')
              : t(isBusy ? 'dialog.creating' : 'dialog.create')}
          </Button>
        </DialogFooter>
      )}
    </>
  );
}
