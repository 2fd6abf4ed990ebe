/*
 * One round button in two roles. While an answer is coming it calls `onStop`. Otherwise it is a
 * submit button without a click handler, so sending is left to the form around it, and the draft
 * decides whether it can be pressed.
 */
import { ArrowUp, Square } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { useDraftPart } from '../state/drafts.ts';

/** Sends the question, or stops the answer. */
export function SendButton({
  draftKey,
  isAnswering,
  onStop,
}: {
  draftKey: string;
  isAnswering: boolean;
  onStop: () => void;
}) {
  const { t } = useTranslation('chat');
  // White space alone is no question, but an image without words is. Attached notes alone don't
  // enable the button.
  const isEmpty = useDraftPart(draftKey, ({ text, images }) => text.trim() === '' && images.length === 0);
  const isSending = useDraftPart(draftKey, (draft) => draft.isSending);
  const look = 'size-8 rounded-full disabled:opacity-40';
  if (isAnswering) {
    return (
      <Button size="icon" aria-label={t('stop')} title={t('stop')} className={look} onClick={onStop}>
        <Square aria-hidden className="size-3 fill-current" />
      </Button>
    );
  }
  return (
    <Button
      type="submit"
      size="icon"
      aria-label={t('send')}
      title={t('send')}
      disabled={isEmpty || isSending}
      className={look}
    >
      {isSending ? <Spinner /> : <ArrowUp aria-hidden />}
    </Button>
  );
}
