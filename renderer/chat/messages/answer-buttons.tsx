/*
 * The buttons that go with an answer: copying it, asking for it again and continuing it. Only
 * copying does its work here, through the clipboard, while the other two pass the click to their
 * caller.
 */
import { Check, Copy, Play, RefreshCw } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { IconButton } from '#renderer/kit/icon-button.tsx';
import { useCopied } from '#renderer/kit/use-copied.ts';

const LOOK = 'size-7 text-muted-foreground';

export function CopyAnswerButton({ content }: { content: string }) {
  const { t } = useTranslation('chat');
  const [isCopied, tellCopied] = useCopied();
  // The check mark appears only after the clipboard has taken the text. A refusal is logged and
  // the button stays as it was.
  const copy = () =>
    navigator.clipboard
      .writeText(content)
      .then(tellCopied, (error) => console.error('Failed to copy an answer:', error));
  return (
    <IconButton
      label={isCopied ? t('copied') : t('copy')}
      aria-label={t('copy')}
      className={LOOK}
      onClick={copy}
    >
      {isCopied ? <Check aria-hidden /> : <Copy aria-hidden />}
    </IconButton>
  );
}

export function RegenerateAnswerButton({ onClick }: { onClick: () => void }) {
  const { t } = useTranslation('chat');
  return (
    <IconButton label={t('regenerate')} className={LOOK} onClick={onClick}>
      <RefreshCw aria-hidden />
    </IconButton>
  );
}

/** Below an answer that was cut off. */
export function ContinueResponseButton({ onClick }: { onClick: () => void }) {
  // This text comes from "common", unlike those of the buttons above, which are in "chat".
  const { t } = useTranslation('common');
  return (
    <Button size="sm" variant="secondary" className="w-fit" onClick={onClick}>
      <Play aria-hidden />
      {t('continueResponse')}
    </Button>
  );
}
