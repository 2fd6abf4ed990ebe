import type { ErrorCode } from '../error-codes.ts';
import type { TextLookup } from '../texts/text-lookup.ts';
import { classifyBackgroundTranscriptionError } from './transcription-failure.ts';
import {
  findCloudTranscriptionErrorCode,
  getBackgroundTranscriptionErrorMessage,
} from './transcription-job-error.ts';

/** What failed: a start, the recording itself, or its stop. */
export type RecordingErrorPhase = 'start' | 'recording' | 'stop';

export interface RecordingErrorContext {
  /** Most raw errors say little, so this decides what the user reads. */
  phase: RecordingErrorPhase;
  errorCode?: ErrorCode | undefined;
  /** The system's name as Node gives it. */
  platform: string;
  /** This machine can't transcribe by itself. */
  cloudOnly?: boolean;
}

function transcriptionFailureText(raw: string, cloudOnly: boolean, t: TextLookup): string | undefined {
  const code = classifyBackgroundTranscriptionError(raw)?.code ?? findCloudTranscriptionErrorCode(raw);
  if (!code) return undefined;
  const emptyState: TextLookup = (key, values) => t(key, { ...values, ns: 'emptyState' });
  return getBackgroundTranscriptionErrorMessage(code, emptyState, cloudOnly);
}

const FAILURE_KEYS: Readonly<Record<RecordingErrorPhase, string>> = {
  start: 'recordingStartFailed',
  recording: 'recordingInterrupted',
  stop: 'recordingStopFailed',
};

/** Told in place of "RECORDING_PERSISTENCE_FAILED", which advises to make room on the disk. */
export const FFMPEG_MISSING = 'FFmpeg binary not found';

export const MICROPHONE_MISSING = /no microphone is connected/i;

const KNOWN_ERRORS: readonly (readonly [RegExp, string])[] = [
  [/timed out waiting for microphone/i, 'micErrorNoAudio'],
  [MICROPHONE_MISSING, 'microphoneMissing'],
  [new RegExp(FFMPEG_MISSING), 'ffmpegMissing'],
  [/system audio|no sound output/i, 'systemAudioCaptureFailed'],
  [/failed to start microphone/i, 'recordingStartFailed'],
];

/** What the recording banner says for an error that the core gave in its own words; `t` reads the `transcript` texts. */
export function recordingErrorText(
  raw: string,
  { phase, errorCode, platform, cloudOnly = false }: RecordingErrorContext,
  t: TextLookup,
): string {
  const failure = transcriptionFailureText(raw, cloudOnly, t);
  if (failure) return failure;
  if (/permission (denied|not granted)/i.test(raw)) {
    return t(platform === 'win32' ? 'microphoneAccessFailedWindows' : 'microphoneAccessFailed');
  }
  const known = KNOWN_ERRORS.find(([pattern]) => pattern.test(raw));
  if (known) return t(known[1]);
  // Other work on the same note has to end first.
  if (phase === 'start' && errorCode === 'note_work_active') return t('recordingBlockedByBackgroundJob');
  return t(FAILURE_KEYS[phase]);
}

const BLOCKING_JOB_KEYS: Readonly<Record<string, string>> = {
  'diarize-note': 'recordingBlockedByDiarization',
  'new-note': 'recordingBlockedByTranscription',
  'existing-note': 'recordingBlockedByTranscription',
};

/** Why a recording can't start now; `job` is missing when it ended in the meantime. */
export function describeRecordingBlockedByJob(job: { jobType: string } | null | undefined, t: TextLookup) {
  return t(BLOCKING_JOB_KEYS[job?.jobType ?? ''] ?? 'recordingBlockedByBackgroundJob');
}
