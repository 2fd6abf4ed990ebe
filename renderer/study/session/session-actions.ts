/*
 * Decides what a press may do in a session. mainActionOf picks the label and callback of the main
 * button, and keyAction maps a key to a callback, taking Enter from mainActionOf so that key and
 * button agree. Nothing is changed here: the functions read the session as it was rendered and
 * hand back a callback, or undefined where nothing may happen.
 */
import { writtenAnswer } from './session-state.ts';
import type { QuizSession } from './use-quiz-session.ts';

/** What the main button does now; undefined while there is nothing to do. */
export interface MainAction {
  text: 'session.check' | 'session.nextQuestion' | 'session.seeResults';
  run: (() => void) | undefined;
}

export function mainActionOf(session: QuizSession): MainAction {
  const { state, question, questionIndex, grading } = session;
  if (state.reviewing !== null) {
    return { text: 'session.seeResults', run: () => session.dispatch({ type: 'review', position: null }) };
  }
  // A wrong answer is stored as false, so only undefined means open.
  const isAnswered = state.results[questionIndex] !== undefined;
  const isWritten = question?.type === 'short_answer' || question?.type === 'essay';
  if (!isAnswered && isWritten) {
    const canCheck = !grading && writtenAnswer(state, questionIndex).trim() !== '';
    return { text: 'session.check', run: canCheck ? () => void session.submitText() : undefined };
  }
  const isLast = state.position >= state.order.length - 1;
  const goOn = isLast ? session.finish : () => session.go(state.position + 1);
  return {
    text: isLast ? 'session.seeResults' : 'session.nextQuestion',
    run: question && isAnswered ? goOn : undefined,
  };
}

export const canGoBack = ({ state, grading }: QuizSession) =>
  state.reviewing === null && state.position > 0 && !grading;

const CHOICE_KEYS: Readonly<Record<string, number>> = { 1: 0, 2: 1, 3: 2, 4: 3 };
/** By their place too: with a Korean keyboard they write other letters. */
const TRUE_FALSE_KEYS: Readonly<Record<string, number>> = { 1: 0, o: 0, KeyO: 0, 2: 1, x: 1, KeyX: 1 };

/** What a key does in a session; undefined for one that means nothing here. */
export function keyAction(
  session: QuizSession,
  { key, code }: Pick<KeyboardEvent, 'key' | 'code'>,
): (() => void) | undefined {
  const { state, question } = session;
  if (key === 'Enter') return mainActionOf(session).run;
  if (key === 'ArrowLeft' && canGoBack(session)) return () => session.go(state.position - 1);
  // Unlike Enter, this key stops at the last question and doesn't finish the quiz.
  if (key === 'ArrowRight' && state.reviewing === null && state.position < state.order.length - 1) {
    return state.results[session.questionIndex] === undefined
      ? undefined
      : () => session.go(state.position + 1);
  }
  const isChoice = question?.type === 'multiple_choice';
  if (!isChoice && question?.type !== 'true_false') return undefined;
  // With Korean input the key is not "o", but the code is still KeyO, which gives 0.
  const choice = isChoice ? CHOICE_KEYS[key] : (TRUE_FALSE_KEYS[key.toLowerCase()] ?? TRUE_FALSE_KEYS[code]);
  const count = isChoice ? (question.choices?.length ?? 0) : 2;
  // Key 4 means index 3, so a question with three choices ignores it.
  return choice !== undefined && choice < count ? () => session.choose(choice) : undefined;
}
