/*
 * Transcribes one file and stores its text in a note that exists already, whether it was made for
 * this file or not. A mark on disk is set before the work and taken away once the text is settled,
 * so that a crash in between is noticed at the next start. After the text is saved come the
 * engine, the speakers and the clean-up of earlier first parts. On failure, what was heard is
 * saved at once or later, and the caller's rollback runs if there was nothing. The helpers at the
 * end also serve callers that work on a recording a note already has.
 */
import { stat } from 'node:fs/promises';
import { saveLater } from '#main/database/save-later.ts';
import { appendEntries, recordTranscriptionEngine } from '#main/notes/transcripts/transcript-store.ts';
import { applySpeakerOffset } from '#main/speech/pipeline/segments.ts';
import { processFinalizedRecording } from '#main/speech/speakers/speaker-recognition.ts';
import { classifyAnalyticsError, trackEvent } from '#main/telemetry/analytics.ts';
import type { SessionSpeakerProfile } from '#platform/speech/speech.ts';
import type { TranscriptionMode } from '#shared/recording/transcription-settings.ts';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import {
  applySpeakerOffsetToTranscriptEntries,
  transcribeAudioFileToEntriesWithCloudAuthRetry,
} from '../files/file-entries.ts';
import { isBackgroundJobRunning, updateBackgroundJob, wasEndedUnasked } from '../jobs/background-job.ts';
import {
  backgroundJobFailureProps,
  InterruptedFileTranscriptionError,
  isCancellationErrorMessage,
} from '../jobs/job-errors.ts';
import {
  failureAnalyticsProps,
  type ImportSource,
  importTimingProps,
  trackImportFailure,
} from '../jobs/job-telemetry.ts';
import type { FileOutcome } from './batch-run.ts';
import { removeFirstParts } from './first-parts.ts';
import { markImport } from './interrupted-import.ts';

/** One file on its way into a note: what is the same for a new note and for one that is there already. */
export interface FileForNote {
  jobId: string;
  noteId: string;
  /** Made for this file. */
  isNewNote: boolean;
  filePath: string;
  fileName: string;
  language: string;
  useDiarization: boolean;
  source: ImportSource;
  transcriptionMode: TranscriptionMode;
  /** Of the disk, where it was measured. */
  diskFreeBytes: number | undefined;
  /** What the note has already. */
  initialOffsetMs?: number;
  speakerOffset?: number;
}

/** Voices that were heard while a file or a saved recording was listened to. */
export interface HeardVoices {
  profiles: SessionSpeakerProfile[];
  model: string | undefined;
}

/** Never fails. `onNothingKept` runs when the note got neither text nor sound. */
export async function writeFileIntoNote(
  file: FileForNote,
  onNothingKept: () => Promise<void>,
): Promise<FileOutcome> {
  // The caller's `onNothingKept` must catch its own errors: it is awaited in the catch block,
  // where a throw would reject this call.
  const { jobId, noteId, fileName, isNewNote, language, useDiarization, source, transcriptionMode } = file;
  const { initialOffsetMs = 0, speakerOffset = 0 } = file;
  const startedAt = Date.now();
  // These four carry the state into the catch and finally blocks. `entries` stays null until the
  // whole file is transcribed, `isSaved` tells whether they reached the note, and `unsaved` holds
  // text that still has to get there.
  let entries: TranscriptEntry[] | null = null;
  let isSaved = false;
  let isLeftOut = false;
  let unsaved: TranscriptEntry[] = [];
  // A size that can't be read becomes 0 instead of an error, since the try block hasn't begun yet.
  // The mark and `removeFirstParts` get the same value, which together with the name identifies
  // the file.
  const fileSize = await stat(file.filePath).then(
    ({ size }) => size,
    () => 0,
  );
  const mark = { noteId, fileName, fileSize, isNewNote, startMs: initialOffsetMs, language };
  // Has to come before any text is saved, because the mark counts the note's lines now. If it
  // counted 40 and the next start finds 52, the text is taken as written and the file isn't named
  // for another import.
  const endMark = await markImport(mark);
  try {
    let voices: HeardVoices | null = null;
    let engine: string | undefined;
    let audioSeconds: number | undefined;
    const written = await transcribeAudioFileToEntriesWithCloudAuthRetry({
      jobId,
      noteId,
      filePath: file.filePath,
      language,
      useDiarization,
      initialOffsetMs,
      // The profiles get the same speaker offset as the entries below, so that both still speak of
      // the same voices. If this is never called, `voices` stays null and recognition runs without
      // profiles.
      onSpeakerProfiles: (profiles, model) => {
        voices = { profiles: applySpeakerOffset(profiles, speakerOffset), model };
      },
      onEngine: (label) => {
        engine = label;
      },
      onAudioSeconds: (seconds) => {
        audioSeconds = seconds;
      },
    });
    // The time offset was given to the transcription itself; the speaker offset is added only
    // here.
    entries = applySpeakerOffsetToTranscriptEntries(written, speakerOffset);
    // A cancel comes too late for this file, but its own status stays.
    if (isBackgroundJobRunning(jobId)) updateBackgroundJob(jobId, { status: 'saving', progress: 90 });
    await saveEntries(noteId, entries);
    // From here on a later error no longer puts the entries into `unsaved`, which would write them
    // a second time.
    isSaved = true;
    if (engine) await recordFileTranscriptionEngine(noteId, jobId, engine, { startedAt });
    if (useDiarization) await recognizeImportedSpeakers(noteId, voices, 'import');
    // Only now that the whole text is in the note may older partial notes of this file go. A
    // failure here is logged and the file still counts as completed.
    await removeFirstParts(noteId, { fileName, fileSize }).catch((error) =>
      console.error('[Transcription IPC] The first part of an interrupted import stays:', error),
    );
    console.log('[Transcription IPC] File transcription completed');
    trackEvent('transcription_completed', {
      note_id: noteId,
      transcription_mode: transcriptionMode,
      context: 'import',
      ...(engine && { engine }),
      ...importTimingProps(startedAt, audioSeconds),
    });
    return { status: 'completed', noteId };
  } catch (thrown) {
    const error = thrown as Error;
    const isCancelled = isCancellationErrorMessage(error.message);
    if (!isCancelled) console.error('[Transcription IPC] File transcription failed:', error);
    // Has to be asked first. `entries` is still null after an interruption, so the last branch
    // would otherwise roll the note back although part of the text may be there.
    if (error instanceof InterruptedFileTranscriptionError) {
      unsaved = applySpeakerOffsetToTranscriptEntries(error.partialEntries, speakerOffset);
      // If the save fails, the partial text stays in `unsaved` and the finally block tries again
      // later.
      if (await savePartialTranscriptCheckpoint(noteId, unsaved)) unsaved = [];
    } else if (entries && !isSaved) unsaved = entries;
    else if (!entries) await onNothingKept();

    if (isCancelled) {
      // When the job was ended unasked, the mark is kept with just the file's name, so the next
      // start lists the file as one to import again.
      isLeftOut = wasEndedUnasked(jobId);
      trackEvent('import_cancelled', {
        transcription_mode: transcriptionMode,
        stage: 'transcription',
        source,
      });
      return { status: 'cancelled' };
    }
    trackFailedFile(file, error, startedAt);
    return fileImportFailure(error.message, transcriptionMode);
  } finally {
    // Runs after each of the returns above, before the caller gets the outcome. With nothing left
    // to save, the mark can be settled at once.
    if (unsaved.length === 0) await endMark(isLeftOut);
    else {
      // Should Orvo end before, the mark tells of it.
      void saveLater('The text of a file', () => appendEntries(noteId, unsaved)).then(async (isSavedNow) => {
        // The save isn't awaited, so the outcome goes out before the text is in the note. If it
        // doesn't succeed, the mark stays.
        if (isSavedNow) await endMark();
      });
    }
  }
}

