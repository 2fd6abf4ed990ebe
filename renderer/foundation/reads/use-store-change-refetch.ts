/*
 * Calls a screen's refetch once writes to the watched tables have paused, never two at a time.
 * Each fitting change restarts one timer; a run that falls due during another is only noted, and
 * gets a new pause once that one has ended, whether it failed or not.
 */
import { useEffect, useRef } from 'react';
import type { AccountClient } from '#bridge/client/api.ts';
import { useAccountDataApi } from './account-data.ts';
import { STORE_CHANGE_DEBOUNCE_MS } from './stale-reads.ts';

/** Reads again when the core tells that a watched table changed. The first read is the screen's own. */
export function useStoreChangeRefetch(
  tables: readonly string[],
  refetch: () => Promise<unknown>,
  client?: Pick<AccountClient, 'desktopSync'>,
): void {
  const screenClient = useAccountDataApi();
  const source = client ?? screenClient;
  const latest = useRef(refetch);
  // Set at each drawing, so the effect calls the newest refetch without subscribing anew.
  latest.current = refetch;
  // A string compares by content, so a new array with the same tables doesn't restart the effect.
  const watched = tables.join(',');

  useEffect(() => {
    const names = new Set(watched.split(','));
    let timer: ReturnType<typeof setTimeout> | undefined;
    let isRunning = false;
    let isQueued = false;
    let isGone = false;

    const schedule = () => {
      clearTimeout(timer);
      timer = setTimeout(run, STORE_CHANGE_DEBOUNCE_MS);
    };
    const run = async () => {
      if (isRunning) {
        isQueued = true;
        return;
      }
      isRunning = true;
      try {
        await latest.current();
      } catch (error) {
        console.error('[useStoreChangeRefetch] refetch failed:', error);
      }
      isRunning = false;
      if (!isQueued || isGone) return;
      isQueued = false;
      schedule();
    };

    const stop = source.desktopSync.onStoreChanged((change) => {
      if (change.tables.some((table) => names.has(table))) schedule();
    });
    return () => {
      // A refetch under way can't be stopped, but it then schedules no other.
      isGone = true;
      clearTimeout(timer);
      stop();
    };
  }, [source, watched]);
}
