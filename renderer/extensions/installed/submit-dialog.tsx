/*
 * Asks for optional notes and hands them to the bridge, which carries out the submission. Success
 * tells the parent first to refresh and then to close; a failure is turned into a readable message
 * and mostly leaves the dialog open for another try. While a submission runs, the field, the
 * buttons and the ways of dismissing the dialog are locked.
 */
import { useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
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
import { TextArea } from '#renderer/kit/text-field.tsx';
import { showErrorToast, showSuccessToast } from '#renderer/kit/toast.tsx';
import { submissionError } from '#shared/texts/plugin-texts.ts';

/**
 * Applied by the text area to the raw input, before the notes are trimmed.
 */
const MOST_LETTERS = 2000;

/** Sends a plugin to be reviewed; open as long as it is drawn. */
export function SubmitDialog({ onClose, onSubmitted }: { onClose: () => void; onSubmitted: () => void }) {
  const { t } = useTranslation('layout');
  const lookup = useTextLookup('layout');
  const [notes, setNotes] = useState('');
  const [isSubmitting, setSubmitting] = useState(false);
  const notesId = useId();

  const submit = async () => {
    setSubmitting(true);
    try {
      // Notes of blanks only are trimmed to an empty string and sent as null. A falsy answer shows
      // no message and leaves the dialog open with its notes.
      if (await api.plugins.submit(notes.trim() || null)) {
        showSuccessToast(t('plugins.submitSuccess'));
        onSubmitted();
        onClose();
      }
    } catch (error) {
      console.error('Failed to submit plugin:', error);
      const { text, signInNeeded } = submissionError((error as Error).message, lookup);
      showErrorToast(text);
      // Nothing was submitted here, yet onSubmitted is called: the parent's reload asks for the
      // session again and so learns that the user is signed out.
      if (signInNeeded) {
        onSubmitted();
        onClose();
      }
    }
    setSubmitting(false);
  };
  // The dialog is open for as long as it is mounted, so closing means asking the parent to drop
  // it. Escape or a click outside is ignored during a submission.
  return (
    <Dialog open onOpenChange={(open) => !open && !isSubmitting && onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('plugins.submitTitle')}</DialogTitle>
          <DialogDescription>{t('plugins.submitSubtitle')}</DialogDescription>
        </DialogHeader>
        <div className="grid gap-2">
          <label htmlFor={notesId} className="font-medium text-sm">
            {t('plugins.submitNotesLabel')}
          </label>
          <TextArea
            id={notesId}
            rows={3}
            maxLength={MOST_LETTERS}
            placeholder={t('plugins.submitNotesPlaceholder')}
            value={notes}
            disabled={isSubmitting}
            onChange={({ target }) => setNotes(target.value)}
          />
        </div>
        <DialogFooter>
          <Button variant="outline" disabled={isSubmitting} onClick={onClose}>
            {t('plugins.cancel')}
          </Button>
          <Button disabled={isSubmitting} onClick={() => void submit()}>
            {isSubmitting && <Spinner />}
            {t(isSubmitting ? 'plugins.submitting' : 'plugins.submitChoose')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
