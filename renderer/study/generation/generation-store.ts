/*
 * Runs quiz generations outside React and keeps their entries in a module-level map, so they
 * survive the unmounting of a form. `startStudyGeneration` listens for progress and live
 * questions, replaces the entry with each accepted change and ends it as `done` or `failed`.
 * `useStudyGeneration` lets components follow an entry, and `studyGenerationSeed` turns it into
 * what a screen opens. An ended entry stays until it is cleared or a new start replaces it.
 */
import { useSyncExternalStore } from 'react';
import type { DomainClient } from '#bridge/client/api.ts';
import type { StudyGenerateAnswer } from '#bridge/contract/study.ts';
import { trackProductEvent } from '#renderer/foundation/analytics.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import type { StudyFocusPreset } from '#shared/study/study-focus.ts';
import type { StudyError, StudyGenerateInput } from '#shared/study/study-records.ts';
import { studyShortQuizNotice } from '#shared/study/study-texts.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';
import type { StudySessionSeed } from '../session/session-seed.ts';
import { inputSizeBucket } from './input-size.ts';
import { type StudyProgress, studyStageFor } from './stages.ts';

/**
 * The quizzes that are being made. They go on whatever the window shows, and what came of them waits for the screen that
 * asked. One at a time for each key.
 */

export type StudyApi = DomainClient<'study'>;

/**
 * `live` is the quiz as far as it is written; after a failure it is what can still be offered.
 */
type State =
  | { state: 'running'; progress?: StudyProgress; live?: StudySessionSeed }
  | { state: 'done'; seed: StudySessionSeed; requestedCount: number }
  | { state: 'failed'; error: StudyError; live?: StudySessionSeed };

export type StudyGenerationEntry = State & {
  noteIds: readonly string[];
  /** The user has closed the quiz. */
  dismissed: boolean;
};

/**
 * Entries are replaced, not changed in place: `useSyncExternalStore` compares them by identity and
 * would miss a mutation.
 */
const entries = new Map<string, StudyGenerationEntry>();
const listeners = new Set<() => void>();

