/*
 * Transcribes a note's recording again and puts the result in place of the old transcript.
 * Whatever describes the old text, such as its entries, gaps and engines, is read before the
 * write, as it is needed afterwards for clearing up and for comparison. The write itself also
 * removes the old gaps and decides whether the note is now whole; engine, speakers, job status and
 * metrics follow once it is known to be saved. The helpers that check for a cancel, check the
 * write and end a failed job serve diarization too.
 */
import { safeBroadcast } from '#bridge/server/events.ts';
import { checkTranscriptionStoragePreflight } from '#main/audio/files/storage-preflight.ts';
import { deleteTranscriptGap, listTranscriptGaps } from '#main/notes/transcripts/transcript-gaps.ts';
import {
  getExistingEntries,
  readTranscriptEngines,
  type TranscriptWriteResult,
  updateEntries,
  WITH_NEW_SPEAKERS,
} from '#main/notes/transcripts/transcript-store.ts';
import { currentTranscriptionMode, lectureLanguage } from '#main/speech/transcription-mode.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import { CodedError } from '#shared/coded-error.ts';
import type { TranscriptionMode } from '#shared/recording/transcription-settings.ts';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { transcriptOperationMetrics } from '#shared/transcript/operation-metrics.ts';
import { transcriptEntryHasSpeakerLabels } from '#shared/transcript/speakers.ts';
import { engineForLines, getOriginalText } from '#shared/transcript/text.ts';
import { transcribeAudioFileToEntriesWithCloudAuthRetry } from '../files/file-entries.ts';
import { finishRecordedNote } from '../gaps/gap-saving.ts';
import {
  type HeardVoices,
  recognizeImportedSpeakers,
  recordFileTranscriptionEngine,
} from '../imports/write-into-note.ts';
import { isBackgroundJobRunning, updateBackgroundJob } from '../jobs/background-job.ts';
import { backgroundJobFailureProps, isCancellationErrorMessage } from '../jobs/job-errors.ts';
import { baseTimeOf } from './speakerless-lines.ts';

/** Writes the note's whole recording down anew, in place of its transcript. Never fails: the job tells. */
export async function executeNoteRetranscription(
  jobId: string,
  noteId: string,
  recordingFilePath: string,
  language?: string,
): Promise<void> {
  const startedAt = Date.now();
  const transcriptionMode = currentTranscriptionMode();
  try {
    const replaced = await getExistingEntries(noteId);
    // One labelled line is enough for the new transcript to be made with speakers as well.
    const useDiarization = replaced.some(transcriptEntryHasSpeakerLabels);
    await checkTranscriptionStoragePreflight({ transcriptionMode, useDiarization });
    // Those that come up now are about the new text.
    const oldGaps = await listTranscriptGaps(noteId);

    // Both are filled in by callbacks during the transcription and stay unset if those aren't
    // called.
    let voices: HeardVoices | null = null;
    let engine: string | undefined;
    // A `language` that is missing or empty gives way to the lecture language.
    const written = await transcribeAudioFileToEntriesWithCloudAuthRetry({
      jobId,
      noteId,
      filePath: recordingFilePath,
      language: language || lectureLanguage(),
      useDiarization,
      attachAudio: false,
      onSpeakerProfiles: (profiles, model) => {
        voices = { profiles, model };
      },
      onEngine: (label) => {
        engine = label;
      },
    });
    assertWanted(jobId);
    updateBackgroundJob(jobId, { status: 'saving', progress: 90 });
    // Read ahead of the write, since `recordFileTranscriptionEngine` later records the new engine
    // for the whole note.
    const replacedEngines = await readTranscriptEngines(noteId);
    const entries = placeInTime(written, replaced[0]);

    // Decided inside the transaction but needed after it, to finish the note.
    let isWholeNow = false;
    const write = await updateEntries(
      noteId,
      () => entries,
      async (transaction) => {
        // Removes just the gaps known before the transcription began, in the same transaction as
        // the new text.
        for (const { id } of oldGaps) await deleteTranscriptGap(id, transaction);
        // A gap recorded meanwhile keeps the note from counting as whole: two old ones deleted and
        // one new one leave a list of 1. A note that had no gaps at the start isn't marked
        // complete here.
        isWholeNow = oldGaps.length > 0 && (await listTranscriptGaps(noteId, transaction)).length === 0;
        // A condition that is false spreads to nothing, so its fields are left out of the update.
        return {
          ...(useDiarization && WITH_NEW_SPEAKERS),
          ...(isWholeNow && { recordingSessionId: jobId, transcriptCompletedAt: new Date().toISOString() }),
        };
      },
    );
    assertSaved(write);
    if (engine) await recordFileTranscriptionEngine(noteId, jobId, engine, { wholeNote: true });
    if (useDiarization) await recognizeImportedSpeakers(noteId, voices, 'retranscription');
    // Comes after the engine and the speakers, so whoever sees the job completed finds those steps
    // done too.
    updateBackgroundJob(jobId, { status: 'completed', progress: 100 });
    if (oldGaps.length > 0) safeBroadcast('transcriptGaps:changed', { noteId });
    if (isWholeNow) finishRecordedNote(noteId, entries);
    reportRetranscription(replaced, entries, replacedEngines, startedAt);
  } catch (error) {
    endFailedJob(jobId, error as Error, transcriptionMode, 'Note retranscription');
  }
}

