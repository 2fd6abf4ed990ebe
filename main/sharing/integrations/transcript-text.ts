import type { ShareNoteData } from '#shared/sharing/share-records.ts';
import { formatTranscriptComponentForLLM } from '#shared/transcript/for-models.ts';

/** What was said, a line for each speaker's run; nothing when there is no transcript. */
export const transcriptText = ({
  transcript,
  speakerNames,
}: Pick<ShareNoteData['components'], 'transcript' | 'speakerNames'>): string =>
  formatTranscriptComponentForLLM({
    content_text: transcript,
    metadata: JSON.stringify({ speakerNames }),
  }).trim();
