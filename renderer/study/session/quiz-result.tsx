/*
 * Shows how an attempt ended: the score, a sentence on it, the list of questions with their
 * verdicts, and one main button. Everything is derived from the session's state, first into a
 * summary and from that into texts. Clicking a question dispatches a review of its position, and
 * the button either starts a retry through the session or closes the quiz. Answers that couldn't
 * be saved are reported above that button, with their own way to try again.
 */
import { Check, CircleDot, X } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { studyResultTexts, studySourceDisplay } from '#shared/study/study-texts.ts';
import { SessionErrorRow, SessionNotice } from './notices.tsx';
import { progressStates, quizResultSummary } from './session-state.ts';
import type { QuizSession } from './use-quiz-session.ts';

/**
 * Has no entry for pending, so a progress must be turned into a verdict before it is looked up
 * here.
 */
const MARKS = {
  correct: { icon: Check, color: 'text-success' },
  partial: { icon: CircleDot, color: 'text-warning' },
  wrong: { icon: X, color: 'text-destructive' },
};

/** What came of an attempt; each question can be looked at again. */
export function QuizResult({
  session,
  notice,
  onClose,
}: {
  session: QuizSession;
  notice: string | undefined;
  onClose: () => void;
}) {
  const t = useTextLookup('study');
  const { t: tCommon } = useTranslation('common');
  const [isRetrying, setIsRetrying] = useState(false);
  const { quiz, state, dispatch } = session;
  const summary = quizResultSummary(state);
  // The retry text is also the switch for the footer: with it the button retries, without it the
  // button closes.
  const texts = studyResultTexts(t, summary);
  // The button stays disabled until the session is done, so a second click can't start another
  // retry meanwhile.
  const retry = async () => {
    setIsRetrying(true);
    await session.retry();
    setIsRetrying(false);
  };
  return (
    <>
      <div className="min-h-0 flex-1 overflow-y-auto px-6 py-5">
        {notice && <SessionNotice text={notice} />}
        <div className="text-center">
          <p className="font-semibold text-4xl tabular-nums">{`${summary.correct} / ${state.order.length}`}</p>
          <p className="mt-2 font-medium text-sm">{texts.detail}</p>
          <p className="mt-1 text-muted-foreground text-xs">
            {t('result.source', { source: studySourceDisplay(t, quiz) })}
          </p>
        </div>
        <ol className="mt-6 flex flex-col gap-1">
          {progressStates(state).map((progress, position) => {
            // A question without a verdict counts as wrong in this list.
            const verdict = progress === 'pending' ? 'wrong' : progress;
            const { icon: Icon, color } = MARKS[verdict];
            // Position is the place in this attempt, index the place in the quiz. With an order of
            // [2, 0, 1] the first row is numbered 1 but shows the stem of question 2. Review takes
            // the position, the stem and the key take the index.
            const index = state.order[position] ?? 0;
            return (
              <li key={index}>
                <button
                  type="button"
                  onClick={() => dispatch({ type: 'review', position })}
                  className="flex w-full items-center gap-3 rounded-md px-3 py-2 text-left text-sm outline-none transition-colors hover:bg-accent/60 focus-visible:ring-2 focus-visible:ring-ring"
                >
                  <Icon
                    role="img"
                    aria-label={t(`verdict.${verdict}`)}
                    className={cn('size-4 shrink-0', color)}
                  />
                  <span className="truncate">{`${position + 1}. ${quiz.questions[index]?.stem ?? ''}`}</span>
                </button>
              </li>
            );
          })}
        </ol>
      </div>
      <footer className="flex shrink-0 flex-col gap-3 border-t px-6 py-4">
        <SessionErrorRow session={session} />
        {texts.retry ? (
          <Button className="w-full" disabled={isRetrying} onClick={() => void retry()}>
            {texts.retry}
          </Button>
        ) : (
          <Button className="w-full" onClick={onClose}>
            {tCommon('confirm')}
          </Button>
        )}
      </footer>
    </>
  );
}
