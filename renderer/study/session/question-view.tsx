/*
 * Shows one question with the control that fits its type and, once there is a verdict, the card
 * that explains it. Progress is derived from the session's state on each render and decides
 * whether the card appears and where the keyboard focus goes. The answer controls and the card get
 * the whole session, so answers don't pass through QuestionView. AwaitingQuestion holds the place,
 * and the focus, until there is a question to show.
 */
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Spinner } from '#renderer/kit/spinner.tsx';
import type { StudyEvidence, StudyQuestion } from '#shared/study/study-records.ts';
import { studyKindLabel } from '#shared/study/study-texts.ts';
import { ChoiceList, TrueOrFalse, WrittenAnswer } from './answer-fields.tsx';
import { SessionNotice } from './notices.tsx';
import { progressOf } from './session-state.ts';
import type { QuizSession } from './use-quiz-session.ts';
import { VerdictCard } from './verdict-card.tsx';

/** A question, and once it is answered what there is to say to it. */
export function QuestionView({
  session,
  question,
  notice,
  changedNotes,
  onShowSource,
}: {
  session: QuizSession;
  question: StudyQuestion;
  notice: string | undefined;
  changedNotes: ReadonlySet<string>;
  onShowSource: (evidence: StudyEvidence) => void;
}) {
  const t = useTextLookup('study');
  const { state, questionIndex } = session;
  const progress = progressOf(state, questionIndex);
  const isAnswered = progress !== 'pending';
  // Compared with null because reviewing is a position that counts from 0: the first question is 0
  // and gets the label "1." below.
  const isReviewing = state.reviewing !== null;
  const field = useRef<HTMLInputElement & HTMLTextAreaElement>(null);
  const stem = useRef<HTMLHeadingElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever there is something else to do
  useEffect(() => {
    // A field that can be typed in gets the focus. In all other cases the question's text does:
    // for choices, which leave the ref empty, after a verdict and when looking back. This way
    // keyboard and screen reader users start at the new content and not at an element that has
    // gone.
    const place = !isAnswered && !isReviewing && field.current ? field.current : stem.current;
    place?.focus();
  }, [questionIndex, state.attemptId, isReviewing, isAnswered]);

  const kind = studyKindLabel(t, question.type);
  return (
    <div>
      {notice && <SessionNotice text={notice} />}
      <p className="font-medium text-muted-foreground text-xs">
        {state.reviewing === null ? kind : `${state.reviewing + 1}. ${kind}`}
      </p>
      <h2
        ref={stem}
        tabIndex={-1}
        className="mt-1 mb-5 whitespace-pre-wrap font-semibold text-lg leading-snug outline-none"
      >
        {question.stem}
      </h2>
      {question.type === 'multiple_choice' && (
        <ChoiceList session={session} choices={question.choices ?? []} />
      )}
      {question.type === 'true_false' && <TrueOrFalse session={session} />}
      {(question.type === 'short_answer' || question.type === 'essay') && (
        <WrittenAnswer session={session} question={question} progress={progress} field={field} />
      )}
      {isAnswered && (
        <VerdictCard
          session={session}
          question={question}
          progress={progress}
          changedNotes={changedNotes}
          onShowSource={onShowSource}
        />
      )}
    </div>
  );
}

/** In place of a question that is still being written. */
export function AwaitingQuestion() {
  const { t } = useTranslation('study');
  const line = useRef<HTMLParagraphElement>(null);
  // Runs once on mounting. The line can take the focus because of its tabIndex of -1, which keeps
  // it out of the tab order.
  useEffect(() => line.current?.focus(), []);
  return (
    <p
      ref={line}
      tabIndex={-1}
      className="flex h-40 items-center justify-center gap-2 text-muted-foreground text-sm outline-none"
    >
      <Spinner className="size-4" />
      {t('session.writingNext')}
    </p>
  );
}
