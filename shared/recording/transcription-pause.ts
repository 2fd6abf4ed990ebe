/*
 * Builds the sentence pair shown when live transcription pauses: first the reason, then what
 * becomes of the missed part. Both halves are chosen independently from the same cause and joined
 * by a blank.
 */
import type { TextLookup } from '../texts/text-lookup.ts';

/** Why the live transcript stopped while the recording goes on. */
export interface TranscriptionPauseCause {
  cloud: boolean;
  errorCode?: string | null;
  savesAudio: boolean;
}

const CLOUD_REASON_KEYS: Readonly<Record<string, string>> = {
  CLOUD_TRANSCRIPTION_NETWORK_ERROR: 'transcriptionPausedReasonNetwork',
  CLOUD_TRANSCRIPTION_QUOTA_EXCEEDED: 'transcriptionPausedReasonQuota',
  CLOUD_TRANSCRIPTION_AUTH_FAILED: 'transcriptionPausedReasonAuth',
};

export function transcriptionPauseReasonKey({ cloud, errorCode }: TranscriptionPauseCause): string {
  if (!cloud) return 'transcriptionPausedReasonOnDevice';
  // A missing code and any code outside the table both end up as a server problem.
  return CLOUD_REASON_KEYS[errorCode ?? ''] ?? 'transcriptionPausedReasonServer';
}

/** What happens to the part that is missed from here on. */
export function transcriptionPauseNextKey({ cloud, errorCode, savesAudio }: TranscriptionPauseCause): string {
  // Comes before all else: without saved audio there is nothing to fill the gap from, whatever the
  // cause.
  if (!savesAudio) return 'transcriptionPausedNotSaved';
  if (!cloud) return 'transcriptionPausedFillManual';
  // This and the quota case use the same texts as the notice above a transcript with gaps.
  if (errorCode === 'CLOUD_TRANSCRIPTION_AUTH_FAILED') return 'transcriptGapWaitAuth';
  if (errorCode === 'CLOUD_TRANSCRIPTION_QUOTA_EXCEEDED') return 'transcriptGapWaitQuota';
  return 'transcriptionPausedFillAuto';
}

export function transcriptionPauseText(cause: TranscriptionPauseCause, t: TextLookup): string {
  return `${t(transcriptionPauseReasonKey(cause))} ${t(transcriptionPauseNextKey(cause))}`;
}
