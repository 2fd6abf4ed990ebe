/*
 * Lists the workspace invitations it is given and sends the user's answer to each. Both buttons
 * lead to one handler, which answers through the API of the invited account, has that account's
 * workspaces read again, and after an acceptance calls onAccepted and opens the workspace. The
 * rows come from the props alone, so an answered invitation goes away when the parent passes a
 * list without it.
 */
import { UserPlus } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { inviteTitle } from '#shared/accounts/workspace-texts.ts';
import { useWorkspaceNavigation } from '../workspaces/workspace-navigation.ts';
import { readWorkspacesAgain, useSignedInAccounts } from '../workspaces/workspaces-read.ts';
import type { AccountInvitation } from './invitations.ts';

/** Invitations that wait for an answer. */
export function InvitationItems({
  invitations,
  onAccepted,
}: {
  invitations: readonly AccountInvitation[];
  onAccepted: () => void;
}) {
  const { t } = useTranslation('sidebar');
  const lookup = useTextLookup('sidebar');
  const accounts = useSignedInAccounts();
  const { openNewWorkspace } = useWorkspaceNavigation();
  // One flag serves the whole list: while one answer is under way, the buttons of all rows are
  // disabled, so a second press can't send another.
  const [isAnswering, setAnswering] = useState(false);

  const answer = async ({ accountId, invite }: AccountInvitation, isAccepted: boolean) => {
    setAnswering(true);
    try {
      const action = isAccepted ? 'accept_invite' : 'decline_invite';
      await getAccountDataApi(accountId).workspaces.action(invite.workspace_id, action, {
        invite_id: invite.id,
      });
      // Awaited, so that the workspace is opened after the new read and not beside it.
      await readWorkspacesAgain([accountId]);
      // After a refusal the inbox stays open for the other invitations. The finally block still
      // runs and enables the buttons again.
      if (!isAccepted) return;
      onAccepted();
      openNewWorkspace(accountId, invite.workspace_id);
    } catch (error) {
      console.error('Failed to answer an invitation:', error);
      showErrorToast(t('workspaces.failed'));
      // It may have been taken back, or answered elsewhere.
      void readWorkspacesAgain([accountId]);
    } finally {
      setAnswering(false);
    }
  };
  return (
    <ul>
      {invitations.map((invitation) => {
        const { accountId, email, invite } = invitation;
        // Invitations to several accounts share this list, so a row's key joins the account id and
        // the invitation id. The email tells the accounts apart and is drawn when more than one is
        // signed in.
        return (
          <li key={`${accountId}:${invite.id}`} className="flex gap-3 border-b px-4 py-3 text-sm">
            <UserPlus aria-hidden className="mt-0.5 size-4 shrink-0 text-muted-foreground" />
            <div className="grid min-w-0 flex-1 grid-cols-1 gap-2">
              <div>
                <p className="wrap-anywhere flex items-start gap-2 font-medium">
                  <span className="min-w-0 flex-1">{inviteTitle(lookup, invite)}</span>
                  <span aria-hidden className="mt-1.5 size-1.5 shrink-0 rounded-full bg-primary" />
                </p>
                {accounts.length > 1 && <p className="truncate text-muted-foreground text-xs">{email}</p>}
              </div>
              <div className="flex gap-2">
                <Button size="sm" disabled={isAnswering} onClick={() => void answer(invitation, true)}>
                  {t('workspaces.accept')}
                </Button>
                <Button
                  size="sm"
                  variant="outline"
                  disabled={isAnswering}
                  onClick={() => void answer(invitation, false)}
                >
                  {t('workspaces.decline')}
                </Button>
              </div>
            </div>
          </li>
        );
      })}
    </ul>
  );
}
