/*
 * Uploads clips and PDF pages for a quiz's evidence, and keeps a list of the quizzes for which
 * this isn't done. A quiz is put on the list by rememberUnfinishedMedia, uploaded by
 * uploadMediaInBackground or later by finishMediaUploads, and taken off when uploadMedia has got
 * through. Both routes meet in uploadMedia, which lets one run per quiz go at a time. Clips come
 * first, then pages; a piece that fails is logged and the next one is tried.
 */
import { findCanonicalRecordingFile, readRecordingDurationMs } from '#main/audio/files/recording-file.ts';
import {
  getAccountOperationContext,
  runAccountBackgroundOperation,
} from '#main/database/operation-context.ts';
import { studyClipName, studyPageName } from '#shared/study/study-media.ts';
import type { StudyEvidence, StudyQuiz } from '#shared/study/study-records.ts';
import { MAX_MEDIA_BYTES } from './constants.ts';
import { evidenceOf, type PlannedPage, planClips, planPages } from './evidence-plan.ts';
import { cutPdfPages, encodeClip } from './local-media.ts';
import { findLocalPdf } from './note-sources.ts';
import { changeUnfinishedMedia, forgetUnfinishedMedia, unfinishedMedia } from './settings.ts';
import {
  getSources,
  lookAtQuiz,
  StudyMediaRefusedError,
  type StudyMedium,
  storeMedia,
} from './study-service.ts';

/**
 * Gives the study service the sound and the pages that a quiz points to, for devices without the notes' files. A quiz
 * is written down here until that is done: the program may end, or the network go, before.
 */

type SomeQuiz = Pick<StudyQuiz, 'id' | 'questions' | 'writing'>;

/**
 * Its controller is kept nowhere, so it can't abort; it serves where there is no account context.
 */
const never = new AbortController().signal;
/**
 * Ids of quizzes whose upload is under way, shared by both routes into uploadMedia.
 */
const running = new Set<string>();

/** From the moment on at which the service has a quiz of that id. */
export function rememberUnfinishedMedia(quizId: string): void {
  const accountId = getAccountOperationContext()?.accountId;
  if (accountId) changeUnfinishedMedia((quizzes) => [...quizzes, { quizId, accountId }]);
}

/** Goes on after the caller's answer. */
export function uploadMediaInBackground(quiz: SomeQuiz): void {
  runAccountBackgroundOperation(() => uploadMedia(quiz, new Set())).catch((error) =>
    console.error('[Study] media upload failed:', error),
  );
}

/** What the running account's quizzes still lack. */
export async function finishMediaUploads(): Promise<void> {
  const accountId = getAccountOperationContext()?.accountId;
  for (const { quizId } of unfinishedMedia().filter((quiz) => quiz.accountId === accountId)) {
    if (running.has(quizId)) continue;
    const quiz = await lookAtQuiz(quizId);
    // A quiz that the service no longer has can't be completed, so it leaves the list. After other
    // failures it stays for the next time.
    if (!quiz.ok && quiz.error.kind === 'not_found') forgetUnfinishedMedia((one) => one.quizId === quizId);
    if (!quiz.ok || quiz.value.writing) continue;
    // Names what the service already holds, so that a resumed upload sends just the rest.
    const sources = await getSources(quizId);
    if (sources.ok) await uploadMedia(quiz.value, new Set(sources.value.media));
  }
}

async function uploadMedia(quiz: SomeQuiz, stored: ReadonlySet<string>): Promise<void> {
  // No await stands between the check and the entry, so two calls for one quiz can't both get
  // through.
  if (running.has(quiz.id)) return;
  running.add(quiz.id);
  // Once this aborts, nothing more is stored, and the quiz stays on the list.
  const signal = getAccountOperationContext()?.leaving ?? never;
  // More questions may come to a quiz whose connection broke.
  let isComplete = !quiz.writing;
  const store = async (medium: StudyMedium) => {
    try {
      if (!signal.aborted) await storeMedia(quiz.id, medium);
    } catch (error) {
      reportFailure(medium.type === 'application/pdf' ? 'page' : 'clip', error);
      // A refusal is final and doesn't keep the quiz on the list; after any other failure to
      // store, it stays there to be tried again.
      if (!(error instanceof StudyMediaRefusedError)) isComplete = false;
    }
  };
  try {
    const evidence = evidenceOf(quiz.questions);
    await uploadClips(evidence, stored, store, signal);
    await uploadPages(evidence, stored, store);
    if (isComplete && !signal.aborted) forgetUnfinishedMedia(({ quizId }) => quizId === quiz.id);
  } finally {
    running.delete(quiz.id);
  }
}

function reportFailure(piece: 'clip' | 'page', error: unknown): void {
  console.error(`[Study] ${piece} upload failed:`, error);
}

type Store = (medium: StudyMedium) => Promise<void>;

async function uploadClips(
  evidence: readonly StudyEvidence[],
  stored: ReadonlySet<string>,
  store: Store,
  signal: AbortSignal,
): Promise<void> {
  const recordings = new Map<string, Promise<{ file: string; durationMs: number } | null>>();
  for (const { noteId, startMs, endMs } of planClips(evidence)) {
    if (signal.aborted) return;
    try {
      const reading = recordings.get(noteId) ?? readRecording(noteId);
      // Kept as a promise per note, so that several clips share one reading of the recording's
      // length.
      recordings.set(noteId, reading);
      const recording = await reading;
      // Cut to the recording's real length before naming, so that the name fits the sound: a plan
      // of 590,000–630,000 ms for a recording of 600,000 ms becomes 590,000–600,000. A plan that
      // begins after the end leaves an empty range and is skipped below.
      const range = { startMs, endMs: Math.min(endMs, recording?.durationMs ?? 0) };
      const name = studyClipName(noteId, range);
      if (!recording || range.endMs <= startMs || stored.has(name)) continue;
      const bytes = await encodeClip(recording.file, range, signal);
      if (bytes) await store({ name, type: 'audio/aac', bytes });
    } catch (error) {
      reportFailure('clip', error);
    }
  }
}

async function readRecording(noteId: string): Promise<{ file: string; durationMs: number } | null> {
  const file = await findCanonicalRecordingFile(noteId);
  const durationMs = file && (await readRecordingDurationMs(file));
  // A length that is missing or zero counts as no recording.
  return durationMs ? { file, durationMs: Math.floor(durationMs) } : null;
}

async function uploadPages(
  evidence: readonly StudyEvidence[],
  stored: ReadonlySet<string>,
  store: Store,
): Promise<void> {
  const nameOf = ({ noteId, page, documentId }: PlannedPage) => studyPageName(noteId, page, documentId);
  const missing = planPages(evidence).filter((page) => !stored.has(nameOf(page)));
  // Grouped so that each PDF is looked up and cut in one go.
  const documents = Map.groupBy(missing, ({ noteId, documentId }) => `${noteId} ${documentId}`);
  for (const pages of documents.values()) {
    try {
      const { noteId, documentId } = pages[0] as PlannedPage;
      const file = await findLocalPdf(noteId, documentId);
      if (!file) continue;
      const numbers = pages.map(({ page }) => page);
      const cut = await cutPdfPages(file, numbers);
      // The index leads back to the planned page, so the cut pages must come in the order of the
      // numbers asked for.
      for (const [index, bytes] of cut.entries()) {
        if (!bytes || bytes.length > MAX_MEDIA_BYTES) continue;
        await store({ name: nameOf(pages[index] as PlannedPage), type: 'application/pdf', bytes });
      }
    } catch (error) {
      reportFailure('page', error);
    }
  }
}
