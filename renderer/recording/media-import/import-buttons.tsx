/*
 * Draws the error line and the footer with cancel and start for an import panel, which keeps all
 * the state and passes it in.
 */
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { DialogFooter } from '#renderer/kit/dialog.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';

/**
 * With null or an empty text no alert is drawn.
 */
export function ImportError({ text }: { text: string | null }) {
  return (
    text && (
      <p role="alert" className="text-destructive text-sm">
        {text}
      </p>
    )
  );
}

/**
 * Without isWaiting the spinner follows isBusy. Passing it separately shows the spinner while
 * cancel still works. The start button heeds canStart alone, so the caller must include being busy
 * in it.
 */
export function ImportButtons({
  label,
  isBusy,
  isWaiting = isBusy,
  canStart,
  onStart,
  onCancel,
}: {
  label: string;
  /** An import is starting, and can't be left. */
  isBusy: boolean;
  /** Something is under way, and may be left. */
  isWaiting?: boolean;
  canStart: boolean;
  onStart: () => void;
  onCancel: () => void;
}) {
  const { t } = useTranslation('emptyState');
  return (
    <DialogFooter>
      <Button variant="outline" disabled={isBusy} onClick={onCancel}>
        {t('cancel')}
      </Button>
      <Button disabled={!canStart} onClick={onStart}>
        {isWaiting && <Spinner />}
        {label}
      </Button>
    </DialogFooter>
  );
}
