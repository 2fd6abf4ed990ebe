import { queryOptions, useQuery } from '@tanstack/react-query';
import { useEffect, useMemo, useState } from 'react';
import type { AccountSummary } from '#bridge/contract/accounts.ts';
import type { ListedWorkspace } from '#bridge/contract/workspaces.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { accountRead, reads } from '#renderer/foundation/reads/reads.ts';
import { firstNotes } from '#renderer/notes/sidebar-read.ts';
import { accountsRead } from '../accounts-read.ts';

/** The workspaces that an account is in, as this device knows them. */
export const workspacesRead = (accountId: AccountId) =>
  accountRead<ListedWorkspace[]>(accountId, {
    key: ['workspaces'],
    tables: ['workspaces', 'workspace_members', 'channels', 'channel_members'],
    read: ({ workspaces }) => workspaces.list(),
    failure: 'Failed to read the workspaces:',
  });

/** What an account was invited to and hasn't answered. Only the cloud knows. */
export const invitationsRead = (accountId: string) =>
  queryOptions({
    queryKey: [{ accountId }, 'invitations'],
    queryFn: () => getAccountDataApi(accountId).workspaces.invitations(),
    meta: { failure: 'Failed to read the invitations:' },
  });

const NOBODY: readonly AccountSummary[] = [];

export function useSignedInAccounts(): readonly AccountSummary[] {
  const { data } = useQuery(accountsRead);
  return useMemo(() => data?.accounts.filter(({ hasSession }) => hasSession) ?? NOBODY, [data]);
}

/** Whatever is asked in an account opens its notes; those on screen come first. */
export function useAfterFirstNotes(): boolean {
  const [isAfter, setIsAfter] = useState(false);
  useEffect(() => {
    let waiting: number | undefined;
    let isGone = false;
    void firstNotes.then(() => {
      if (!isGone) waiting = requestIdleCallback(() => setIsAfter(true));
    });
    return () => {
      isGone = true;
      if (waiting !== undefined) cancelIdleCallback(waiting);
    };
  }, []);
  return isAfter;
}

/** After a return to the window, or because the cloud told of something. Never fails. */
export async function readWorkspacesAgain(
  accountIds: readonly string[],
  { withInvitations = true } = {},
): Promise<void> {
  await Promise.all(
    accountIds.flatMap((accountId) => [
      reads.invalidateQueries(workspacesRead(accountId)),
      ...(withInvitations ? [reads.invalidateQueries(invitationsRead(accountId))] : []),
    ]),
  );
}
