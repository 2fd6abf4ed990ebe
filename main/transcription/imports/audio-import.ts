/*
 * Starts imports of sound files and runs them as one background job. A request is parsed and
 * checked while the caller waits; then a job is made, its id is returned, and the work goes on
 * detached, with later failures written into the job. For an existing note, a hold on the note is
 * taken first and passes to the job, which gives it up when it ends. The job gives runAudioImport
 * three callbacks, for a file that makes a new note, a file that is appended and a note that is
 * finished, and clears up in its finally block whatever way it ends.
 */
import { existsSync } from 'node:fs';
import type { AudioImportAnswer } from '#bridge/contract/transcription.ts';
import { assertNoteWorkNotReserved } from '#main/accounts/stores/transfer-reservations.ts';
import { acquireNoteWork } from '#main/database/note-work.ts';
import {
  getAccountOperationContext,
  runAccountBackgroundOperation,
} from '#main/database/operation-context.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { queryNoteDiarizationMode } from '#main/notes/transcripts/transcript-store.ts';
import { getPipelineService } from '#main/speech/pipeline/pipeline-service.ts';
import { currentTranscriptionMode } from '#main/speech/transcription-mode.ts';
import { CodedError, failureAnswer } from '#shared/coded-error.ts';
import { RECORDING_BLOCKED_BY_BACKGROUND_JOB } from '#shared/recording/background-job.ts';
import type { NoteDiarizationMode } from '#shared/recording/speaker-mode.ts';
import { getRecordingLifecycleBlockedError } from '../files/file-entries.ts';
import {
  createBackgroundJob,
  isBackgroundJobActive,
  retainBackgroundNoteWork,
  updateBackgroundJob,
  wasEndedUnasked,
} from '../jobs/background-job.ts';
import { backgroundJobFailureProps } from '../jobs/job-errors.ts';
import type { ImportSource } from '../jobs/job-telemetry.ts';
import { describeRecordedNote } from '../recorded-note.ts';
import { appendFileTranscriptionToNote } from './append-to-note.ts';
import { runAudioImport } from './batch-run.ts';
import {
  type AudioImportFile,
  type AudioImportTarget,
  parseTranscribeAudioFilesRequest,
  type SingleFileImport,
  singleFileImportRequest,
} from './import-request.ts';
import { markWaitingFile } from './interrupted-import.ts';
import { type FinishNoteWork, transcribeFileIntoNewNote } from './new-note.ts';

/** Imports of audio and video files: their start, which refuses at once what can't be, and their background job. */

/** Null where a new job may begin. */
export function describeBackgroundJobBusy(): { success: false; error: string; errorCode?: string } | null {
  if (!isBackgroundJobActive()) return null;
  // A job that is active while the pipeline needs a restart gets a code of its own, so the caller
  // can tell this from a job that is merely still running.
  return getPipelineService().isPipelineRestartRequired()
    ? { ...failureAnswer('Native pipeline restart is required'), errorCode: 'pipeline_restart_required' }
    : failureAnswer(new CodedError('background_job_active', RECORDING_BLOCKED_BY_BACKGROUND_JOB));
}

/** Answers once the job has begun, or why it didn't; the rest is told by the job. */
export async function startAudioImport(input: unknown): Promise<AudioImportAnswer> {
  // Callers hand in unchecked input. Past this point the list has at least one file, on which the
  // casts to [AudioImportFile] below rely.
  const parsed = parseTranscribeAudioFilesRequest(input);
  if (!parsed.ok) return failureAnswer(parsed.error);
  const { files, target, language, diarizationEnabled = false } = parsed.request;
  try {
    const busy = describeBackgroundJobBusy();
    if (busy) return busy;
    const conflict = getRecordingLifecycleBlockedError();
    if (conflict) return failureAnswer(conflict);
    // One absent file refuses the whole import before a job exists. A file that is there but can't
    // be read is found later and costs only itself.
    if (files.some(({ filePath }) => !existsSync(filePath)))
      return failureAnswer('오디오 파일을 찾을 수 없습니다.');
    if (target.kind === 'existing-note') {
      // Awaited here so that a rejection would reach the catch below and become an answer.
      return await startExistingNoteAudioImport(files, target.noteId, language, diarizationEnabled);
    }
    const [first] = files as [AudioImportFile];
    // No await lies between the busy check and this line, so two requests for new notes can't both
    // pass the check. The note id is null because the note is made later, by the job.
    const jobId = createBackgroundJob(first.fileName, null, diarizationEnabled, 'new-note');
    // Not awaited: the answer with the job id goes out while the work runs.
    runDetached(jobId, () =>
      runAudioImportJob(jobId, files, target, {
        language,
        useDiarization: diarizationEnabled,
        source: 'audio_upload',
      }),
    );
    return { success: true, jobId };
  } catch (error) {
    console.error('[Transcription IPC] File transcription setup error:', error);
    return failureAnswer(error);
  }
}

