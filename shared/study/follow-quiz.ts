import type { StudyAttempt, StudyQuiz, StudyResult } from './study-records.ts';

export type StoredStudyQuiz = StudyQuiz & { latest_attempt: StudyAttempt | null };

/** Between two looks at a quiz that is being written. */
const LOOK_AGAIN_MS = 2000;
/** Twenty questions take no longer; after that somebody has stopped writing. */
const WHOLE_QUIZ_MS = 3 * 60_000;
/** So long the network may be away before nothing of the quiz has been seen. */
const FIRST_SIGHT_MS = 60_000;

/**
 * Reads a quiz that the service is still writing again and again until it is whole. Answers what there was at last, or
 * nothing. Failures are waited out: the quiz is written without us.
 */
export async function followStudyQuiz(
  read: () => Promise<StudyResult<StoredStudyQuiz>>,
  {
    onMore,
    signal,
    lookAgainMs = LOOK_AGAIN_MS,
  }: { onMore: (quiz: StoredStudyQuiz) => void; signal: AbortSignal; lookAgainMs?: number },
): Promise<StoredStudyQuiz | undefined> {
  const startedAt = performance.now();
  let latest: StoredStudyQuiz | undefined;
  while (!signal.aborted) {
    const reply = await read();
    if (signal.aborted) break;
    if (reply.ok && reply.value.latest_attempt) {
      latest = reply.value;
      if (!latest.writing) return latest;
      if (latest.questions.length > 0) onMore(latest);
    }
    if (performance.now() - startedAt > (latest ? WHOLE_QUIZ_MS : FIRST_SIGHT_MS)) break;
    await pause(lookAgainMs, signal);
  }
  return latest;
}

function pause(ms: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(end, ms);
    signal.addEventListener('abort', end, { once: true });
    function end(): void {
      clearTimeout(timer);
      signal.removeEventListener('abort', end);
      resolve();
    }
  });
}
