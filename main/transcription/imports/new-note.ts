/*
 * Makes a new note for one audio file and hands the file on to be written into it. Setup comes
 * first: a storage check, then the note and its lock, made together while the job still runs.
 * Errors of that stage are turned into an outcome here; from then on `writeFileIntoNote` reports
 * the outcome and calls back if the note has to go again. The lock's release is passed to the
 * caller through `holdNoteWork`, since the job may need the note for longer than this one file.
 */
import { assertNoteWorkNotReserved } from '#main/accounts/stores/transfer-reservations.ts';
import { checkTranscriptionStoragePreflight } from '#main/audio/files/storage-preflight.ts';
import { acquireNoteWork } from '#main/database/note-work.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { LectureNotesRepository } from '#main/notes/library/lecture-notes-repository.ts';
import { currentTranscriptionMode } from '#main/speech/transcription-mode.ts';
import { classifyAnalyticsError, trackEvent } from '#main/telemetry/analytics.ts';
import { getLocalDateString } from '#shared/texts/dates.ts';
import {
  isBackgroundJobRunning,
  retainBackgroundNoteWork,
  updateBackgroundJob,
} from '../jobs/background-job.ts';
import { isCancellationErrorMessage } from '../jobs/job-errors.ts';
import { type ImportSource, trackImportFailure } from '../jobs/job-telemetry.ts';
import type { FileOutcome } from './batch-run.ts';
import type { AudioImportFile } from './import-request.ts';
import { deleteUnwrittenNote } from './unwritten-note.ts';
import { fileImportFailure, writeFileIntoNote } from './write-into-note.ts';

export interface NewNoteImportOptions {
  language: string;
  useDiarization: boolean;
  source: ImportSource;
}

/** Done when the note is free for others. */
export type FinishNoteWork = () => Promise<void>;

/**
 * Makes a note of a file. Never fails; a file that came to nothing leaves no empty note behind. `holdNoteWork` gets what
 * ends the job's hold on the note.
 */
export async function transcribeFileIntoNewNote(
  jobId: string,
  { filePath, fileName }: AudioImportFile,
  { language, useDiarization, source }: NewNoteImportOptions,
  holdNoteWork: (finish: FinishNoteWork) => void,
): Promise<FileOutcome> {
  const transcriptionMode = currentTranscriptionMode();
  let diskFreeBytes: number | undefined;
  // Stays false when the storage check throws. That failure is then tracked as an import failure
  // without an `import_setup_failed` event.
  let hasSetupStarted = false;
  let noteId: string;
  try {
    const storage = await checkTranscriptionStoragePreflight({ transcriptionMode, useDiarization });
    if (storage.checked) diskFreeBytes = storage.availableBytes;
    if (source === 'audio_upload') trackEvent('import_setup_started', { stage: 'note_creation', source });
    hasSetupStarted = true;
    // The storage check was awaited, so the job may have ended meanwhile. Leaving here means that
    // no note has been made yet.
    if (!isBackgroundJobRunning(jobId)) return { status: 'cancelled' };
    noteId = await createLockedNote(jobId, titleOfFile(fileName), holdNoteWork);
    trackEvent('import_setup_completed', { source });
    trackEvent('import_started', { note_id: noteId, transcription_mode: transcriptionMode, source });
  } catch (thrown) {
    const error = thrown as Error;
    const isCancelled = isCancellationErrorMessage(error.message);
    if (hasSetupStarted) {
      trackEvent('import_setup_failed', {
        stage: 'note_creation',
        source,
        error_kind: isCancelled ? 'cancelled' : classifyAnalyticsError(error),
      });
    }
    // A cancel during setup is an outcome of its own: it is neither logged nor tracked as an
    // import failure.
    if (isCancelled) return { status: 'cancelled' };
    console.error('[Transcription IPC] Background file transcription error:', error);
    trackImportFailure(error, 'setup', source, transcriptionMode, useDiarization, diskFreeBytes);
    return fileImportFailure(error.message, transcriptionMode);
  }
  return writeFileIntoNote(
    {
      ...{ jobId, noteId, isNewNote: true, filePath, fileName, language, useDiarization },
      ...{ source, transcriptionMode, diskFreeBytes },
    },
    async () => {
      try {
        await deleteUnwrittenNote(noteId, { ownsNoteWork: true });
      } catch (error) {
        // The callback is awaited inside the error handling of `writeFileIntoNote`. An error let
        // through here would replace the file's outcome with a rejection.
        console.error('[Transcription IPC] Rollback failed:', error);
      }
    },
  );
}

/** Without the extension. */
function titleOfFile(fileName: string): string {
  // Cuts from the last dot: "talk.part1.m4a" becomes "talk.part1", and a name without a dot stays
  // as it is.
  return fileName.replace(/\.[^./]*$/, '');
}

/** In one step, so that nobody finds the note without its lock. */
function createLockedNote(
  jobId: string,
  title: string,
  holdNoteWork: (finish: FinishNoteWork) => void,
): Promise<string> {
  const account = getAccountOperationContext();
  // Runs inside a write transaction when there is an account, and then gets that transaction's
  // store; otherwise it runs by itself with no store given.
  const create = async (store?: DataStore) => {
    assertRunning(jobId);
    const note = { title, lecture_date: getLocalDateString(new Date()) };
    const { id } = await new LectureNotesRepository(store).createLectureNote(note);
    const release = acquireNoteWork(account?.accountId, [id], 'transcription');
    try {
      await assertNoteWorkNotReserved(id, store);
      // Asked a second time because the job may have ended during the awaits above. Throwing here
      // releases the lock before the job learns of the note.
      assertRunning(jobId);
      updateBackgroundJob(jobId, { noteId: id });
      holdNoteWork(retainBackgroundNoteWork(jobId, release));
    } catch (error) {
      // Until the caller has got the finish function nobody else would free the note, so a failure
      // has to release it here.
      release();
      throw error;
    }
    return id;
  };
  return account ? account.dataStore.writeTransaction(create) : create();
}

function assertRunning(jobId: string): void {
  // The catch in `transcribeFileIntoNewNote` tells a cancel from a failure by the message alone,
  // so this wording matters.
  if (!isBackgroundJobRunning(jobId)) throw new Error('Transcription cancelled');
}
