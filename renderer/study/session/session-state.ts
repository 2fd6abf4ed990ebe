import type { StudyAnswerReply, StudyAttempt, StudyStoredAnswer } from '#shared/study/study-records.ts';

/** One attempt at a quiz, as it stands on the screen. Questions go by their index in the quiz. */

export type GivenAnswer = { kind: 'choice'; index: number } | { kind: 'text'; text: string };

type ByQuestion<Value> = Readonly<Record<number, Value>>;

export interface StudyQuizSessionState {
  readonly attemptId: string;
  /** The questions as they are asked. */
  readonly order: readonly number[];
  /** In `order`: the one that is being answered. */
  readonly position: number;
  readonly finished: boolean;
  /** In `order`: the one that is looked at again from the results. */
  readonly reviewing: number | null;
  /** True where the answer is right. */
  readonly results: ByQuestion<boolean>;
  readonly given: ByQuestion<GivenAnswer>;
  /** Questions that were partly right when the attempt was loaded. */
  readonly serverPartial: readonly number[];
  /** How essays were graded. */
  readonly essay: ByQuestion<StudyAnswerReply>;
  /** What was typed and not yet given. */
  readonly drafts: ByQuestion<string>;
  /** Where the quiz ended early, since fewer questions were written than wanted. */
  readonly shortAt: number | null;
}

export type QuizSessionAction =
  | { type: 'reset'; state: StudyQuizSessionState }
  | { type: 'answered'; index: number; correct: boolean; given: GivenAnswer }
  | { type: 'server'; attemptId: string; index: number; reply: StudyAnswerReply; given?: GivenAnswer }
  | { type: 'accept'; index: number }
  | { type: 'draft'; index: number; text: string }
  | { type: 'go'; position: number }
  | { type: 'finish' }
  | { type: 'review'; position: number | null }
  | { type: 'written'; count: number };

/** The first answer to a question counts. */
function givenFromAnswers(answers: readonly StudyStoredAnswer[]): ByQuestion<GivenAnswer> {
  const given: Record<number, GivenAnswer> = {};
  const inOrder = answers.toSorted((one, other) =>
    one.created_at === other.created_at ? 0 : one.created_at < other.created_at ? -1 : 1,
  );
  for (const { question_index, accepted_by_user, choice_index, answer_text } of inOrder) {
    if (accepted_by_user || given[question_index]) continue;
    if (typeof choice_index === 'number') given[question_index] = { kind: 'choice', index: choice_index };
    else if (typeof answer_text === 'string') given[question_index] = { kind: 'text', text: answer_text };
  }
  return given;
}

const hasAllResults = ({ order, results }: Pick<StudyQuizSessionState, 'order' | 'results'>) =>
  order.length > 0 && order.every((index) => results[index] !== undefined);

/** `earlier` brings what the window still knows of the attempt, and the service perhaps doesn't. */
export function initQuizSession(
  attempt: StudyAttempt,
  earlier: readonly QuizSessionAction[] = [],
): StudyQuizSessionState {
  const loaded: StudyQuizSessionState = {
    attemptId: attempt.id,
    order: attempt.question_indices,
    position: 0,
    finished: false,
    reviewing: null,
    results: { ...attempt.results },
    given: givenFromAnswers(attempt.answers ?? []),
    serverPartial: attempt.partial ?? [],
    essay: {},
    drafts: {},
    shortAt: null,
  };
  const state = earlier.reduce(quizSessionReducer, loaded);
  const firstOpen = state.order.findIndex((index) => state.results[index] === undefined);
  return { ...state, position: Math.max(0, firstOpen), finished: hasAllResults(state) };
}

export function quizSessionReducer(
  state: StudyQuizSessionState,
  action: QuizSessionAction,
): StudyQuizSessionState {
  switch (action.type) {
    case 'reset':
      return action.state;
    case 'answered': {
      const { index, correct, given } = action;
      if (state.results[index] !== undefined) return state;
      return {
        ...state,
        results: { ...state.results, [index]: correct },
        given: { ...state.given, [index]: given },
      };
    }
    case 'server': {
      const { attemptId, index, reply, given } = action;
      if (attemptId !== state.attemptId) return state;
      return {
        ...state,
        results: { ...state.results, [index]: reply.question_result },
        given: given && !state.given[index] ? { ...state.given, [index]: given } : state.given,
        essay: reply.grade ? { ...state.essay, [index]: reply } : state.essay,
      };
    }
    case 'accept':
      return { ...state, results: { ...state.results, [action.index]: true } };
    case 'draft':
      return { ...state, drafts: { ...state.drafts, [action.index]: action.text } };
    case 'go':
      return action.position in state.order ? { ...state, position: action.position } : state;
    case 'finish':
      return { ...state, finished: true, reviewing: null };
    case 'review':
      return { ...state, reviewing: action.position };
    case 'written':
      return keepWritten(state, action.count);
  }
}

/** Nothing more comes: the quiz ends with the questions that there are. */
function keepWritten(state: StudyQuizSessionState, count: number): StudyQuizSessionState {
  const order = state.order.filter((index) => index < count);
  if (order.length === state.order.length) return state;
  const last = order.length - 1;
  const shortened = { ...state, order, shortAt: Math.min(state.position, last) };
  if (state.position <= last) return shortened;
  return {
    ...shortened,
    position: Math.max(0, last),
    finished: state.finished || hasAllResults(shortened),
  };
}

/** What stands in the field of a written question. */
export function writtenAnswer({ given, drafts }: StudyQuizSessionState, index: number): string {
  const answer = given[index];
  return answer?.kind === 'text' ? answer.text : (drafts[index] ?? '');
}

const isPartial = ({ serverPartial, essay }: StudyQuizSessionState, index: number) =>
  essay[index] ? essay[index].grade === 'partial' : serverPartial.includes(index);

export type QuestionProgress = 'pending' | 'correct' | 'partial' | 'wrong';

export function progressOf(state: StudyQuizSessionState, index: number): QuestionProgress {
  const result = state.results[index];
  if (result === undefined) return 'pending';
  if (result) return 'correct';
  return isPartial(state, index) ? 'partial' : 'wrong';
}

/** In the order of the questions. */
export const progressStates = (state: StudyQuizSessionState): QuestionProgress[] =>
  state.order.map((index) => progressOf(state, index));

export interface QuizResultSummary {
  correct: number;
  partial: number;
  wrong: number;
  /** The questions that were not answered right. */
  retry: number[];
}

export function quizResultSummary(state: StudyQuizSessionState): QuizResultSummary {
  const retry = state.order.filter((index) => !state.results[index]);
  const partial = retry.filter((index) => isPartial(state, index)).length;
  return { correct: state.order.length - retry.length, partial, wrong: retry.length - partial, retry };
}
