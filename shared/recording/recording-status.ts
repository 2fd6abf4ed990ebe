import type { ErrorCode } from '../error-codes.ts';
import type { MicDisconnection } from './microphone.ts';
import type { TranscriptionPauseCause } from './transcription-pause.ts';

/** What windows, tray and floating windows know of the one recording that may run. */

export type RecordingLifecyclePhase = 'idle' | 'starting' | 'recording' | 'stopping';

/** "standard" writes down what is said, "diarization" also by whom. */
export type RecordingMode = 'standard' | 'diarization';

/** The transcript stopped growing; the recording goes on. It lasts until the recording ends. */
export interface TranscriptionPause extends TranscriptionPauseCause {
  /** Epoch milliseconds. */
  since: number;
  /** One of the cloud's failures, where it was one. */
  errorCode?: string;
}

/** The cloud's transcript is behind: it waits for the network, or catches up after it came back. */
export interface NetworkCatchUp {
  waiting: boolean;
  /** Whole seconds of sound that are still to be written down. */
  backlogSeconds: number;
}

export interface RecordingStatus {
  phase: RecordingLifecyclePhase;
  /** A note is being recorded into; holds from the first step of a start to the last one of a stop. */
  isRecording: boolean;
  noteId: string | null;
  mode: RecordingMode | null;
  /** Epoch milliseconds. */
  startedAt: number | null;
  sessionId: string | null;
  /** The wall-clock time of position 0 of the note's audio file, which may have sound from before. */
  timelineAnchorMs: number | null;
  /** `gapStartMs`: where, on the note's audio timeline, the part begins that isn't written down. */
  transcriptionPause: (TranscriptionPause & { gapStartMs: number }) | null;
  networkCatchUp: NetworkCatchUp | null;
  micDisconnection: MicDisconnection | null;
  lectureLanguage: string | null;
  includesSystemAudio: boolean;
}

export const IDLE_RECORDING_STATUS: RecordingStatus = {
  phase: 'idle',
  isRecording: false,
  noteId: null,
  mode: null,
  startedAt: null,
  sessionId: null,
  timelineAnchorMs: null,
  transcriptionPause: null,
  networkCatchUp: null,
  micDisconnection: null,
  lectureLanguage: null,
  includesSystemAudio: false,
};

export interface RecordingSessionResult {
  success: boolean;
  status: RecordingStatus;
  /** Why it didn't succeed. */
  error?: string;
  errorCode?: ErrorCode;
  /** Of a started recording. */
  sessionId?: string;
  /** Where its sound begins on the note's audio timeline. */
  recordingOffsetMs?: number;
}
