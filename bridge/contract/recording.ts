import { accountData } from './operation.ts';
import { transcriptionOperations } from './transcription.ts';

/** Recordings of notes; windows may address these to any account that is signed in. */
export const recordingOperations = accountData({
  startRecording: transcriptionOperations.startRecording,
});
