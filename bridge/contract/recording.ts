import * as v from 'valibot';
import type { FailureAnswer } from '#shared/coded-error.ts';
import { accountDomain, named, operation } from './operation.ts';
import { transcription } from './transcription.ts';
import { transcriptLine } from './transcripts.ts';

const componentId = named('componentId', v.string());
const noteId = named('noteId', v.string());
const milliseconds = named('milliseconds', v.number());

export type RecordingFilePathResult = { success: true; filePath: string; fileUrl: string } | FailureAnswer;
export type RecordingExportResult = { success: true; canceled?: true } | FailureAnswer;
export type RecordingMetadataResult =
  { success: true; metadata: { /** Seconds. */ duration: number; fileSize: number } } | FailureAnswer;
/** `recordingDeleted`: nothing was left of it. */
export type RecordingAudioCutResult = { success: true; recordingDeleted?: true } | FailureAnswer;

/**
 * Recordings of notes; windows may address these to any account that is signed in. What is asked of a recording that
 * isn't on this device is answered for another one of its note.
 */
export const recording = accountDomain().operations({
  startRecording: transcription.operations.startRecording,
  /** `fileUrl` is for `mediaAddress`; it holds as long as the account may play the recording. */
  getFilePath: operation([componentId]).answers<RecordingFilePathResult>(),
  /** Lets the user choose where a copy goes. */
  exportFile: operation([componentId]).answers<RecordingExportResult>({ windowOnly: true }),
  /** Whether the recording itself is on this device. */
  fileExists: operation([componentId]).answers<boolean>(),
  getMetadata: operation([componentId]).answers<RecordingMetadataResult>(),
  /** With a line, that line goes too and the others move with their sound. */
  deleteAudioRange: operation([
    noteId,
    milliseconds,
    milliseconds,
    v.optional(transcriptLine),
  ]).answers<RecordingAudioCutResult>({ insideOnly: true }),
});
