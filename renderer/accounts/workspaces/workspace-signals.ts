import { useEffect } from 'react';
import { bootstrap } from '#bridge/client/window.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { readWorkspacesAgain, useAfterFirstNotes, useSignedInAccounts } from './workspaces-read.ts';

/** The cloud tells of one change several times. */
const NOTICE_PAUSE_MS = 300;
/** A window that comes back gains the focus, shows itself and may be online again, all at once. */
const RETURN_PAUSE_MS = 150;

/** Hears for all signed-in accounts, for as long as the window lives, what makes their workspaces or invitations others. */
export function WorkspaceSignals(): null {
  const accounts = useSignedInAccounts();
  const isAfterStart = useAfterFirstNotes();
  const ids = accounts.map(({ id }) => id).join(' ');
  useEffect(() => {
    if (!ids || !isAfterStart || !bootstrap.services.has('sync')) return;
    const accountIds = ids.split(' ');
    const stops = accountIds.map((accountId) => {
      const read = pausing(() => void readWorkspacesAgain([accountId]), NOTICE_PAUSE_MS);
      const stop = getAccountDataApi(accountId).workspaces.onChanged(read.soon);
      return () => {
        stop();
        read.stop();
      };
    });
    const read = pausing(() => void readWorkspacesAgain(accountIds), RETURN_PAUSE_MS);
    const returned = () => document.visibilityState === 'visible' && read.soon();
    window.addEventListener('focus', returned);
    window.addEventListener('online', returned);
    document.addEventListener('visibilitychange', returned);
    return () => {
      for (const stop of stops) stop();
      read.stop();
      window.removeEventListener('focus', returned);
      window.removeEventListener('online', returned);
      document.removeEventListener('visibilitychange', returned);
    };
  }, [ids, isAfterStart]);
  return null;
}

function pausing(work: () => void, pauseMs: number) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  return {
    soon() {
      clearTimeout(timer);
      timer = setTimeout(work, pauseMs);
    },
    stop: () => clearTimeout(timer),
  };
}
