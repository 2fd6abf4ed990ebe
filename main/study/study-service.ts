/*
 * Talks to the study service over HTTP and turns replies into results that carry either a value or
 * a classified error. A request passes from a named operation through `studyJson` and `ask` to
 * `studyFetch`, which repeats it where that is harmless, and on to `openStudyRequest`, which sends
 * it as the current account. On the way back a reader checks the body's shape, and
 * `finishStudyError` refines and reports failures. Media takes a shorter path, since its body is
 * bytes and not JSON. No state is kept here between calls.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { currentAccount } from '#main/accounts/current-account.ts';
import { AUTH_FETCH_ERROR } from '#main/accounts/sign-in/account-session.ts';
import { refuseLoginPage } from '#main/foundation/network/login-page.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { CodedError } from '#shared/coded-error.ts';
import type { StoredStudyQuiz } from '#shared/study/follow-quiz.ts';
import type {
  StudyAnswerReply,
  StudyAnswerSubmission,
  StudyAttempt,
  StudyQuizSources,
  StudyQuizSummary,
  StudyResult,
} from '#shared/study/study-records.ts';
import {
  HISTORY_PAGE_SIZE,
  LOOK_TIMEOUT_MS,
  MAX_TRIES,
  REQUEST_TIMEOUT_MS,
  RETRY_WAIT_MS,
} from './constants.ts';
import {
  classifyThrown,
  finishStudyError,
  isSignInFailure,
  mapStudyHttpError,
  studyFailure,
} from './service-errors.ts';

/** The cloud's study service, as the account whose work is running. It writes, keeps and grades quizzes. */

type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';

/** What may be sent twice without harm. */
const IDEMPOTENT: ReadonlySet<Method> = new Set(['GET', 'PUT', 'DELETE']);

/**
 * The body stays as bytes because media and JSON take the same way; whoever needs text decodes it.
 */
interface StudyReply {
  readonly ok: boolean;
  readonly status: number;
  readonly bytes: Uint8Array;
}

/** The reply as it comes; fails where the service could not be reached. `signal` ends it at any time. */
export async function openStudyRequest(
  method: Method,
  path: string,
  request: { body?: string | FormData; headers?: Record<string, string>; signal: AbortSignal },
): Promise<Response> {
  const address = `${serviceSetting('aiUrl')}/study${path}`;
  const account = currentAccount();
  // Thrown, not returned: `studyFetch` recognises this code and gives up at once, and
  // `classifyThrown` makes it `login_required`.
  if (!account) throw new CodedError('not_authenticated', AUTH_FETCH_ERROR.notAuthenticated);
  return refuseLoginPage(await account.authenticatedFetch(address, { method, ...request }, { timeoutMs: 0 }));
}

/** The whole reply. */
export async function studyFetch(
  method: Method,
  path: string,
  body?: string | FormData,
  timeoutMs = REQUEST_TIMEOUT_MS,
): Promise<StudyReply> {
  // Has no end condition because the last try leaves by a return or a throw. An error status such
  // as 500 is a reply and is returned at once; only thrown failures are repeated.
  for (let attempt = 1; ; attempt++) {
    try {
      // Made anew for each try, as a signal that has timed out stays aborted. It also covers
      // reading the body below.
      const signal = AbortSignal.timeout(timeoutMs);
      const reply = await openStudyRequest(method, path, { ...(body && { body }), signal });
      return { ok: reply.ok, status: reply.status, bytes: new Uint8Array(await reply.arrayBuffer()) };
    } catch (error) {
      // A POST or PATCH may have taken effect although its reply was lost, so it is sent once.
      // Without a valid sign-in another try would fail the same way.
      if (!IDEMPOTENT.has(method) || attempt === MAX_TRIES || isSignInFailure(error)) throw error;
      // The pause grows with each try: once RETRY_WAIT_MS after the first, twice that after the
      // second.
      await sleep(RETRY_WAIT_MS * attempt);
    }
  }
}