export function startSingleFileImport(
  file: SingleFileImport,
  target?: AudioImportTarget,
): Promise<AudioImportAnswer> {
  return startAudioImport(singleFileImportRequest(file, target));
}

/** The job's failures end in the job. */
export async function runDetached(jobId: string, work: () => Promise<void>): Promise<void> {
  try {
    await runAccountBackgroundOperation(work);
  } catch (error) {
    updateBackgroundJob(jobId, { status: 'error', error: (error as Error).message });
  }
}

/**
 * Expects that the caller has already checked for a running job and for the files, as
 * startAudioImport does; neither is looked at here.
 */
export async function startExistingNoteAudioImport(
  files: readonly AudioImportFile[],
  noteId: string,
  language: string,
  requestedDiarization: boolean,
): Promise<AudioImportAnswer> {
  // Says who has to give up the hold on the note: while this is set, the finally block does; once
  // it is null, the job does.
  let release: (() => unknown) | null = null;
  try {
    // Taken before the first await, so the note can't be claimed by other work while its mode and
    // existence are looked up.
    const unlock = acquireNoteWork(getAccountOperationContext()?.accountId, [noteId], 'transcription');
    release = unlock;
    await assertNoteWorkNotReserved(noteId);
    const mode = resolveExistingNoteUploadMode(await queryNoteDiarizationMode(noteId), requestedDiarization);
    // Answers with a code alone, without a message. The hold is given up on this path by the
    // finally block.
    if (mode.errorCode) return { success: false, errorCode: mode.errorCode };
    if (!(await DatabaseService.getInstance().lectureNotes.getLectureNoteById(noteId))) {
      return failureAnswer('노트를 찾을 수 없습니다.');
    }
    const { useDiarization } = mode;
    const [first] = files as [AudioImportFile];
    const jobId = createBackgroundJob(first.fileName, noteId, useDiarization, 'existing-note');
    // From here the hold belongs to the job. Clearing release right after keeps the finally block
    // from giving it up while the import still writes.
    const finish = retainBackgroundNoteWork(jobId, unlock);
    release = null;
    const options = { language, useDiarization, source: 'audio_upload' };
    // runDetached handles the failure of the work, so finish runs after success, error and cancel
    // alike.
    void runDetached(jobId, () =>
      runAudioImportJob(jobId, files, { kind: 'existing-note', noteId }, options),
    ).then(finish);
    return { success: true, noteId, jobId };
  } catch (error) {
    console.error('[Transcription IPC] File transcription to note setup error:', error);
    return failureAnswer(error);
  } finally {
    release?.();
  }
}

export interface ExistingNoteUploadMode {
  useDiarization: boolean;
  /**
   * False just for an empty note. The file's text then starts after the note's sound, whose length
   * is measured, and not after its last text.
   */
  appendToExistingTranscript: boolean;
  /**
   * If set, the upload must not begin, and the other two fields describe the note rather than a
   * plan.
   */
  errorCode?: 'mixed_mode_blocked' | 'diarized_upload_required' | 'standard_upload_required';
}

