/*
 * Runs the writing of a quiz for a window and lets a second call cancel it by request id. The
 * sources are built first, then the quiz is generated while progress and live questions go to the
 * window; once that returns, the media of whatever quiz was reached is uploaded in the background.
 * A controller stays in the shared map for as long as its run lasts, so cancelling an unknown or
 * finished id does nothing.
 */
import type { StudyGenerateAnswer, StudyGenerateRequest } from '#bridge/contract/study.ts';
import type { Sender } from '#bridge/server/caller.ts';
import { safeSend } from '#bridge/server/events.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { STUDY_FOCUS_LIMIT, truncateUtf16 } from '#shared/study/study-focus.ts';
import { STUDY_QUESTION_KINDS, type StudyQuiz, type StudySettings } from '#shared/study/study-records.ts';
import { generateStudyQuiz } from './generation.ts';
import { rememberUnfinishedMedia, uploadMediaInBackground } from './media-upload.ts';
import { buildStudySources } from './note-sources.ts';
import { studyFailure } from './service-errors.ts';

/** By the id that the window gave the request. */
const running = new Map<string, AbortController>();

export function cancelGeneration(requestId: string): void {
  running.get(requestId)?.abort();
}

/** Makes a quiz of notes, and tells the window of each question while it is written. Goes on without the window. */
export async function generate(
  sender: Sender,
  { requestId, noteIds, untitledTitle, settings }: StudyGenerateRequest,
): Promise<StudyGenerateAnswer> {
  const cancellation = new AbortController();
  running.set(requestId, cancellation);
  const { accountId = null, leaving } = getAccountOperationContext() ?? {};
  // Leaving the account ends the work just as a cancel does.
  const signal = leaving ? AbortSignal.any([cancellation.signal, leaving]) : cancellation.signal;
  // Stays null in the answer when the sources could not be built.
  let inputChars: number | null = null;
  let latest: StudyQuiz | undefined;
  try {
    const sources = await buildStudySources(noteIds, untitledTitle, signal);
    if (!sources.ok) return { ...sources, inputChars };
    const { notes, characters } = sources.value;
    inputChars = characters;
    if (signal.aborted) return { ...studyFailure('cancelled'), inputChars };
    const result = await generateStudyQuiz(
      { settings: tidy(settings), notes },
      {
        signal,
        onProgress(progress) {
          safeSend(sender, 'study:generateProgress', { accountId, requestId, ...progress });
        },
        onLive(live) {
          latest = live.quiz;
          safeSend(sender, 'study:generateLive', { accountId, requestId, ...live });
        },
        onNamed: rememberUnfinishedMedia,
      },
    );
    // After a failure or a cancel the last live quiz remains, so the questions written so far
    // still get their media.
    if (result.ok) latest = result.value.quiz;
    if (latest) uploadMediaInBackground(latest);
    return { ...result, inputChars };
  } catch (error) {
    console.error('[Study] generate failed:', error);
    return { ...studyFailure('generation_failed'), inputChars };
  } finally {
    running.delete(requestId);
  }
}

/**
 * Filtering the known kinds, not the requested ones, gives a fixed order and counts a kind sent
 * twice once.
 */
function tidy(settings: StudySettings): StudySettings {
  return {
    ...settings,
    kinds: STUDY_QUESTION_KINDS.filter((kind) => settings.kinds.includes(kind)),
    focus: truncateUtf16(settings.focus.trim(), STUDY_FOCUS_LIMIT),
  };
}