function tell(): void {
  for (const listener of listeners) listener();
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** `scope` tells the screens of one account apart. */
export function studyGenerationKey(accountId: AccountId, scope: string): string {
  return `${accountId ?? 'device'}:${scope}`;
}

export function useStudyGeneration(key: string): StudyGenerationEntry | undefined {
  return useSyncExternalStore(subscribe, () => entries.get(key));
}

export const getStudyGeneration = (key: string) => entries.get(key);

export function dismissStudyGeneration(key: string): void {
  const entry = entries.get(key);
  if (!entry || entry.dismissed) return;
  entries.set(key, { ...entry, dismissed: true });
  tell();
}

/** One that runs stays. */
export function clearStudyGeneration(key: string): void {
  if (entries.get(key)?.state === 'running') return;
  // `delete` gives false for an unknown key, so the listeners aren't told when nothing changed.
  if (entries.delete(key)) tell();
}

export interface StudyGenerationStart {
  api: StudyApi;
  accountId: AccountId;
  input: StudyGenerateInput;
  /** The screen that it was started from. */
  entry: 'note_tab' | 'home_banner';
  focusPreset: StudyFocusPreset | 'custom' | 'none';
}

/** Does nothing while the key's last one runs. */
export async function startStudyGeneration(
  key: string,
  { api, accountId, input, entry, focusPreset }: StudyGenerationStart,
): Promise<void> {
  if (entries.get(key)?.state === 'running') return;
  // Drops the last outcome along with its `dismissed` mark, which `set` would otherwise carry over
  // to the new quiz.
  entries.delete(key);
  const { noteIds, settings } = input;
  const set = (state: State) => {
    // Takes `dismissed` from the current entry, because the user may close the quiz while it is
    // still being written.
    entries.set(key, { ...state, noteIds, dismissed: entries.get(key)?.dismissed ?? false });
    tell();
  };
  let progress: StudyProgress | undefined;
  let live: StudySessionSeed | undefined;
  const showRunning = () => set({ state: 'running', ...(progress && { progress }), ...(live && { live }) });
  showRunning();
  void trackProductEvent('study_quiz_requested', {
    entry,
    note_count: noteIds.length,
    kinds: settings.kinds.join(','),
    question_count: settings.count,
    difficulty: settings.difficulty,
    model: settings.model,
    has_focus: settings.focus.trim() !== '',
    focus_preset: focusPreset,
    used_voice: false,
  });

  // Sent along with the request, so that the listeners can tell its events from those of a quiz
  // under another key.
  const requestId = crypto.randomUUID();
  const startedAt = performance.now();
  const sinceStart = () => Math.round(performance.now() - startedAt);
  let firstQuestionMs: number | undefined;
  // Registered before `generate` is called, so that no early event is missed.
  const stops = [
    api.onGenerateProgress(({ requestId: id, done, total }) => {
      if (id !== requestId) return;
      progress = { done, total };
      showRunning();
    }),
    api.onGenerateLive(({ requestId: id, quiz, attempt }) => {
      // Takes an update that has more questions than the last: after 2, one with 2 or 1 is
      // dropped, and so is an empty first one.
      if (id !== requestId || quiz.questions.length <= (live?.quiz.questions.length ?? 0)) return;
      firstQuestionMs ??= sinceStart();
      live = { quiz, attempt, accountId, liveKey: key };
      showRunning();
    }),
  ];
  // Used when the call itself rejects. Without it the entry would stay `running` and block its
  // key; the null leaves `input_size` out of the event.
  const lost: StudyGenerateAnswer = { ok: false, error: { kind: 'api_error' }, inputChars: null };
  const reply = await api.generate({ ...input, requestId }).catch(() => lost);
  // Comes before the final entry is set, as a late event would put it back to `running`.
  for (const stop of stops) stop();

  const about = {
    model: settings.model,
    latency_ms: sinceStart(),
    ...(reply.inputChars !== null && { input_size: inputSizeBucket(reply.inputChars) }),
  };
  if (reply.ok) {
    const { quiz, attempt, requested_count } = reply.value;
    void trackProductEvent('study_quiz_generated', {
      ...about,
      requested_count,
      question_count: quiz.questions.length,
      ...(firstQuestionMs !== undefined && { first_question_ms: firstQuestionMs }),
    });
    set({ state: 'done', seed: { quiz, attempt, accountId }, requestedCount: requested_count });
    return;
  }
  const { kind, status, serverCode } = reply.error;
  void trackProductEvent('study_quiz_failed', {
    ...about,
    error_kind: kind,
    stage: studyStageFor(progress).name,
    progress_done: progress?.done ?? 0,
    ...(status !== undefined && { http_status: status }),
    ...(serverCode && { server_code: serverCode }),
  });
  set({ state: 'failed', error: reply.error, ...(live && { live }) });
}

/** The quiz that a screen should open; nothing when there is none to answer, or the user has closed it. */
export function studyGenerationSeed(
  entry: StudyGenerationEntry,
  t: TextLookup,
): StudySessionSeed | undefined {
  if (entry.dismissed) return undefined;
  if (entry.state === 'running') return entry.live;
  if (entry.state === 'done') return withShortness(entry.seed, entry.requestedCount, t);
  if (!entry.live) return undefined;
  // Leaves `liveKey` out of a copy; the stored entry isn't touched.
  const { liveKey: _, ...seed } = entry.live;
  // It has been waited for already: nothing more comes.
  const quiz = { ...seed.quiz, writing: false };
  // A failed answer has no `requested_count`, so the attempt's indices give it: 2 questions with 4
  // indices make a quiz that is 2 short.
  return withShortness({ ...seed, quiz }, seed.attempt.question_indices.length, t);
}

function withShortness(seed: StudySessionSeed, requested: number, t: TextLookup): StudySessionSeed {
  const notice = studyShortQuizNotice(t, seed.quiz.questions.length, requested);
  return notice ? { ...seed, notice } : seed;
}
