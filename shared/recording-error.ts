import type { TextLookup } from './text-lookup.ts';

export interface RecordingErrorContext {
  /** What failed. Most raw errors say little, so this decides what the user reads. */
  phase: 'start' | 'stop';
  /** The system's name as Node gives it. */
  platform: string;
}

/** What the recording banner says for an error that the core gave in its own words. */
export function recordingErrorText(
  raw: string,
  { phase, platform }: RecordingErrorContext,
  t: TextLookup,
): string {
  if (/permission (denied|not granted)/i.test(raw)) {
    return t(platform === 'win32' ? 'microphoneAccessFailedWindows' : 'microphoneAccessFailed');
  }
  if (/timed out waiting for microphone/i.test(raw)) return t('micErrorNoAudio');
  if (/failed to start microphone/i.test(raw)) return t('recordingStartFailed');
  return t(phase === 'start' ? 'recordingStartFailed' : 'recordingStopFailed');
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
