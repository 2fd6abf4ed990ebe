/*
 * Sends a request for a quiz, reads the reply as a stream of events, and tells the listener of
 * progress, the quiz's id and each state that can be answered. streamQuiz passes the bytes through
 * a decoder and a line splitter into QuizInProgress; the closing envelope, not the events before
 * it, decides the result. If that fails without a status after the quiz got its id, pickUp follows
 * the stored quiz at the service instead.
 */
import { randomUUID } from 'node:crypto';
import { followStudyQuiz } from '#shared/study/follow-quiz.ts';
import type { StudyGeneration, StudyResult } from '#shared/study/study-records.ts';
import { GENERATION_IDLE_MS, GENERATION_TOTAL_MS } from './constants.ts';
import { EventLines, type StreamEvent } from './event-lines.ts';
import { type LiveStudyQuiz, QuizInProgress, type StudyRequest } from './live-quiz.ts';
import { classifyThrown, finishStudyError, mapStudyHttpError, studyFailure } from './service-errors.ts';
import { lookAtQuiz, openStudyRequest, readJson, readStudyAttempt, readStudyQuiz } from './study-service.ts';

export interface GenerationListener {
  /** The user has given it up, or leaves the account. */
  readonly signal: AbortSignal;
  readonly onProgress: (progress: { done: number; total: number }) => void;
  /** With each further question. */
  readonly onLive: (live: LiveStudyQuiz) => void;
  /** From here on the service finishes the quiz by itself. */
  readonly onNamed: (quizId: string) => void;
}

type Result = StudyResult<StudyGeneration>;

/** Has the service write a quiz, and hands it over question by question. When the connection breaks, it is waited for. */
export async function generateStudyQuiz(
  request: StudyRequest,
  listener: GenerationListener,
): Promise<Result> {
  const quiz = new QuizInProgress(request);
  const result = await streamQuiz(request, quiz, listener);
  if (result.ok) return result;
  // Without a status the service has not refused it: only the connection is gone.
  const goesOn = result.error.status === undefined && quiz.quizId !== undefined;
  const stored = goesOn ? await pickUp(quiz.quizId, request, listener) : undefined;
  return stored ?? { ok: false, error: await finishStudyError('generate', result.error) };
}

async function streamQuiz(
  request: StudyRequest,
  quiz: QuizInProgress,
  { signal, onProgress, onLive, onNamed }: GenerationListener,
): Promise<Result> {
  // Aborts the request when nothing has arrived for 90 seconds. Every chunk starts this wait anew,
  // whereas the total limit of 15 minutes below runs on regardless.
  const silence = new AbortController();
  const hush = () => silence.abort(new Error('The study service has fallen silent'));
  let timer = setTimeout(hush, GENERATION_IDLE_MS);
  try {
    const reply = await openStudyRequest('POST', '/quizzes/generate?stream=questions', {
      body: JSON.stringify(request),
      headers: { 'Idempotency-Key': randomUUID() },
      signal: AbortSignal.any([signal, silence.signal, AbortSignal.timeout(GENERATION_TOTAL_MS)]),
    });
    if (!reply.ok) {
      return { ok: false, error: mapStudyHttpError(reply.status, readJson(await reply.text()), true) };
    }

    const lines = new EventLines();
    const decoder = new TextDecoder();
    // Data of the latest event that is neither progress nor part of the quiz. A later one replaces
    // it, so the final such event counts.
    let envelope = '';
    const take = (event: StreamEvent) => {
      if (event.name === 'progress') {
        const progress = readProgress(event.data);
        if (progress) onProgress(progress);
      } else if (event.name && QUIZ_EVENTS.has(event.name)) {
        // Asked before the event is taken, so that onNamed is called once, at the event that
        // brings the id, and before onLive.
        const wasNamed = quiz.quizId !== undefined;
        const live = quiz.take(event);
        if (quiz.quizId && !wasNamed) onNamed(quiz.quizId);
        if (live) onLive(live);
      } else envelope = event.data;
    };
    for await (const chunk of reply.body ?? []) {
      clearTimeout(timer);
      timer = setTimeout(hush, GENERATION_IDLE_MS);
      // A chunk may end in the middle of a character; the decoder keeps the started bytes for the
      // next one.
      for (const event of lines.add(decoder.decode(chunk, { stream: true }))) take(event);
    }
    // Empties the decoder first, then takes the line that no newline ended: the envelope may be in
    // it.
    for (const event of [...lines.add(decoder.decode()), ...lines.end()]) take(event);
    return readEnvelope(envelope);
  } catch (error) {
    return { ok: false, error: classifyThrown(error, signal) };
  } finally {
    clearTimeout(timer);
  }
}

const QUIZ_EVENTS: ReadonlySet<string> = new Set(['quiz', 'attempt', 'question']);

function readProgress(data: string): { done: number; total: number } | undefined {
  // Object() turns null into an empty object, so destructuring can't throw on it.
  const { done, total } = Object(readJson(data));
  return typeof done === 'number' && typeof total === 'number' ? { done, total } : undefined;
}

/** The last that the stream says: how the generation ended, and the whole quiz. */
function readEnvelope(data: string): Result {
  const { status, body } = Object(readJson(data));
  // No status is passed on here: a stream that ended without its envelope counts as a broken
  // connection, and the quiz may still be picked up.
  if (typeof status !== 'number') return studyFailure('generation_failed', { serverCode: 'no_result' });
  if (status < 200 || status > 299) return { ok: false, error: mapStudyHttpError(status, body, true) };
  const { quiz, attempt } = Object(body);
  if (readStudyQuiz(quiz) && readStudyAttempt(attempt)) return { ok: true, value: body };
  return studyFailure('generation_failed', { status, serverCode: 'undecodable_quiz' });
}

/**
 * Undefined tells the caller to report the stream's own failure.
 */
async function pickUp(
  quizId: string,
  { settings }: StudyRequest,
  { signal, onLive }: GenerationListener,
): Promise<Result | undefined> {
  const stored = await followStudyQuiz(() => lookAtQuiz(quizId), {
    signal,
    // The stored quiz carries its attempt inside; it is taken out and given the quiz's id, so that
    // listeners get the same shape as from the stream.
    onMore: ({ latest_attempt: attempt, ...quiz }) => {
      if (attempt) onLive({ quiz, attempt: { ...attempt, quiz_id: quizId } });
    },
  });
  // A quiz without a question would be waited at for ever.
  if (!stored?.latest_attempt || stored.questions.length === 0) return undefined;
  const { latest_attempt, ...quiz } = stored;
  const attempt = { ...latest_attempt, quiz_id: quizId };
  return { ok: true, value: { quiz, attempt, requested_count: settings.count } };
}
