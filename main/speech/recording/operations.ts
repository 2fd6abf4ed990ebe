/*
 * Connects the requests of windows to the one recorder that is passed in. The transcription domain
 * mixes live handlers with ready-made ones for saved transcripts, and the diarization domain
 * starts and stops the same recorder. Failures travel in two ways: the transcription handlers that
 * start, stop or force an end turn a rejection into an answer, while the diarization ones let it
 * reach the caller.
 */
import type { RecordingAnswer, RecordingStartConfig } from '#bridge/contract/transcription.ts';
import {
  createDomainHandlers,
  type DomainHandlers,
  registerAccountIpcHandler,
} from '#bridge/server/registry.ts';
import { getMicCaptureService } from '#main/audio/capture/mic-capture.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { queryNoteDiarizationMode } from '#main/notes/transcripts/transcript-store.ts';
import { failureAnswer } from '#shared/coded-error.ts';
import type { RecordingSessionResult } from '#shared/recording/recording-status.ts';
import { getGpuDevices } from '../start-speech.ts';
import { lectureLanguage } from '../transcription-mode.ts';
import type { RecordingOrchestrator } from './recording-orchestrator.ts';

/** What the same domain answers about files and saved transcripts; that is the business of a higher room. */
export type SavedTranscriptHandlers = Pick<
  DomainHandlers<'transcription'>,
  | 'transcribeAudioFiles'
  | 'transcribeAudioFile'
  | 'transcribeAudioFileToNote'
  | 'retranscribeNote'
  | 'diarizeNoteTranscript'
  | 'translateNoteTranscript'
>;

/** What windows may ask of the live recording. */
export function setupLiveRecordingHandlers(
  recorder: RecordingOrchestrator,
  savedTranscripts: SavedTranscriptHandlers,
): void {
  // An empty language counts as missing here, so the general lecture language takes its place.
  const startRecording = (_caller: unknown, config: RecordingStartConfig) => {
    console.log('[Transcription IPC] Starting recording:', config);
    return recorder
      .startSession({ ...config, lectureLanguage: config.lectureLanguage || lectureLanguage() })
      .catch(orFailure('Start recording', '녹음을 시작할 수 없습니다.'));
  };
  createDomainHandlers('transcription', {
    startRecording,
    stopRecording() {
      console.log('[Transcription IPC] Stopping recording');
      return recorder.stopSession().catch(orFailure('Stop recording', '녹음을 중지할 수 없습니다.'));
    },
    forceStop() {
      console.log('[Transcription IPC] Force stopping');
      return recorder.forceStop({ preserveAudio: true }).catch(orFailure('Force stop', 'Force stop failed'));
    },
    getRecordingStatus: () => recorder.getStatus(),
    useMicrophone: (_caller, deviceId) => getMicCaptureService().useDevice(deviceId),
    getGpuDevices: () => getGpuDevices(),
    getNoteDiarizationMode: async (_caller, noteId) => ({ mode: await queryNoteDiarizationMode(noteId) }),
    ...savedTranscripts,
  });
  createDomainHandlers('diarization', {
    // The caller names only the note; everything else comes from the stored settings.
    start: (_caller, noteId) => startAsSet(recorder, noteId),
    stop: () => recorder.stopSession(),
  });
  // The same function as in the domain above, so both ways in share the language fallback and the
  // failure answer.
  registerAccountIpcHandler('recording:startRecording', startRecording);
}

/**
 * Builds a catch handler. The promise then resolves, so a caller has to read the answer to learn
 * of a failure.
 */
function orFailure(what: string, fallback: string): (error: Error | undefined) => RecordingAnswer {
  return (error) => {
    console.error(`[Transcription IPC] ${what} error:`, error);
    return failureAnswer(error, fallback);
  };
}

async function startAsSet(recorder: RecordingOrchestrator, noteId: string): Promise<RecordingSessionResult> {
  // Read at each start, so a changed setting counts from the next recording on.
  const settings = settingsStorage.get('settings', 'transcription');
  try {
    // An empty microphone id becomes null, whereas the translation language is replaced only when
    // it is null or undefined.
    return await recorder.startSession({
      noteId,
      lectureLanguage: lectureLanguage(),
      targetTranslationLanguage: settings.targetTranslationLanguage ?? null,
      includeSystemAudio: settings.includeSystemAudio ?? false,
      selectedDeviceId: settings.selectedMicrophoneId || null,
    });
  } catch (error) {
    // Logged here and thrown on, since this path makes no failure answer of its own.
    console.error('[Transcription IPC] Diarization start failed:', error);
    throw error;
  }
}
