import { useMutation, useMutationState, useQuery } from '@tanstack/react-query';
import type { DesktopSyncActionResult, DesktopSyncStatus } from '#bridge/contract/desktop-sync.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { accountRead, changeAnswer, reads } from '#renderer/foundation/reads/reads.ts';

const POLL_INTERVAL_MS = 1500;

/** What the user can do about sync; all answer how things stand afterwards. */
export type SyncAction = 'claimLocalData' | 'pausePersonalSync' | 'disconnectAndDelete' | 'connect';

const syncStatusRead = (accountId: AccountId) => ({
  ...accountRead<DesktopSyncStatus>(accountId, {
    key: ['syncStatus'],
    tables: [],
    read: ({ desktopSync }) => desktopSync.getStatus(),
    failure: '[Settings] Could not read how sync stands:',
  }),
  staleTime: 0,
  // Whoever comes back sees nothing rather than what was true then.
  gcTime: 0,
});

export interface DesktopSync {
  /** Of the account on screen; absent until it has answered. */
  status: DesktopSyncStatus | undefined;
  /** Also when the dialog was closed and opened again meanwhile. */
  running: ReadonlySet<SyncAction>;
  act(action: SyncAction): void;
}

/** How sync of the account on screen stands, and what is done about it. */
export function useDesktopSync(): DesktopSync {
  const accountId = useAccountId();
  const { data: status } = useQuery({
    ...syncStatusRead(accountId),
    refetchInterval: POLL_INTERVAL_MS,
  });
  const mutationKey = [{ accountId: accountId ?? 'selected' }, 'syncAction'];
  const { mutate } = useMutation({ mutationKey, networkMode: 'always', mutationFn: act(accountId) });
  const running = useMutationState({
    filters: { mutationKey, status: 'pending' },
    select: ({ state }) => state.variables as SyncAction,
  });
  return { status, running: new Set(running), act: mutate };
}

const act =
  (accountId: AccountId) =>
  async (action: SyncAction): Promise<void> => {
    const read = syncStatusRead(accountId);
    // An answer from before would hide what comes of it.
    const dropOlder = () => reads.cancelQueries(read);
    await dropOlder();
    try {
      const result: DesktopSyncActionResult = await getAccountDataApi(accountId).desktopSync[action]();
      await dropOlder();
      changeAnswer(read, () => result.status);
    } catch (error) {
      // How things stand now shows with the next look.
      console.error(`[Settings] ${action} failed:`, error);
    }
  };
