/**
 * The program, with a recording that hears whatever a benchmark says, and as fast as it says it. What comes after
 * speech recognition is the real thing: the lines go through a live transcript into the note.
 */
import { createServer } from 'node:http';
import { text } from 'node:stream/consumers';
import { safeBroadcast } from '#bridge/server/events.ts';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import { getStoragePath } from '#main/database/paths.ts';
import { deviceDataStore } from '#main/database/store/sqlite-data-store.ts';
import { LiveTranscript } from '#main/speech/recording/live-transcript.ts';
import { IDLE_RECORDING_STATUS, type RecordingMode } from '#shared/recording/recording-status.ts';
import type { TranscriptSegment } from '#shared/transcript/entry.ts';

export interface Dictation {
  noteId: string;
  mode: RecordingMode;
  /** Where the recording begins on the note's timeline. */
  offsetMs: number;
  segments: TranscriptSegment[];
  /** Between two segments. */
  pauseMs: number;
}

/** The address at which dictations are taken; the answer comes when all of one is saved. */
export const DICTATION_SOCKET = 'ORVO_DICTATION_SOCKET';

async function dictate({ noteId, mode, offsetMs, segments, pauseMs }: Dictation): Promise<void> {
  const startedAt = Date.now();
  const transcript = new LiveTranscript({
    noteId,
    mode,
    startedAt,
    appendOffsetMs: offsetMs,
    speakerOffset: 0,
    targetLanguage: null,
    translate: async (untranslated) => untranslated,
    isOver: () => false,
    hasToldSpeakers: () => false,
    onSaved: () => safeBroadcast('transcription:segmentSaved', { noteId, sectionId: `live-${Date.now()}` }),
  });
  safeBroadcast('transcription:recordingStatusChanged', {
    ...IDLE_RECORDING_STATUS,
    phase: 'recording',
    isRecording: true,
    noteId,
    mode,
    startedAt,
  });
  for (const index of segments.keys()) {
    // With speakers the recogniser tells all of the recording each time.
    transcript.take(segments.slice(mode === 'diarization' ? 0 : index, index + 1));
    await new Promise((resolve) => setTimeout(resolve, pauseMs));
  }
  await transcript.flush();
  transcript.close();
  safeBroadcast('transcription:recordingStatusChanged', IDLE_RECORDING_STATUS);
}

if (process.env[DICTATION_SOCKET]) {
  createServer(async (request, response) => {
    const dictation = JSON.parse(await text(request)) as Dictation;
    const device = {
      accountId: null,
      dataStore: deviceDataStore,
      storageRoot: getStoragePath(''),
      auth: null,
    };
    await runWithAccountOperation(device, () => dictate(dictation));
    response.end();
  }).listen(process.env[DICTATION_SOCKET]);
  const entry = '../main/entry.js';
  await import(entry);
}
