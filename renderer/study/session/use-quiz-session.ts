/*
 * Runs an attempt by joining the reducer's state, the quiz as far as it is written, and the store
 * that keeps and sends the answers. What the user answers or types goes through act, which puts it
 * in the store and the state; actions that come from the store reach the state through a
 * subscription. The returned callbacks see the state of their own render, so they have to be taken
 * from the latest session.
 */
import { useEffect, useReducer, useRef, useState, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { trackProductEvent } from '#renderer/foundation/analytics.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { isShortAnswerCorrect } from '#shared/study/short-answer.ts';
import { studyErrorMessage } from '#shared/study/study-errors.ts';
import type { StudyAttempt, StudyError } from '#shared/study/study-records.ts';
import type { StudyApi } from '../generation/generation-store.ts';
import { answersOf } from './attempt-answers.ts';
import type { StudySessionSeed } from './session-seed.ts';
import {
  initQuizSession,
  type QuizSessionAction,
  quizResultSummary,
  quizSessionReducer,
  writtenAnswer,
} from './session-state.ts';
import { useWrittenQuiz } from './use-written-quiz.ts';

export type QuizSession = ReturnType<typeof useQuizSession>;

/** One attempt at a quiz after the other, from the answers to the results. */
export function useQuizSession(seed: StudySessionSeed, api: StudyApi) {
  const t = useTextLookup('study');
  const { t: tCommon } = useTranslation('common');
  const { quiz, isWriting } = useWrittenQuiz(seed, api);
  const openAnswers = ({ id }: StudyAttempt) =>
    answersOf(id, (submission) => api.submitAnswer(id, submission));
  // Has to stand before the reducer, whose first state replays what this store has kept.
  const [answers, setAnswers] = useState(() => openAnswers(seed.attempt));
  const [state, dispatch] = useReducer(quizSessionReducer, seed.attempt, (attempt) =>
    initQuizSession(attempt, answers.kept),
  );
  const [grading, setGrading] = useState(false);
  const [error, setError] = useState<string>();
  const hasFailedSaves = useSyncExternalStore(
    (listener) => answers.subscribe(() => listener()),
    () => answers.hasFailed,
  );

  // Runs again when a retry brings another store, and then leaves the old one. The store may also
  // call without an action, when there is nothing to apply to the state.
  useEffect(() => {
    if (answers.hasFailed) void answers.retry();
    return answers.subscribe((action) => action && dispatch(action));
  }, [answers]);

  const questionCount = quiz.questions.length;
  // A count sent earlier would cut off questions that are still to come.
  useEffect(() => {
    if (!isWriting) dispatch({ type: 'written', count: questionCount });
  }, [isWriting, questionCount]);

  // An attempt that was finished when it was opened counts as reported, so looking at old results
  // sends no event. Holding the id, not a flag, lets the next attempt report again.
  const reported = useRef(state.finished ? state.attemptId : undefined);
  const { finished, attemptId } = state;
  // biome-ignore lint/correctness/useExhaustiveDependencies: told once for each attempt
  useEffect(() => {
    if (!finished || reported.current === attemptId) return;
    reported.current = attemptId;
    const { correct, partial } = quizResultSummary(state);
    void trackProductEvent('study_attempt_completed', {
      question_count: state.order.length,
      correct,
      partial,
      is_retry: state.order.length < questionCount,
    });
  }, [finished, attemptId]);

  const questionIndex = state.order[state.reviewing ?? state.position] ?? 0;
  // Undefined while the question at this place is not written yet, so choose and submitText test
  // it first.
  const question = quiz.questions[questionIndex];
  const isAnswered = state.results[questionIndex] !== undefined;

  /** Also for whoever opens the quiz later. */
  const act = (action: QuizSessionAction & { index: number }) => {
    answers.keep(action);
    dispatch(action);
  };

  const explain = (failure: StudyError, fallback: string) =>
    setError(studyErrorMessage(t, failure.kind, fallback));

  const retrySaves = () => answers.retry();

  return {
    quiz,
    state,
    dispatch,
    questionIndex,
    question,
    grading,
    error,
    hasFailedSaves,

    choose(choice: number): void {
      if (!question || isAnswered || state.reviewing !== null) return;
      const index = questionIndex;
      const correct = choice === question.answer_index;
      act({ type: 'answered', index, correct, given: { kind: 'choice', index: choice } });
      // Not awaited: the verdict is already on the screen, and a save that fails is told through
      // hasFailedSaves.
      answers.save({ question_index: index, choice_index: choice });
    },

    type(text: string): void {
      act({ type: 'draft', index: questionIndex, text });
    },

    async submitText(): Promise<void> {
      const index = questionIndex;
      const text = writtenAnswer(state, index).trim();
      if (!question || !text || grading || isAnswered) return;
      if (question.type !== 'essay') {
        const correct = isShortAnswerCorrect(text, question);
        act({ type: 'answered', index, correct, given: { kind: 'text', text } });
        answers.save({ question_index: index, answer_text: text });
        return;
      }
      setGrading(true);
      setError(undefined);
      // Only a failure is handled here; the verdict is not dispatched, since actions from the
      // store arrive through the subscription.
      const graded = await answers.grade(index, text);
      setGrading(false);
      if (!graded.ok) explain(graded.error, t('session.saveFailed'));
    },

    /** The user knows better than the verdict on a written answer. */
    accept(): void {
      act({ type: 'accept', index: questionIndex });
      answers.save({ question_index: questionIndex, accept: true });
    },

    go(position: number): void {
      setError(undefined);
      dispatch({ type: 'go', position });
    },

    finish: () => dispatch({ type: 'finish' }),

    /** Asks again what was not answered right. */
    async retry(): Promise<void> {
      const { retry } = quizResultSummary(state);
      void trackProductEvent('study_retry_started', { question_count: retry.length });
      setError(undefined);
      // Answers that are still unsaved go out first. If that fails, no new attempt is started and
      // the current one stays.
      if (!(await retrySaves())) {
        setError(t('session.saveFailed'));
        return;
      }
      // A rejected call gets the shape of a refused one, so the check below covers both.
      const started = await api
        .startAttempt(quiz.id, retry)
        .catch(() => ({ ok: false as const, error: { kind: 'network' as const } }));
      if (!started.ok) {
        explain(started.error, tCommon('serverErrorDescription'));
        return;
      }
      // Store and state have to change together: with the old store, answers to the new attempt
      // would be kept and sent under the old id.
      setAnswers(openAnswers(started.value));
      dispatch({ type: 'reset', state: initQuizSession(started.value) });
    },

    retrySaves,
  };
}
