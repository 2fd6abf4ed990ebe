import { useQuery } from '@tanstack/react-query';
import { useTranslation } from 'react-i18next';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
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
