import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { type TranscriptRequest, transcriptRefusalText } from '#shared/recording/transcript-refusal.ts';
import { classifyBackgroundTranscriptionError } from '#shared/recording/transcription-failure.ts';
import { knownErrorText } from '#shared/recording/transcription-job-error.ts';
import { machine } from '../machine.ts';

/** Why a job didn't start, in the user's words. */
export function useRefusalText(request: TranscriptRequest) {
  const t = useTextLookup('emptyState');
  const tTranscript = useTextLookup('transcript');
  return (answer: { error?: string; errorCode?: string }): string => {
    const { error = '', errorCode } = answer;
    if (errorCode === 'background_job_active') return t('alreadyTranscribing');
    if (request === 'upload' && !error && !errorCode) return t('transcriptionFailed');
    // Somebody else works with the note: a recording, or a gap that is being filled.
    const isTaken = errorCode === 'note_work_active';
    const code = isTaken ? 'PIPELINE_CONFLICT' : classifyBackgroundTranscriptionError(error)?.code;
    return (
      knownErrorText({ errorCode: code, error }, t, machine.isCloudTranscriptionOnly) ??
      transcriptRefusalText(request, answer, tTranscript)
    );
  };
}
