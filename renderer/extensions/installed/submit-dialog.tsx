import { useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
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

const MOST_LETTERS = 2000;
const IS_SIGNED_OUT = /not.authenticated|session.expired|invalid or expired/i;

/** Sends a plugin to be reviewed; open as long as it is drawn. */
export function SubmitDialog({ onClose, onSubmitted }: { onClose: () => void; onSubmitted: () => void }) {
  const { t } = useTranslation('layout');
  const [notes, setNotes] = useState('');
  const [isSubmitting, setSubmitting] = useState(false);
  const notesId = useId();

  const submit = async () => {
    setSubmitting(true);
    try {
      if (await api.plugins.submit(notes.trim() || null)) {
        showSuccessToast(t('plugins.submitSuccess'));
        onSubmitted();
        onClose();
      }
    } catch (error) {
      console.error('Failed to submit plugin:', error);
      const { message = '' } = error as Partial<Error>;
      if (IS_SIGNED_OUT.test(message)) {
        showErrorToast(t('plugins.submitLoginRequired'));
        onSubmitted();
        onClose();
      } else showErrorToast(message || t('plugins.submitFailed'));
    }
    setSubmitting(false);
  };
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
