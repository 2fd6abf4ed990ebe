import type { BackgroundJobFailure } from '#shared/recording/background-job.ts';
import { classifyBackgroundTranscriptionError } from '#shared/recording/transcription-failure.ts';
import {
  CLOUD_TRANSCRIPTION_ERROR_CODES,
  type CloudTranscriptionErrorCode,
} from '#shared/recording/transcription-job-error.ts';
import type { TranscriptionMode } from '#shared/recording/transcription-settings.ts';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';

/** What a job's error messages mean. */

/** A file was written down in part. */
export class InterruptedFileTranscriptionError extends Error {
  override readonly name = 'InterruptedFileTranscriptionError';
  // Logs print every field of an error, and nobody's words belong there.
  readonly #partialEntries: TranscriptEntry[];

  constructor(message: string, partialEntries: TranscriptEntry[], cause: unknown) {
    super(message, { cause });
    this.#partialEntries = partialEntries;
  }

  get partialEntries(): TranscriptEntry[] {
    return this.#partialEntries;
  }
}

/** As earlier versions of the speech engine put every failure of a cloud. */
const LEGACY_CLOUD_TRANSCRIPTION_FAILURE = 'Cloud transcription failed';

/** A cancel reaches the work through its decoder, the speech engine or the end of its session, whichever comes first. */
export function isCancellationErrorMessage(message: string): boolean {
  const text = message.trim().toLowerCase();
  return (
    ['operation cancelled', 'background_job_cancelled', 'no active session'].includes(text) ||
    text.includes('whisper worker stopped')
  );
}

/** A session that was refreshed may help; nothing else does. */
export function classifyCloudTranscriptionFailure(
  errorMessage: string,
  transcriptionMode: TranscriptionMode,
): { errorCode?: CloudTranscriptionErrorCode; shouldRefreshSession: boolean } {
  const errorCode = CLOUD_TRANSCRIPTION_ERROR_CODES.find((code) => code === errorMessage);
  if (errorCode) {
    const isRefused = errorCode === 'CLOUD_TRANSCRIPTION_AUTH_FAILED';
    return { errorCode, shouldRefreshSession: transcriptionMode === 'cloud' && isRefused };
  }
  if (transcriptionMode === 'cloud' && errorMessage === LEGACY_CLOUD_TRANSCRIPTION_FAILURE) {
    return { errorCode: 'CLOUD_TRANSCRIPTION_SERVER_ERROR', shouldRefreshSession: true };
  }
  return { shouldRefreshSession: false };
}

/** For a job that failed: what windows show in place of the message, and what they offer to do about it. */
export function backgroundJobFailureProps(
  errorMessage: string,
  transcriptionMode: TranscriptionMode,
): Pick<BackgroundJobFailure, 'errorCode' | 'recoveryAction'> {
  const known = classifyBackgroundTranscriptionError(errorMessage);
  if (known) {
    return {
      errorCode: known.code,
      ...(known.recoveryAction && { recoveryAction: known.recoveryAction }),
    };
  }
  const { errorCode } = classifyCloudTranscriptionFailure(errorMessage, transcriptionMode);
  return errorCode ? { errorCode } : {};
}
