/*
 * Turns the sections of a transcript into text, hands that to the clipboard and reports the copy
 * to analytics. The timestamp choice comes from the render, the variant and the speaker choice
 * from each call.
 */
import { useTranslation } from 'react-i18next';
import { trackProductEvent } from '#renderer/foundation/analytics.ts';
import { useCopyText } from '#renderer/foundation/use-copy-text.ts';
import type { TranscriptData } from '../use-transcript-data.ts';
import { type CopyVariant, formatTranscriptForCopy } from './copy-text.ts';

/** Puts a note's transcript on the clipboard, and says so. */
export function useCopyTranscript(
  noteId: string | null,
  { sections, speakerNames }: Pick<TranscriptData, 'sections' | 'speakerNames'>,
  includeTimestamps: boolean,
) {
  const { t } = useTranslation('transcript');
  const copyText = useCopyText();
  return async (variant: CopyVariant, includeSpeakers: boolean): Promise<void> => {
    const text = formatTranscriptForCopy(sections, {
      variant,
      speakerNames,
      speakerLabel: (number) => t('speaker', { number }),
      includeTimestamps,
      includeSpeakers,
    });
    // A copy that did not succeed is not counted.
    if (!(await copyText(text))) return;
    // Nobody waits for the event, and without a note it carries no note_id.
    void trackProductEvent('text_copied', {
      ...(noteId !== null && { note_id: noteId }),
      content_type: 'transcript',
      copy_type: variant,
    });
  };
}
