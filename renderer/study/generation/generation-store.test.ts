/*
 * Drives the generation store through a fake API, without rendering anything. `startQuiz` returns
 * handles that push live questions and end the request, so a test decides the order of events, and
 * `offered` reads what a screen would be given at that moment. The store's map lives as long as
 * the module, so the tests use separate keys, 'a' and 'b'.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { StudyGenerateAnswer } from '#bridge/contract/study.ts';
import type { StudyAttempt, StudyQuestion, StudyQuiz } from '#shared/study/study-records.ts';
import { textsOf } from '#tests/texts.ts';
import {
  clearStudyGeneration,
  dismissStudyGeneration,
  getStudyGeneration,
  type StudyApi,
  startStudyGeneration,
  studyGenerationSeed,
} from './generation-store.ts';
import { nextStage, studyStageFor } from './stages.ts';

const tracked: [string, Record<string, unknown>][] = [];
// It reaches for a window's connection.
vi.mock('#renderer/foundation/analytics.ts', () => ({
  trackProductEvent: async (name: string, properties: Record<string, unknown>) =>
    tracked.push([name, properties]),
}));
beforeEach(() => {
  // Emptied in place, because the mock pushes to this same array.
  tracked.length = 0;
});

/**
 * A sparse array: it has the length that the store compares, but no questions in it.
 */
const quizOf = (count: number) => ({ questions: Array<StudyQuestion>(count) }) as StudyQuiz;
/**
 * Four indices mean four requested questions; a failed quiz takes its requested count from here.
 */
const attempt = { id: 'attempt', question_indices: [0, 1, 2, 3] } as StudyAttempt;

function startQuiz(key: string) {
  const { promise, resolve } = Promise.withResolvers<StudyGenerateAnswer>();
  // The store makes the id itself, so it is picked up when `generate` is called.
  let requestId = '';
  let live: Parameters<StudyApi['onGenerateLive']>[0] = () => {};
  const generate = vi.fn((request: { requestId: string }) => {
    requestId = request.requestId;
    return promise;
  });
  const api = {
    generate,
    onGenerateProgress: () => () => {},
    onGenerateLive: (listener: typeof live) => {
      live = listener;
      return () => {};
    },
  } as unknown as StudyApi;
  const settings = { kinds: [], count: 4, difficulty: 'easy', model: '', focus: ' ', language: '' } as const;
  const start = () =>
    startStudyGeneration(key, {
      api,
      accountId: 'ann',
      entry: 'note_tab',
      focusPreset: 'none',
      input: { noteIds: ['note'], untitledTitle: '', settings: { ...settings, kinds: [] } },
    });
  // Runs synchronously as far as the wait for `generate`, so the live listener and `requestId` are
  // set before `write` can be called.
  const running = start();
  return {
    again: start,
    generate,
    write: (count: number, id = requestId) =>
      live({ accountId: 'ann', requestId: id, quiz: quizOf(count), attempt }),
    async end(answer: StudyGenerateAnswer) {
      resolve(answer);
      // Lets the store set its final entry before the test looks at it.
      await running;
    },
  };
}

const offered = (key: string) => {
  const entry = getStudyGeneration(key);
  return entry && studyGenerationSeed(entry, textsOf('study'));
};

test('a quiz is offered with its first question, and what was written when it fails', async () => {
  const quiz = startQuiz('a');
  // Returns at once, since the first one still runs.
  await quiz.again();
  expect(quiz.generate).toHaveBeenCalledOnce();
  expect(offered('a')).toBeUndefined();
  quiz.write(2, 'of another quiz');
  expect(offered('a')).toBeUndefined();
  quiz.write(2);
  // Fewer questions than before: ignored, so two are still offered.
  quiz.write(1);
  expect(offered('a')).toMatchObject({ liveKey: 'a', quiz: quizOf(2) });
  // Has no effect while the quiz runs; the failure below still finds its two questions.
  clearStudyGeneration('a');
  await quiz.end({ ok: false, error: { kind: 'network' }, inputChars: 200_000 });
  expect(offered('a')).toMatchObject({ notice: 'Only 2 of 4 questions could be made.' });
  expect(offered('a')).not.toHaveProperty('liveKey');
  expect(tracked.map(([name]) => name)).toEqual(['study_quiz_requested', 'study_quiz_failed']);
  // An input of exactly 200,000 belongs to the lower bucket, and the stage is `starting` because
  // no progress was reported.
  expect(tracked[1]?.[1]).toMatchObject({
    input_size: '100k_200k',
    stage: 'starting',
    error_kind: 'network',
  });
  clearStudyGeneration('a');
  expect(getStudyGeneration('a')).toBeUndefined();
});

test('a quiz that the user closed is not opened again, but the next one is', async () => {
  const first = startQuiz('b');
  first.write(1);
  dismissStudyGeneration('b');
  const value = { quiz: quizOf(4), attempt, requested_count: 4 };
  await first.end({ ok: true, value, inputChars: 10 });
  // The dismissal outlasts the change to `done`; the next start under the same key drops it.
  expect(offered('b')).toBeUndefined();
  const second = startQuiz('b');
  await second.end({ ok: true, value, inputChars: 10 });
  expect(offered('b')).toEqual({ quiz: value.quiz, attempt, accountId: 'ann' });
});

test('no stage is left out on the way from the first', () => {
  const writing = studyStageFor({ done: 2, total: 10 });
  expect(studyStageFor({ done: 0, total: 10 }).name).toBe('choosing');
  // Writing has begun, yet the stage between is shown first.
  expect(nextStage(studyStageFor(undefined), writing).name).toBe('choosing');
  expect(nextStage({ name: 'choosing' }, writing)).toEqual({ name: 'writing', done: 2, total: 10 });
});