/** Undefined where it is no JSON. */
export function readJson(text: string): unknown {
  // An error reply may carry plain text or HTML. Its status still has to reach the caller, so bad
  // JSON must not throw.
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

const textOf = (bytes: Uint8Array) => Buffer.from(bytes).toString('utf8');

/** Takes from a reply's body what the operation needs, or nothing when it isn't there. */
type Read<Value> = (body: unknown) => Value | undefined;

/** Without telling anybody of a failure. */
async function ask<Value>(
  method: Method,
  path: string,
  read: Read<Value>,
  { body, timeoutMs }: { body?: unknown; timeoutMs?: number } = {},
): Promise<StudyResult<Value>> {
  try {
    const reply = await studyFetch(
      method,
      path,
      body === undefined ? undefined : JSON.stringify(body),
      timeoutMs,
    );
    const answer = readJson(textOf(reply.bytes));
    if (!reply.ok) return { ok: false, error: mapStudyHttpError(reply.status, answer) };
    // A successful status is not enough: a body that the reader doesn't recognise becomes
    // `api_error`. Readers therefore use undefined for a mismatch, and null remains a valid value.
    const value = read(answer);
    return value === undefined ? studyFailure('api_error', { status: reply.status }) : { ok: true, value };
  } catch (error) {
    return { ok: false, error: classifyThrown(error) };
  }
}

/**
 * Adds to `ask` what concerns the user and the developers; the operation name ends up in the
 * defect report.
 */
async function studyJson<Value>(operation: string, ...request: Parameters<typeof ask<Value>>) {
  const result = await ask(...request);
  return result.ok ? result : { ok: false as const, error: await finishStudyError(operation, result.error) };
}

/**
 * Lets readers destructure whatever arrived: null, a number or undefined gives an empty object,
 * whose fields then fail the checks.
 */
const recordOf = (value: unknown) =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {};

/**
 * Checks just the two fields that tell an attempt from another reply; the rest of the body is
 * taken as it comes.
 */
export const readStudyAttempt: Read<StudyAttempt> = (body) => {
  const { id, question_indices } = recordOf(body);
  return typeof id === 'string' && Array.isArray(question_indices) ? (body as StudyAttempt) : undefined;
};

export const readStudyQuiz: Read<StoredStudyQuiz> = (body) => {
  const { id, questions } = recordOf(body);
  return typeof id === 'string' && Array.isArray(questions) ? (body as StoredStudyQuiz) : undefined;
};

/** The id of what was changed: a reply without it is somebody else's. */
const readChange =
  (changedId: string): Read<null> =>
  (body) =>
    recordOf(body).id === changedId ? null : undefined;

/**
 * Encoded so that a slash or question mark in an id can't change the path: "a/b" becomes "a%2Fb".
 */
const quizPath = (quizId: string) => `/quizzes/${encodeURIComponent(quizId)}`;
const mediaPath = (quizId: string, name: string) => `${quizPath(quizId)}/media/${encodeURIComponent(name)}`;

export function listQuizzes(
  noteId: string | null,
  offset: number,
): Promise<StudyResult<{ quizzes: StudyQuizSummary[]; hasMore: boolean }>> {
  const query = new URLSearchParams({
    view: 'summary',
    limit: String(HISTORY_PAGE_SIZE),
    offset: String(offset),
  });
  // Without a note, the list is not narrowed to one.
  if (noteId) query.set('note_id', noteId);
  return studyJson('list_quizzes', 'GET', `/quizzes?${query}`, (body) => {
    const { quizzes, has_more } = recordOf(body);
    // A missing or odd `has_more` counts as false, so paging stops there.
    return Array.isArray(quizzes) ? { quizzes, hasMore: has_more === true } : undefined;
  });
}

export const getQuiz = (quizId: string) => studyJson('get_quiz', 'GET', quizPath(quizId), readStudyQuiz);

/** For looking again and again: one failure more or less says nothing. */
export const lookAtQuiz = (quizId: string) =>
  ask('GET', quizPath(quizId), readStudyQuiz, { timeoutMs: LOOK_TIMEOUT_MS });

/**
 * PATCH is not among the repeatable methods, so a lost reply surfaces as a failure even if the
 * title was changed.
 */
export const renameQuiz = (quizId: string, title: string | null) =>
  studyJson('rename_quiz', 'PATCH', quizPath(quizId), readChange(quizId), { body: { title } });

/** One that is gone already is what the user wants. */
export async function deleteQuiz(quizId: string): Promise<StudyResult<null>> {
  // DELETE is repeated after a lost reply. If the first one went through, the second gets a 404,
  // which has to count as success.
  const result = await studyJson('delete_quiz', 'DELETE', quizPath(quizId), readChange(quizId));
  return result.ok || result.error.kind !== 'not_found' ? result : { ok: true, value: null };
}

/** Without indices, over the whole quiz. */
export const startAttempt = (quizId: string, questionIndices?: readonly number[]) =>
  studyJson('start_attempt', 'POST', `${quizPath(quizId)}/attempts`, readStudyAttempt, {
    body: { question_indices: questionIndices },
  });

/**
 * Sent once, so that a lost reply can't make the same answer count twice. Any reply without a
 * boolean `question_result` is refused.
 */
export const submitAnswer = (attemptId: string, submission: StudyAnswerSubmission) =>
  studyJson<StudyAnswerReply>(
    'submit_answer',
    'POST',
    `/attempts/${encodeURIComponent(attemptId)}/answers`,
    (body) => (typeof recordOf(body).question_result === 'boolean' ? (body as StudyAnswerReply) : undefined),
    { body: submission },
  );

export const getSources = (quizId: string) =>
  studyJson<StudyQuizSources>('get_sources', 'GET', `${quizPath(quizId)}/sources`, (body) => {
    const { sources, media } = recordOf(body);
    return Array.isArray(sources) && Array.isArray(media) ? { sources, media } : undefined;
  });

/** Null where the service has none of that name. */
export async function loadMedia(quizId: string, name: string): Promise<StudyResult<Uint8Array | null>> {
  try {
    const reply = await studyFetch('GET', mediaPath(quizId, name));
    if (reply.ok) return { ok: true, value: reply.bytes };
    // Tested before the error mapping, which would make it a `not_found` failure.
    if (reply.status === 404) return { ok: true, value: null };
    const error = mapStudyHttpError(reply.status, readJson(textOf(reply.bytes)));
    return { ok: false, error: await finishStudyError('load_media', error) };
  } catch (error) {
    return { ok: false, error: classifyThrown(error) };
  }
}

export interface StudyMedium {
  readonly name: string;
  readonly type: 'audio/aac' | 'application/pdf';
  readonly bytes: Uint8Array<ArrayBuffer>;
}

/** Fails when the service refuses it, and as the network does. */
export async function storeMedia(quizId: string, { name, type, bytes }: StudyMedium): Promise<void> {
  const form = new FormData();
  form.set('file', new File([bytes], name, { type }));
  const reply = await studyFetch('PUT', mediaPath(quizId, name), form);
  if (reply.ok) return;
  // The status decides nothing here: every reply that isn't ok throws the same class, while a
  // failed connection keeps its own error. Callers can tell by the class whether the service
  // answered.
  const { status, serverCode = '' } = mapStudyHttpError(reply.status, readJson(textOf(reply.bytes)));
  throw new StudyMediaRefusedError(`Study media upload failed: ${status} ${serverCode}`);
}

/** The service has seen the piece and doesn't take it. */
export class StudyMediaRefusedError extends Error {
  override readonly name = 'StudyMediaRefusedError';
}
