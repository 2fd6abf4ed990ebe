/*
 * Draws a modal whose visibility the caller owns through `isOpen`; it keeps no state of its own.
 * The footer button and the dialog's own dismissal both end in `onClose`, and the dialog stays up
 * until the caller passes `isOpen` as false. Its texts come from the `transcript` namespace, while
 * the countdown gets the current language to format its date.
 */
import { useTranslation } from 'react-i18next';
import { useLanguage } from '#renderer/foundation/language/language.ts';
import { Button } from '#renderer/kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { UsageResetCountdown } from './usage-reset-countdown.tsx';

/** The AI allowance is spent: what still works, and from when on the rest does again. */
export function RateLimitDialog({
  isOpen,
  resetAt,
  onClose,
}: {
  isOpen: boolean;
  /**
   * Without it, or with an empty string, the countdown is left out and the rest of the dialog
   * stays the same.
   */
  resetAt?: string | undefined;
  onClose: () => void;
}) {
  const { t } = useTranslation('transcript');
  const { currentLanguage } = useLanguage();
  return (
    <Dialog open={isOpen} onOpenChange={(open) => !open && onClose()}>
      <DialogContent className="max-w-[440px]">
        <DialogHeader>
          <DialogTitle>{t('quotaDialogTitle')}</DialogTitle>
          <DialogDescription>{t('quotaDialogDescription')}</DialogDescription>
        </DialogHeader>
        <div className="grid gap-2 text-sm">
          <p>{t('quotaDialogAiFeatures')}</p>
          <p>{t('quotaDialogTranscription')}</p>
          {resetAt && <UsageResetCountdown resetAt={resetAt} locale={currentLanguage} />}
        </div>
        <DialogFooter>
          <Button variant="outline" onClick={onClose}>
            {t('quotaDialogClose')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
