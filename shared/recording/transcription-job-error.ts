import type { TextLookup } from '../texts/text-lookup.ts';

/** In the order in which a message is searched for them. */
const CLOUD_ERROR_KEYS = {
  CLOUD_TRANSCRIPTION_AUTH_FAILED: 'cloudTranscriptionAuthFailed',
  CLOUD_TRANSCRIPTION_QUOTA_EXCEEDED: 'cloudTranscriptionQuotaExceeded',
  CLOUD_TRANSCRIPTION_SERVER_ERROR: 'cloudTranscriptionServerError',
  CLOUD_TRANSCRIPTION_NETWORK_ERROR: 'cloudTranscriptionNetworkError',
  CLOUD_TRANSCRIPTION_INVALID_RESPONSE: 'cloudTranscriptionServerError',
  CLOUD_TRANSCRIPTION_REQUEST_REJECTED: 'cloudTranscriptionServerError',
  CLOUD_TRANSCRIPTION_CONFIGURATION_ERROR: 'cloudTranscriptionServerError',
} as const;

export type CloudTranscriptionErrorCode = keyof typeof CLOUD_ERROR_KEYS;

export const CLOUD_TRANSCRIPTION_ERROR_CODES = Object.keys(
  CLOUD_ERROR_KEYS,
) as readonly CloudTranscriptionErrorCode[];

export function findCloudTranscriptionErrorCode(message: string): CloudTranscriptionErrorCode | undefined {
  return CLOUD_TRANSCRIPTION_ERROR_CODES.find((code) => message.includes(code));
}

/** `cloudOnly` tells a machine that can't transcribe by itself, so it isn't advised to do so. */
export function getCloudTranscriptionErrorMessage(
  code: string,
  t: TextLookup,
  cloudOnly = false,
): string | undefined {
  if (!Object.hasOwn(CLOUD_ERROR_KEYS, code)) return undefined;
  if (code === 'CLOUD_TRANSCRIPTION_QUOTA_EXCEEDED' && cloudOnly) {
    return t('cloudTranscriptionQuotaExceededCloudOnly');
  }
  return t(CLOUD_ERROR_KEYS[code as CloudTranscriptionErrorCode]);
}

const JOB_ERROR_KEYS: Readonly<Record<string, string>> = {
  STORAGE_FULL: 'storageFullDescription',
  PIPELINE_CONFLICT: 'pipelineBusyDescription',
  PIPELINE_RESTART_REQUIRED: 'pipelineRestartDescription',
  RECORDING_PERSISTENCE_FAILED: 'recordingPersistenceFailedDescription',
  YOUTUBE_AUDIO_FAILED: 'youtubeErrorAudioFailed',
  YOUTUBE_RATE_LIMITED: 'youtubeErrorRateLimited',
};

/** Why a transcription in the background failed; none for an unknown code, whose raw error is shown instead. */
export function getBackgroundTranscriptionErrorMessage(
  code: string,
  t: TextLookup,
  cloudOnly = false,
): string | undefined {
  const key = JOB_ERROR_KEYS[code];
  if (key) return t(key);
  return getCloudTranscriptionErrorMessage(findCloudTranscriptionErrorCode(code) ?? '', t, cloudOnly);
}

/** Failures that the core tells in words of its own. */
const ERROR_KEYS: readonly (readonly [RegExp, string])[] = [
  // A film without sound.
  [/^Audio decode failed.*does not contain any stream/s, 'noSpeechFound'],
  [/^Audio decode failed/, 'conversionFailed'],
  [/^음성 기록이 비어있습니다/, 'noSpeechFound'],
  [/^화자를 찾지 못했습니다/, 'noSpeechFound'],
  // A video's has a code.
  [/^오디오를 가져오지 못했습니다/, 'instagramErrorAudioFailed'],
  // Moved or deleted since it was chosen.
  [/^오디오 파일을 찾을 수 없습니다/, 'audioFilePathUnavailable'],
  [/^오디오 파일 저장에 실패했습니다/, 'recordingPersistenceFailedDescription'],
  [/^노트를 찾을 수 없습니다/, 'share:dialog.noteMissing'],
];

interface TranscriptionError {
  errorCode?: string | undefined;
  error?: string | undefined;
}

/** Undefined where nothing is known that is better than the raw error. */
export function knownErrorText(
  { errorCode = '', error = '' }: TranscriptionError,
  t: TextLookup,
  cloudOnly = false,
): string | undefined {
  if (errorCode === 'AUDIO_IMPORT_SAME_FILE') return t('audioImportSameFile');
  const known = getBackgroundTranscriptionErrorMessage(errorCode, t, cloudOnly);
  if (known) return known;
  const key = ERROR_KEYS.find(([pattern]) => pattern.test(error))?.[1];
  return key && t(key);
}

/** What a failed job or one of its files says. */
export function jobErrorText(failure: TranscriptionError, t: TextLookup, cloudOnly = false): string {
  return knownErrorText(failure, t, cloudOnly) ?? failure.error ?? '';
}

const RECOVERY_TITLE_KEYS: Readonly<Record<string, string>> = {
  STORAGE_FULL: 'storageFullTitle',
  PIPELINE_CONFLICT: 'pipelineBusyTitle',
  PIPELINE_RESTART_REQUIRED: 'pipelineRestartTitle',
};

/** What the monitor shows for a failed job: a title only where the user can mend the cause. */
export function failedJobTexts(
  job: { errorCode?: string | undefined; error: string },
  t: TextLookup,
  cloudOnly = false,
): { title?: string; message: string } {
  const message = jobErrorText(job, t, cloudOnly);
  const titleKey = RECOVERY_TITLE_KEYS[job.errorCode ?? ''];
  return titleKey ? { title: t(titleKey), message } : { message };
}

const IMPORT_ERROR_KEYS = {
  youtube: {
    invalid_url: 'youtubeErrorInvalidUrl',
    no_transcript: 'youtubeErrorNoTranscript',
    rate_limited: 'youtubeErrorRateLimited',
    audio_extraction_failed: 'youtubeErrorAudioFailed',
    busy: 'youtubeErrorBusy',
  },
  instagram: {
    invalid_url: 'instagramErrorInvalidUrl',
    not_accessible: 'instagramErrorNotAccessible',
    rate_limited: 'instagramErrorRateLimited',
    busy: 'instagramErrorBusy',
  },
} as const;

/** Why an import from a link didn't start. The core gives the code as the error's message. */
export function mediaImportErrorText(source: 'youtube' | 'instagram', code: string, t: TextLookup): string {
  const keys: Readonly<Record<string, string>> = IMPORT_ERROR_KEYS[source];
  return t(keys[code] ?? (source === 'youtube' ? 'youtubeErrorFailed' : 'instagramErrorAudioFailed'));
}
