/*
 * Draws the two message rows of a quiz session: a neutral notice, and an alert for errors and
 * unsaved answers.
 */
import { CircleAlert, Info } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import type { QuizSession } from './use-quiz-session.ts';

export function SessionNotice({ text }: { text: string }) {
  return (
    <p className="mb-4 flex items-center gap-2 rounded-md bg-secondary px-3 py-2 text-secondary-foreground text-sm">
      <Info className="size-4 shrink-0" aria-hidden />
      {text}
    </p>
  );
}

/** What went wrong, and a way to try again to save answers. */
export function SessionErrorRow({
  session: { error, hasFailedSaves, retrySaves },
}: {
  session: QuizSession;
}) {
  const { t } = useTranslation('study');
  const { t: tCommon } = useTranslation('common');
  // Both can hold at once. The error's text then wins over the general one about saving, but the
  // button still shows, because it depends on failed saves alone.
  if (!error && !hasFailedSaves) return null;
  return (
    <div role="alert" className="flex items-center gap-2 text-destructive text-sm">
      <CircleAlert className="size-4 shrink-0" aria-hidden />
      <span className="min-w-0 flex-1">{error ?? t('session.saveFailed')}</span>
      {hasFailedSaves && (
        <Button variant="outline" size="sm" onClick={() => void retrySaves()}>
          {tCommon('retry')}
        </Button>
      )}
    </div>
  );
}
