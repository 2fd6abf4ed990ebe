/*
 * Holds the renderer's shared `SummaryRuns`, fed by the bridge's events, and the hooks through
 * which components read a note's run for the current account.
 */
import { useEffect, useSyncExternalStore } from 'react';
import { api } from '#bridge/client/window.ts';
import { readTextAgain } from '#renderer/documents/open-texts.tsx';
import { SUMMARY } from '#renderer/documents/text-kinds.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { notifySummaryChanged } from '#renderer/foundation/reads/change-notices.ts';
import { type SummaryRunStatus, SummaryRuns } from './summary-runs.ts';

export const summaryRuns = new SummaryRuns({
  events: api.noteComponents,
  readStored: (accountId, noteId) => readTextAgain(SUMMARY, accountId, noteId),
  onSaved: notifySummaryChanged,
});

/** How far a note's summary is; undefined when none is being written. */
export function useSummaryRun(noteId: string): SummaryRunStatus | undefined {
  const accountId = useAccountId();
  // `follow` returns its own cleanup, so a screen counts as following the note from mounting until
  // it goes or shows another one.
  useEffect(() => summaryRuns.follow(accountId, noteId), [accountId, noteId]);
  return useSyncExternalStore(summaryRuns.subscribe, () => summaryRuns.statusOf(accountId, noteId));
}

/**
 * Any status counts, also 'saved', which lasts until the stored text has been read.
 */
export const useIsSummarizing = (noteId: string): boolean => useSummaryRun(noteId) !== undefined;
