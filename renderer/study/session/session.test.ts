/*
 * Checks the session state by running lists of actions on small attempts, then the saving of
 * answers against a fake submit, and last the comparison of note hashes. The state tests mostly go
 * through run, which starts from initQuizSession and applies the actions in the order of the list.
 * The saving test replaces the timers and moves the clock itself.
 */
import { describe, expect, it, test, vi } from 'vitest';
import type { StudyAnswerReply, StudyAttempt, StudyResult } from '#shared/study/study-records.ts';
import { answersOf } from './attempt-answers.ts';
import { changedStudyNoteIds } from './changed-notes.ts';
import {
  initQuizSession,
  progressStates,
  type QuizSessionAction,
  quizResultSummary,
  quizSessionReducer,
  writtenAnswer,
} from './session-state.ts';

const attempt = (changes: Partial<StudyAttempt> = {}): StudyAttempt => ({
  id: 'attempt',
  quiz_id: 'quiz',
  question_indices: [0, 1, 2, 3, 4],
  created_at: '',
  finished: false,
  answered_count: 0,
  correct_count: 0,
  ...changes,
});
const run = (actions: QuizSessionAction[], changes?: Partial<StudyAttempt>) =>
  actions.reduce(quizSessionReducer, initQuizSession(attempt(changes)));
const choice = (index: number) => ({ kind: 'choice', index }) as const;
const answered = (index: number, correct: boolean): QuizSessionAction => ({
  type: 'answered',
  index,
  correct,
  given: choice(0),
});

describe('an attempt', () => {
  it('goes on at the first open question, with the first answer to each', () => {
    // Question 2 is asked first and has a result, so the first open place is 1, which holds
    // question 0. By created_at the acceptance comes first but is skipped, so the text from '2'
    // wins over the one from '3'.
    const state = initQuizSession(
      attempt({
        question_indices: [2, 0, 1],
        results: { 2: false },
        partial: [2],
        answers: [
          { question_index: 2, accepted_by_user: true, created_at: '1' },
          { question_index: 2, answer_text: 'later', created_at: '3' },
          { question_index: 2, answer_text: 'first', created_at: '2' },
        ],
      }),
    );
    expect(state).toMatchObject({ position: 1, finished: false });
    expect(writtenAnswer(state, 2)).toBe('first');
    expect(progressStates(state)).toEqual(['partial', 'pending', 'pending']);
    // No question is open here either, but an empty order doesn't count as finished.
    expect(initQuizSession(attempt({ question_indices: [] })).finished).toBe(false);
    expect(initQuizSession(attempt({ question_indices: [1], results: { 1: false } })).finished).toBe(true);
  });

  it('keeps what was typed for each question, and an answer as it was given', () => {
    // Place 9 is outside the five questions, so that move changes nothing. The second answer to
    // question 2 is dropped, because the first has already set a result.
    const state = run([
      { type: 'draft', index: 0, text: 'half an essay' },
      { type: 'go', position: 1 },
      { type: 'draft', index: 1, text: 'another' },
      { type: 'go', position: 9 },
      { type: 'go', position: 0 },
      answered(2, true),
      answered(2, false),
    ]);
    expect([state.position, writtenAnswer(state, 0), state.results[2]]).toEqual([0, 'half an essay', true]);
  });

  it('ends with the questions that were written', () => {
    // Place 4 is gone once three questions remain, so the position falls back to 2, and with all
    // three answered the attempt is finished.
    const waiting = [answered(0, true), answered(1, true), answered(2, false), { type: 'go', position: 4 }];
    const short = run([...waiting, { type: 'written', count: 3 }] as QuizSessionAction[]);
    expect(short).toMatchObject({ order: [0, 1, 2], shortAt: 2, position: 2, finished: true });
    // From place 0 nothing has to move: shortAt is the smaller of 0 and 2.
    expect(run([{ type: 'written', count: 3 }])).toMatchObject({ shortAt: 0, position: 0, finished: false });
    expect(run([{ type: 'written', count: 5 }]).shortAt).toBeNull();
  });

  it('asks again whatever was not right', () => {
    const graded: StudyAnswerReply = { question_result: false, grade: 'partial', met_points: [0] };
    // Question 3 gets no result, since its reply names another attempt, yet it counts as wrong.
    // Three of five are in retry, so 5 - 3 = 2 are right, one is partial and 3 - 1 = 2 are wrong.
    const state = run([
      answered(0, true),
      answered(1, false),
      { type: 'server', attemptId: 'attempt', index: 2, reply: graded, given: { kind: 'text', text: 'x' } },
      { type: 'server', attemptId: 'an earlier one', index: 3, reply: { question_result: true } },
      answered(4, false),
      { type: 'accept', index: 4 },
    ]);
    expect(quizResultSummary(state)).toEqual({ correct: 2, partial: 1, wrong: 2, retry: [1, 2, 3] });
  });
});

test('answers that could not be saved are tried again without the quiz, and are there when it is opened', async () => {
  vi.useFakeTimers();
  const sent: unknown[] = [];
  let isOnline = false;
  const submit = async (submission: unknown): Promise<StudyResult<StudyAnswerReply>> => {
    if (!isOnline) return { ok: false, error: { kind: 'network' } };
    sent.push(submission);
    return { ok: true, value: { question_result: false } };
  };
  const answers = answersOf('attempt', submit);
  const given = { kind: 'text', text: 'leaf' } as const;
  answers.keep({ type: 'answered', index: 1, correct: false, given });
  answers.save({ question_index: 1, answer_text: 'leaf' });
  answers.keep({ type: 'accept', index: 1 });
  answers.save({ question_index: 1, accept: true });
  expect(await answers.retry()).toBe(false);

  // A second call with the same id must find what the first one kept. Replayed in order, the
  // answer sets false with its text and the acceptance then turns it to true; question 0 is still
  // open, so the position is 0.
  const reopened = initQuizSession(attempt(), answersOf('attempt', submit).kept);
  expect([reopened.results[1], reopened.given[1], reopened.position]).toEqual([true, given, 0]);
  isOnline = true;
  // Nothing calls retry after the connection is back; the clock alone brings the saves out, the
  // answer before its acceptance.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(answers.hasFailed).toBe(false);
  expect(sent).toEqual([
    { question_index: 1, answer_text: 'leaf' },
    { question_index: 1, accept: true },
  ]);
  vi.useRealTimers();
});

test('notes that have changed: only what can be compared is', () => {
  // Only a is reported: b is equal, c has a prefix on one side only, and d has nothing to be
  // compared with.
  const then = { a: 'one', b: 'one', c: 'v2:one', d: 'one' };
  expect(changedStudyNoteIds(then, { a: 'two', b: 'one', c: 'two' })).toEqual(['a']);
});
