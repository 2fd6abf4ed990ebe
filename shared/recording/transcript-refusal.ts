import type { TextLookup } from '../texts/text-lookup.ts';

/** What a user can ask of a saved transcript or of a note's audio, and be refused. */
export type TranscriptRequest = 'upload' | 'separate-speakers' | 'retranscribe';

const REFUSAL_KEYS: Readonly<Record<TranscriptRequest, Readonly<Record<string, string>>>> = {
  upload: {
    mixed_mode_blocked: 'diarizationLockedMixed',
    diarized_upload_required: 'diarizationUploadRequiresDiarized',
    standard_upload_required: 'diarizationUploadRequiresStandard',
    pipeline_restart_required: 'transcriptionRestartRequired',
  },
  'separate-speakers': {
    standard_transcript_required: 'diarizationLockedOn',
    pipeline_restart_required: 'transcriptionRestartRequired',
    recording_missing: 'diarizeTranscriptRecordingMissing',
  },
  retranscribe: {
    recording_missing: 'retranscribeRecordingMissing',
    pipeline_restart_required: 'transcriptionRestartRequired',
  },
};

const FALLBACK_KEYS: Readonly<Record<TranscriptRequest, string>> = {
  upload: 'audioUploadFailedGeneric',
  'separate-speakers': 'diarizationError',
  retranscribe: 'retranscribeFailed',
};

/** The text for a refused request: by its code, else the core's own words where it has some, else that it failed. */
export function transcriptRefusalText(
  request: TranscriptRequest,
  { errorCode, error }: { errorCode?: string; error?: string },
  t: TextLookup,
): string {
  const key = errorCode && REFUSAL_KEYS[request][errorCode];
  if (key) return t(key);
  return error && error !== errorCode ? error : t(FALLBACK_KEYS[request]);
}