/** A transcript names all of its speakers or none. */
export function resolveExistingNoteUploadMode(
  noteMode: NoteDiarizationMode,
  requestedDiarization: boolean,
): ExistingNoteUploadMode {
  switch (noteMode) {
    case 'empty':
      return { useDiarization: requestedDiarization, appendToExistingTranscript: false };
    // Blocked whatever was asked for: with labelled and unlabelled text in it already, neither
    // kind of upload would fit.
    case 'mixed':
      return {
        useDiarization: false,
        appendToExistingTranscript: true,
        errorCode: 'mixed_mode_blocked',
      };
    // A request without speakers gets the code, and one with them passes. Spreading false adds no
    // key, so errorCode is then absent.
    case 'diarized':
      return {
        useDiarization: true,
        appendToExistingTranscript: true,
        ...(!requestedDiarization && { errorCode: 'diarized_upload_required' }),
      };
    case 'standard':
      return {
        useDiarization: false,
        appendToExistingTranscript: true,
        ...(requestedDiarization && { errorCode: 'standard_upload_required' }),
      };
  }
}

export interface AudioImportOptions {
  language: string;
  useDiarization: boolean;
  source: ImportSource;
}

/** The work of an import's job, from the first file to the last; all that comes of it is told by the job. */
export async function runAudioImportJob(
  jobId: string,
  files: readonly AudioImportFile[],
  target: AudioImportTarget,
  options: AudioImportOptions,
): Promise<void> {
  const { language, useDiarization } = options;
  let finishNewNote: FinishNoteWork | null = null;
  // Clears the variable before it waits, so finish runs at most once, though finishNote, a failed
  // file and the finally block may each come here.
  const releaseNewNote = async () => {
    const finish = finishNewNote;
    finishNewNote = null;
    await finish?.();
  };
  // Files that haven't had their turn, with the function that ends their mark. The key is the file
  // object itself, so begin has to be given the same objects as are in the list.
  const waiting = new Map<AudioImportFile, Awaited<ReturnType<typeof markWaitingFile>>>();
  const begin = async (file: AudioImportFile) => {
    // The waiting mark goes as the file's own import starts. The first file has none, and for it
    // this does nothing.
    await waiting.get(file)?.();
    waiting.delete(file);
  };
  try {
    // The first file starts at once and needs no waiting mark. The marks are made inside the try,
    // so if one fails, those before it are still ended below.
    for (const file of files.slice(1)) waiting.set(file, await markWaitingFile(file.fileName));
    await runAudioImport(jobId, files, target, {
      async importIntoNewNote(file) {
        await begin(file);
        // Hands out the way to end the hold on the new note as soon as there is one, so that it
        // can be given up even if the import throws later.
        const outcome = await transcribeFileIntoNewNote(jobId, file, options, (finish) => {
          finishNewNote = finish;
        });
        // After success the hold stays, so that more files can be appended to the note until
        // finishNote ends it.
        if (outcome.status !== 'completed') await releaseNewNote();
        return outcome;
      },
      async appendToNote(noteId, file) {
        await begin(file);
        // Asked anew for each file, because the one before may have changed it: in an empty note
        // the first file gives false, and the second, once there is text, gives true.
        const mode = await queryNoteDiarizationMode(noteId);
        // The errorCode isn't looked at here; whether the upload fits an existing note was settled
        // before the job began.
        const { appendToExistingTranscript } = resolveExistingNoteUploadMode(mode, useDiarization);
        const config = { ...file, noteId, language };
        return appendFileTranscriptionToNote(jobId, config, useDiarization, appendToExistingTranscript);
      },
      async finishNote(noteId) {
        finishImportedNote(noteId);
        await releaseNewNote();
      },
    });
  } catch (error) {
    console.error('[Transcription IPC] Audio import failed:', error);
    const { message } = error as Error;
    updateBackgroundJob(jobId, {
      status: 'error',
      error: message,
      ...backgroundJobFailureProps(message, currentTranscriptionMode()),
    });
  } finally {
    await releaseNewNote();
    // Files that never began are left here after a cancel, an error or a quit. wasEndedUnasked
    // tells these apart, so that after a quit the next start can name them.
    for (const endMark of waiting.values()) await endMark(wasEndedUnasked(jobId));
  }
}

/** What follows a recording follows an import too. */
export function finishImportedNote(noteId: string): void {
  describeRecordedNote(noteId, true);
}
