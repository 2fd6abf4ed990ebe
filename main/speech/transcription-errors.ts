/** Failures of recordings and background jobs that the interface knows, and what it offers to do about them. */
export type BackgroundTranscriptionErrorCode =
  | 'AUDIO_IMPORT_SAME_FILE'
  | 'STORAGE_FULL'
  | 'PIPELINE_CONFLICT'
  | 'RECORDING_PERSISTENCE_FAILED'
  | 'PIPELINE_RESTART_REQUIRED';

export interface BackgroundTranscriptionError {
  code: BackgroundTranscriptionErrorCode;
  recoveryAction?: 'retry' | 'restart_app';
}

/** The first rule that fits the message, in lower case, counts. */
const RULES: readonly (BackgroundTranscriptionError & { is?: string; has?: readonly string[] })[] = [
  { is: 'audio_import_same_file', code: 'AUDIO_IMPORT_SAME_FILE' },
  { has: ['enospc', 'no space left on device'], code: 'STORAGE_FULL', recoveryAction: 'retry' },
  { is: 'pipeline_conflict', has: ['pipeline is busy'], code: 'PIPELINE_CONFLICT' },
  { is: 'recording_persistence_failed', code: 'RECORDING_PERSISTENCE_FAILED' },
  {
    is: 'pipeline_restart_required',
    has: [
      'native pipeline load is wedged',
      'native session close is wedged',
      'native pipeline restart is required',
    ],
    code: 'PIPELINE_RESTART_REQUIRED',
    recoveryAction: 'restart_app',
  },
];

export function classifyBackgroundTranscriptionError(
  message: string,
): BackgroundTranscriptionError | undefined {
  const text = message.toLowerCase();
  const rule = RULES.find(({ is, has = [] }) => text === is || has.some((part) => text.includes(part)));
  if (!rule) return undefined;
  const { code, recoveryAction } = rule;
  return recoveryAction ? { code, recoveryAction } : { code };
}