export function trackFailedFile(
  file: Pick<FileForNote, 'noteId' | 'useDiarization' | 'source' | 'transcriptionMode' | 'diskFreeBytes'>,
  error: Error,
  startedAt: number,
): void {
  const { noteId, useDiarization, source, transcriptionMode, diskFreeBytes } = file;
  // A failed file is told of twice: once as an import failure, and once as a failed transcription
  // with the time it took.
  trackImportFailure(error, 'transcription', source, transcriptionMode, useDiarization, diskFreeBytes);
  trackEvent('transcription_failed', {
    note_id: noteId,
    transcription_mode: transcriptionMode,
    context: 'import',
    stage: 'transcription',
    error_kind: classifyAnalyticsError(error),
    duration_ms: Date.now() - startedAt,
    ...failureAnalyticsProps(error, transcriptionMode, useDiarization, diskFreeBytes),
  });
}

export function fileImportFailure(error: string, mode: TranscriptionMode): FileOutcome {
  return { status: 'error', failure: { error, ...backgroundJobFailureProps(error, mode) } };
}

async function saveEntries(noteId: string, entries: readonly TranscriptEntry[]): Promise<void> {
  // A deleted note comes back as a result, not as an error. Without this check the file would
  // count as completed though its text went nowhere.
  const result = await appendEntries(noteId, entries);
  // Another device may have deleted it.
  if (result.status === 'skipped' && result.reason === 'note_deleted') {
    // Says that the note can't be found. The text becomes the `error` of the file's failure.
    throw new Error('노트를 찾을 수 없습니다.');
  }
}

/** What a file that failed had said by then. */
async function savePartialTranscriptCheckpoint(
  noteId: string,
  entries: readonly TranscriptEntry[],
): Promise<boolean> {
  // Called while another error is being handled, so it answers with false instead of throwing and
  // hiding the first one.
  try {
    await appendEntries(noteId, entries);
    return true;
  } catch (error) {
    console.error('[Transcription IPC] Failed to save the partial transcript:', error);
    return false;
  }
}

/** `wholeNote`: all its lines are from this file now; else those that were written since the start. */
export function recordFileTranscriptionEngine(
  noteId: string,
  jobId: string,
  engine: string,
  scope: { startedAt: number } | { wholeNote: true },
): Promise<void> {
  // The files of a batch share one job id, so the start time is added to keep them apart: job "a"
  // gives "a-1000" and "a-5000" for files begun at 1000 and 5000. For a whole note the job id
  // alone will do.
  return 'wholeNote' in scope
    ? recordTranscriptionEngine(noteId, jobId, engine, scope)
    : recordTranscriptionEngine(noteId, `${jobId}-${scope.startedAt}`, engine);
}

/** The text is there without it. After anything but an import, all of the note's lines are new. */
export async function recognizeImportedSpeakers(
  noteId: string,
  voices: HeardVoices | null,
  after: 'import' | 'retranscription' | 'note diarization',
): Promise<void> {
  // An error is logged and goes no further; in `writeFileIntoNote` it would turn a file whose text
  // is already saved into a failed one.
  try {
    const options = { wholeNote: after !== 'import' };
    await processFinalizedRecording(noteId, voices?.profiles, voices?.model, options);
  } catch (error) {
    console.error(`[Transcription IPC] Speaker recognition after ${after} failed:`, error);
  }
}