/** Tells the job how its work has ended, which is also the answer. */
export function endFailedJob(
  jobId: string,
  error: Error,
  transcriptionMode: TranscriptionMode,
  work: string,
): 'cancelled' | 'error' {
  const { message } = error;
  // The speech engine has words of its own for what a cancel does to it.
  if (isCancellationErrorMessage(message) || !isBackgroundJobRunning(jobId)) {
    // Also taken when a job that no longer runs fails for an unrelated reason: its cancel isn't
    // overwritten by an error, and nothing is logged.
    updateBackgroundJob(jobId, { status: 'cancelled' });
    return 'cancelled';
  }
  console.error(`[Transcription IPC] ${work} error:`, error);
  const failure = backgroundJobFailureProps(message, transcriptionMode);
  updateBackgroundJob(jobId, { status: 'error', error: message, ...failure });
  return 'error';
}

/** Asked before the first write: what has begun is written whole. */
export function assertWanted(jobId: string): void {
  // The error ends up in `endFailedJob`, which sees that the job isn't running and reports a
  // cancel.
  if (!isBackgroundJobRunning(jobId)) throw new CodedError('BACKGROUND_JOB_CANCELLED');
}

/** The user or another device may have deleted the note. */
export function assertSaved({ status }: TranscriptWriteResult): void {
  // The job ends with this message as its error.
  if (status === 'skipped') throw new Error('노트를 찾을 수 없습니다.');
}

/** The lines keep the times at which they were said. */
function placeInTime(entries: TranscriptEntry[], first: TranscriptEntry | undefined): TranscriptEntry[] {
  // With a base time of 1,000,000, an entry that starts at 3000 gets 1,003,000, and one without a
  // start gets the base itself. Without an old entry or a base time the new entries keep the times
  // they came with.
  const baseTime = first && baseTimeOf(first);
  if (baseTime === undefined) return entries;
  return entries.map((entry) => ({ ...entry, createdAt: baseTime + (entry.relativeStart ?? 0) }));
}

const entriesText = (entries: readonly TranscriptEntry[]) => entries.map(getOriginalText).join(' ');

/**
 * Compares the old text with the new for analytics. It runs after the job is marked completed, so
 * errors are caught here; one that got out would make `executeNoteRetranscription` end the
 * finished job as failed.
 */
export function reportRetranscription(
  replaced: readonly TranscriptEntry[],
  entries: readonly TranscriptEntry[],
  replacedEngines: unknown,
  startedAt: number,
): void {
  try {
    // The engine that wrote the old lines, looked up by their creation times in the record taken
    // before the write.
    const engine = engineForLines(
      replacedEngines,
      replaced.map(({ createdAt }) => createdAt),
    );
    trackEvent('transcript_operation_completed', {
      operation: 'retranscribe',
      latency_ms: Date.now() - startedAt,
      entry_count: entries.length,
      ...transcriptOperationMetrics(engine, entriesText(replaced), entriesText(entries)),
    });
  } catch (error) {
    console.warn('[Transcription IPC] Retranscription metric skipped:', error);
  }
}
