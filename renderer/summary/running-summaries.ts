import { useEffect, useSyncExternalStore } from 'react';
import { api } from '#bridge/client/window.ts';
import { readTextAgain } from '../note-page/open-texts.tsx';
import { SUMMARY } from '../note-page/text-kinds.ts';
import { useAccountId } from '../shell/account-data.ts';
import { notifySummaryChanged } from '../sidebar/change-notices.ts';
import { type SummaryRunStatus, SummaryRuns } from './summary-runs.ts';

export const summaryRuns = new SummaryRuns({
  events: api.noteComponents,
  readStored: (accountId, noteId) => readTextAgain(SUMMARY, accountId, noteId),
  onSaved: notifySummaryChanged,
});

/** How far a note's summary is; undefined when none is being written. */
export function useSummaryRun(noteId: string): SummaryRunStatus | undefined {
  const accountId = useAccountId();
  useEffect(() => summaryRuns.follow(accountId, noteId), [accountId, noteId]);
  return useSyncExternalStore(summaryRuns.subscribe, () => summaryRuns.statusOf(accountId, noteId));
}

export const useIsSummarizing = (noteId: string): boolean => useSummaryRun(noteId) !== undefined;
