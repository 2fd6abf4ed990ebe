import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { onTranscriptChanged } from '#renderer/foundation/reads/change-notices.ts';
import { reads } from '#renderer/foundation/reads/reads.ts';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { type LoadedTranscript, transcriptRead } from './transcript-read.ts';

export interface TranscriptData
  extends Pick<LoadedTranscript, 'speakerNames' | 'speakerColors' | 'speakerSummaries'> {
  sections: readonly TranscriptEntry[];
  /** Also while there are only the first lines of a long one. */
  isLoading: boolean;
  /** An interface text. */
  error: string | undefined;
}

const NO_SECTIONS: readonly TranscriptEntry[] = [];

/** Follows one note's transcript; every view of it in this window shares the read. */
export function useTranscriptData(noteId: string | null): TranscriptData {
  const { t } = useTranslation('common');
  const accountId = useAccountId();
  const { data, isLoading, isError } = useQuery({
    ...transcriptRead(accountId, noteId ?? ''),
    enabled: noteId !== null,
  });
  useEffect(
    () =>
      onTranscriptChanged((changedId) => {
        if (changedId !== noteId) return;
        const { queryKey } = transcriptRead(accountId, noteId);
        // A read under way comes to its end: lines may follow each other faster than it takes. What it misses is read
        // once the core's own notice of the write has come.
        void reads.invalidateQueries({ queryKey }, { cancelRefetch: false });
      }),
    [accountId, noteId],
  );
  const shown = noteId === null ? undefined : data;
  return {
    sections: shown?.entries ?? NO_SECTIONS,
    speakerNames: shown?.speakerNames,
    speakerColors: shown?.speakerColors,
    speakerSummaries: shown?.speakerSummaries,
    isLoading: isLoading || shown?.isPart === true,
    error: isError && !shown ? t('failedToLoad') : undefined,
  };
}
