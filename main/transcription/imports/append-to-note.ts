/*
 * Adds one audio file to a note that exists already. It first works out at which time, and from
 * which speaker number, the file's text has to go on, then hands both to writeFileIntoNote. What
 * goes wrong during this preparation is logged, tracked and returned as a failed outcome instead
 * of being thrown, so a batch can go on with its next file.
 */
import { checkTranscriptionStoragePreflight } from '#main/audio/files/storage-preflight.ts';
import { calculateInitialOffset, getRecordingDurationMs } from '#main/notes/transcripts/transcript-offset.ts';
import { getExistingEntries } from '#main/notes/transcripts/transcript-store.ts';
import { currentTranscriptionMode } from '#main/speech/transcription-mode.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import { calculateSpeakerOffset } from '#shared/transcript/speakers.ts';
import type { FileOutcome } from './batch-run.ts';
import type { AudioImportFile } from './import-request.ts';
import { fileImportFailure, trackFailedFile, writeFileIntoNote } from './write-into-note.ts';

export interface FileToAppend extends AudioImportFile {
  noteId: string;
  language: string;
}

/** The file goes on where the note's recording and transcript end. Never fails. */
export async function appendFileTranscriptionToNote(
  jobId: string,
  { noteId, filePath, fileName, language }: FileToAppend,
  useDiarization: boolean,
  appendToExistingTranscript: boolean,
): Promise<FileOutcome> {
  const source = 'audio_upload';
  const transcriptionMode = currentTranscriptionMode();
  const startedAt = Date.now();
  // Stays undefined if the storage check didn't measure, so that the failure report doesn't give a
  // wrong number.
  let diskFreeBytes: number | undefined;
  let initialOffsetMs = 0;
  let speakerOffset = 0;
  try {
    const storage = await checkTranscriptionStoragePreflight({ transcriptionMode, useDiarization });
    if (storage.checked) diskFreeBytes = storage.availableBytes;
    trackEvent('import_started', { note_id: noteId, transcription_mode: transcriptionMode, source });
    if (appendToExistingTranscript) {
      // With a transcript there, the offset comes from calculateInitialOffset. Speakers are
      // shifted too, or the first voice of this file would share a label with the first one of the
      // note: after SPEAKER_00 and SPEAKER_01 it becomes SPEAKER_02.
      initialOffsetMs = await calculateInitialOffset(noteId);
      if (useDiarization) speakerOffset = calculateSpeakerOffset(await getExistingEntries(noteId));
    } else {
      // There may be sound without text, and the file's own goes on after it.
      initialOffsetMs = await getRecordingDurationMs(noteId);
    }
  } catch (error) {
    // Nothing has been written into the note by this function yet, so the outcome is all that has
    // to be given back.
    console.error('[Transcription IPC] Background file transcription to note error:', error);
    const file = { noteId, useDiarization, source, transcriptionMode, diskFreeBytes };
    trackFailedFile(file, error as Error, startedAt);
    return fileImportFailure((error as Error).message, transcriptionMode);
  }
  return writeFileIntoNote(
    {
      ...{ jobId, noteId, isNewNote: false, filePath, fileName, language, useDiarization },
      ...{ source, transcriptionMode, diskFreeBytes, initialOffsetMs, speakerOffset },
    },
    async () => {},
  );
}
