import { useQueries } from '@tanstack/react-query';
import { useEffect, useMemo } from 'react';
import { api, bootstrap } from '#bridge/client/window.ts';
import type { WorkspaceInvite } from '#bridge/contract/workspaces.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { inviteTitle } from '#shared/accounts/workspace-texts.ts';
import { invitationsRead, useAfterFirstNotes, useSignedInAccounts } from '../workspaces/workspaces-read.ts';
import { openInbox } from './open-inbox.ts';

export interface AccountInvitation {
  readonly accountId: string;
  /** Of the account that was invited. */
  readonly email: string;
  readonly invite: WorkspaceInvite;
}

/** To all signed-in accounts. */
export function useInvitations(): readonly AccountInvitation[] {
  const accounts = useSignedInAccounts();
  const isAfterStart = useAfterFirstNotes();
  const enabled = isAfterStart && bootstrap.services.has('sync');
  const found = useQueries({
    queries: accounts.map(({ id }) => ({ ...invitationsRead(id), enabled })),
    combine: invitationsOf,
  });
  return useMemo(
    () =>
      accounts.flatMap(({ id: accountId, email }, index) =>
        (found[index] ?? []).map((invite) => ({ accountId, email, invite })),
      ),
    [accounts, found],
  );
}

const invitationsOf = (results: { data: WorkspaceInvite[] | undefined }[]) =>
  results.map(({ data }) => data ?? []);

/** The clocks of the cloud and of this device differ. */
const CLOCK_DIFFERENCE_MS = 60_000;
const openedAt = Date.now();
/** Each is told of once, or not at all when the user was looking. */
const considered = new Set<string>();

/** Lets the system tell of new invitations while the user looks at another program. */
export function InvitationNotifications(): null {
  const invitations = useInvitations();
  const lookup = useTextLookup('sidebar');
  useEffect(() => {
    for (const { invite } of invitations) {
      if (considered.has(invite.id)) continue;
      considered.add(invite.id);
      if (Date.parse(invite.created_at) < openedAt - CLOCK_DIFFERENCE_MS) continue;
      const notice = {
        id: invite.id,
        title: inviteTitle(lookup, invite),
        body: lookup('workspaces.inviteNotificationBody'),
      };
      api.notifications
        .show(notice)
        .catch((error) => console.error('[Notifications] An invitation was not shown:', error));
    }
  }, [invitations, lookup]);
  useEffect(() => api.notifications.onChosen(({ id }) => considered.has(id) && openInbox()), []);
  return null;
}
