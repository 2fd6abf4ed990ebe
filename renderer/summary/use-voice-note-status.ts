/*
 * Tells which stage a note has reached, from its transcript, its summary, the live recording and
 * the background job. Whether there is a summary is found in two steps: the note's revisions give
 * a stamp, and the text is read only for a stamp that has no answer yet. The result also says how
 * far that answer can be relied on while newer data is on its way.
 */
import { useQuery } from '@tanstack/react-query';
import { revisionsRead } from '#renderer/documents/revisions-read.ts';
import { SUMMARY } from '#renderer/documents/text-kinds.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { accountRead } from '#renderer/foundation/reads/reads.ts';
import { useBackgroundTranscription } from '#renderer/recording/background-transcription.ts';
import { useTranscription } from '#renderer/recording/transcription-provider.tsx';
import { useTranscriptData } from '#renderer/transcript/use-transcript-data.ts';
import { isJobInProgress } from '#shared/recording/background-job.ts';
import { isEmptyRichTextValue } from '#shared/rich-text/value.ts';

/** Whether anything is written in the summary. `revision` names the text: the same one needn't be read twice. */
const hasSummaryRead = (accountId: AccountId, noteId: string, revision: string) =>
  accountRead(accountId, {
    key: ['has-summary', noteId, revision],
    tables: [],
    // Only a yes or no is kept, not the text. A summary that exists but is blank counts as none.
    async read({ noteComponents }) {
      const summary = SUMMARY.find(await noteComponents.getByType(noteId, 'summary'));
      return !isEmptyRichTextValue(SUMMARY.parse(summary?.content_text ?? ''));
    },
    failure: 'Failed to load the summary:',
  });

function useHasSummary(noteId: string): { hasSummary: boolean | undefined; isCurrent: boolean } {
  const accountId = useAccountId();
  const { data: revisions, isError: isUnknown, isStale } = useQuery(revisionsRead(accountId, noteId));
  // Undefined while the revisions are unknown, '' if the note has no summary, otherwise the stamps
  // joined by commas. The read below runs only in the last case.
  const revision = revisions
    ?.filter(({ component_type }) => component_type === 'summary')
    .map(({ updated_hlc }) => updated_hlc)
    .join();
  const { data, isError, isPlaceholderData } = useQuery({
    ...hasSummaryRead(accountId, noteId, revision ?? ''),
    enabled: Boolean(revision),
    // While a new revision is read, the answer for the old one stays, so the status doesn't
    // flicker. An answer for another note is not carried over.
    placeholderData: (held, previous) => (previous?.queryKey[2] === noteId ? held : undefined),
  });
  // An error counts as "no summary"; left undefined, it would keep `isLoading` true.
  const isWithout = revision === '' || isError || isUnknown;
  // After an edit, `hasSummary` may still be true from the old revision. `isCurrent` is then false
  // until the new one has been read.
  return {
    hasSummary: isWithout ? false : data,
    isCurrent: isUnknown || (!isStale && (isWithout || !isPlaceholderData)),
  };
}

export type VoiceNoteStatus = 'transcribing' | 'summarized' | 'transcribed' | 'empty';

/** How far a note is on the way from its recording to its summary. */
export function useVoiceNoteStatus(noteId: string) {
  const { sections, isLoading: isLoadingTranscript } = useTranscriptData(noteId);
  const { hasSummary, isCurrent } = useHasSummary(noteId);
  const { recordingNoteId } = useTranscription();
  const { activeJob } = useBackgroundTranscription();

  const hasTranscript = sections.length > 0;
  const isTranscribing =
    recordingNoteId === noteId || (isJobInProgress(activeJob) && activeJob.noteId === noteId);
  // The order decides: a note that is recorded again shows 'transcribing' even if it has a
  // summary, and a summary counts without a transcript. While `hasSummary` is undefined the result
  // is provisional, which `isLoading` tells.
  let status: VoiceNoteStatus = 'empty';
  if (isTranscribing) status = 'transcribing';
  else if (hasSummary) status = 'summarized';
  else if (hasTranscript) status = 'transcribed';
  return {
    status,
    hasTranscript,
    /** Undefined until it is known. */
    hasSummary,
    /** False while `hasSummary` may be what it was when the note was last on screen. */
    isSummaryCurrent: isCurrent,
    isTranscribing,
    isLoading: isLoadingTranscript || hasSummary === undefined,
  };
}
