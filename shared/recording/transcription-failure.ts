/** A failure of the speech engine that is told in words of our own. */
export interface TranscriptionFailure {
  code:
    | 'AUDIO_IMPORT_SAME_FILE'
    | 'STORAGE_FULL'
    | 'PIPELINE_CONFLICT'
    | 'RECORDING_PERSISTENCE_FAILED'
    | 'PIPELINE_RESTART_REQUIRED';
  /** What helps: trying again, or starting the program anew. */
  recoveryAction?: 'retry' | 'restart_app';
}

/** What an error message of the core stands for; nothing for any other message. */
export function classifyBackgroundTranscriptionError(message: string): TranscriptionFailure | undefined {
  const text = message.toLowerCase();
  if (text === 'audio_import_same_file') return { code: 'AUDIO_IMPORT_SAME_FILE' };
  if (/enospc|no space left on device|disk is full/.test(text)) {
    return { code: 'STORAGE_FULL', recoveryAction: 'retry' };
  }
  if (text.includes('pipeline is busy') || text === 'pipeline_conflict') return { code: 'PIPELINE_CONFLICT' };
  if (text === 'recording_persistence_failed') return { code: 'RECORDING_PERSISTENCE_FAILED' };
  if (
    text === 'pipeline_restart_required' ||
    /native (pipeline load is wedged|session close is wedged|pipeline restart is required)/.test(text)
  ) {
    return { code: 'PIPELINE_RESTART_REQUIRED', recoveryAction: 'restart_app' };
  }
  return undefined;
}
