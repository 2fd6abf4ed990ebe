/*
 * Runs the files of one import strictly one after the other and keeps the background job informed.
 * `states` is the shared record: the loop changes it, `tell` sends copies of it, and the final
 * status is worked out from it together with `ending` and `lastFailure`. The work on a file is
 * left to the `ImportSteps` the caller hands in. What is decided here is whether a file opens a
 * note or joins one, whether the next may start, and when a note is finished.
 */
import type {
  BackgroundJobBatch,
  BackgroundJobFailure,
  BackgroundJobFile,
} from '#shared/recording/background-job.ts';
import { isBackgroundJobRunning, updateBackgroundJob } from '../jobs/background-job.ts';
import { type BatchEnding, trackBatchFinished } from '../jobs/job-telemetry.ts';
import {
  type AudioImportFile,
  type AudioImportMode,
  type AudioImportTarget,
  audioImportMode,
} from './import-request.ts';

export type FileOutcome =
  | { status: 'completed'; noteId: string }
  | { status: 'error'; failure: BackgroundJobFailure }
  | { status: 'cancelled' };

export interface ImportSteps {
  importIntoNewNote(file: AudioImportFile): Promise<FileOutcome>;
  appendToNote(noteId: string, file: AudioImportFile): Promise<FileOutcome>;
  /** Once the note has all its files. */
  finishNote(noteId: string): Promise<void>;
}

/** The next files would fail in the same way. */
const LASTING_FAILURES = new Set([
  'STORAGE_FULL',
  'PIPELINE_RESTART_REQUIRED',
  'CLOUD_TRANSCRIPTION_AUTH_FAILED',
  'CLOUD_TRANSCRIPTION_QUOTA_EXCEEDED',
  'CLOUD_TRANSCRIPTION_CONFIGURATION_ERROR',
]);

/** One missing part would shift all that follow it in a merged note. */
export function stopsImport(mode: AudioImportMode, { errorCode }: BackgroundJobFailure): boolean {
  return mode === 'merge' || LASTING_FAILURES.has(errorCode ?? '');
}

/** Writes down one file after the other and tells the job how each has gone. Never fails because of a file. */
export async function runAudioImport(
  jobId: string,
  files: readonly AudioImportFile[],
  target: AudioImportTarget,
  steps: ImportSteps,
): Promise<void> {
  const mode = audioImportMode(target);
  const states = files.map(
    ({ fileName }, index): BackgroundJobFile => ({
      fileName,
      status: index === 0 ? 'transcribing' : 'pending',
    }),
  );
  // A lone file gets no batch. The copies keep later changes to `states` out of an update that was
  // already sent.
  const getBatch = (): { batch?: BackgroundJobBatch } =>
    files.length > 1 ? { batch: { mode, files: states.map((state) => ({ ...state })) } } : {};
  const tell = (update: Parameters<typeof updateBackgroundJob>[1] = {}) => {
    const all = { ...update, ...getBatch() };
    if (Object.keys(all).length > 0) updateBackgroundJob(jobId, all);
  };
  tell();

  let appendNoteId = target.kind === 'existing-note' ? target.noteId : null;
  let hasNewAudio = false;
  let lastFailure: BackgroundJobFailure | undefined;
  let ending: BatchEnding = 'finished';
  for (const [index, file] of files.entries()) {
    const state = states[index] as BackgroundJobFile;
    if (index > 0) {
      // The job may have ended while the previous file was awaited. This file then stays pending
      // and is turned into a skipped one after the loop.
      if (!isBackgroundJobRunning(jobId)) {
        ending = 'interrupted';
        break;
      }
      state.status = 'transcribing';
      tell({
        fileName: file.fileName,
        status: 'transcribing',
        progress: 0,
        streamingText: '',
        ...(mode === 'separate' && { noteId: null }),
      });
    }
    // For a new merged note the id is null until the first file completes, so file 1 opens the
    // note and file 2 is appended to it. In separate mode it stays null and each file opens its
    // own.
    const outcome = appendNoteId
      ? await steps.appendToNote(appendNoteId, file)
      : await steps.importIntoNewNote(file);
    if (outcome.status === 'completed') {
      Object.assign(state, outcome);
      if (mode === 'separate') await steps.finishNote(outcome.noteId);
      else {
        appendNoteId = outcome.noteId;
        hasNewAudio = true;
      }
    } else if (outcome.status === 'cancelled') {
      state.status = 'skipped';
      ending = 'cancelled';
      break;
    } else {
      lastFailure = outcome.failure;
      const { error, errorCode } = lastFailure;
      Object.assign(state, { status: 'error', error, ...(errorCode && { errorCode }) });
      if (stopsImport(mode, lastFailure)) {
        ending = 'stopped';
        break;
      }
    }
  }
  for (const state of states) if (state.status === 'pending') state.status = 'skipped';
  // An existing note has its id from the start, so the id alone doesn't show that anything was
  // added.
  if (appendNoteId && hasNewAudio) await steps.finishNote(appendNoteId);

  const hasCompleted = states.some(({ status }) => status === 'completed');
  // Two of three separate files completed: the job counts as completed. A merge that stops at its
  // third part is an error, although two parts are in the note.
  const isFailed = lastFailure && (ending === 'stopped' && mode === 'merge' ? true : !hasCompleted);
  // A job that no longer runs keeps its status; just the file list is brought up to date.
  if (ending === 'interrupted' || !isBackgroundJobRunning(jobId)) tell();
  else if (ending === 'cancelled') tell({ status: 'cancelled' });
  else if (isFailed) tell({ status: 'error', ...lastFailure });
  else tell({ status: 'completed', progress: 100 });
  const { batch } = getBatch();
  if (batch) trackBatchFinished(batch, target, ending);
}
