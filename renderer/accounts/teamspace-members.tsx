/*
 * Shows the dialog that lists who belongs to a team space and lets them be added, made owner or
 * removed, and lets somebody leave. The outer component looks the space up in the sidebar's trees
 * by its id, and the inner one works on what was found. Changes go through one wrapper that makes
 * the call and then reads the trees again, so a new member list arrives as a prop and is never
 * patched here. Pending invitations aren't part of those trees: a hook of their own keeps them and
 * has to be told to read again.
 */
import { useCallback, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { ROOT_HOME } from '#renderer/foundation/navigation/location.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { useConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { showErrorToast, showSuccessToast } from '#renderer/kit/toast.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import type { Teamspace } from '#shared/notes/folder.ts';
import { useChannelDisplayName } from './channel-names.ts';
import { teamspaceErrorToast } from './teamspace-errors.ts';
import {
  AddMemberForm,
  isOwnerAmong,
  type Member,
  MemberRows,
  memberLabel,
  PendingInvitations,
} from './workspaces/member-rows.tsx';

export const isTeamspaceOwner = (space: Teamspace, userId: string | null | undefined): boolean =>
  isOwnerAmong(space.members, userId);

/** For who has just left or deleted the channel on screen: on to the rest of its workspace, else home. */
export function useLeaveChannelPage({ id, workspace_id: workspaceId }: Teamspace): () => void {
  const { currentLocation: place, navigate } = useNavigation();
  const { accountId } = useSidebar();
  return () => {
    // The place is that of the render which made this function. Whoever looks at something else by
    // then stays there.
    if (place.section !== 'teamspace' || place.spaceId !== id) return;
    const next = workspaceId ? ({ section: 'workspace', workspaceId } as const) : ROOT_HOME;
    // The key is left out, not set to undefined, when the sidebar names no account.
    navigate({ ...next, ...(accountId !== undefined && { accountId }) });
  };
}

interface MembersDialogProps {
  spaceId: string;
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/** Who can see the notes of a team space, and the ways in and out. */
export function TeamspaceMembersDialog({ spaceId, open, onOpenChange }: MembersDialogProps) {
  const { teamspaceTrees } = useSidebar();
  // Looked up anew at each render, so the dialog shows the members as they are after a refresh,
  // not as they were when it was opened.
  const space = teamspaceTrees.find((tree) => tree.space.id === spaceId)?.space;
  // A closed dialog has nothing to close, so a missing space counts only while it is open.
  const isGone = open && !space;
  // The open state belongs to the parent, which must not be changed during this component's
  // render, hence the effect.
  useEffect(() => {
    if (isGone) onOpenChange(false);
  }, [isGone, onOpenChange]);
  if (!space) return null;
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="max-w-[440px]">
        <Members space={space} onClose={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  );
}

function Members({ space, onClose }: { space: Teamspace; onClose: () => void }) {
  const { t } = useTranslation('sidebar');
  const lookup = useTextLookup('sidebar');
  const { accountId, refreshTreeData } = useSidebar();
  const { user } = useUser();
  const { confirm, confirmDialog } = useConfirmDialog();
  const name = useChannelDisplayName()(space);
  // Without an account in the sidebar, the signed-in user counts as the one who acts. This id
  // decides who is the owner here, and whom leaving removes.
  const actorId = accountId ?? user?.id;
  const isOwner = isTeamspaceOwner(space, actorId);
  const { teamspaces, workspaces } = getAccountDataApi(accountId);
  const pending = usePendingInvitations(space, isOwner);
  const leavePage = useLeaveChannelPage(space);

  /** Answers whether it went well; what went wrong is told here. */
  const run = async (work: () => Promise<unknown>): Promise<boolean> => {
    // True only after both the work and the refresh have succeeded. Errors end here, so callers
    // can await this without a catch and need only look at the answer.
    try {
      await work();
      await refreshTreeData();
      return true;
    } catch (error) {
      teamspaceErrorToast(lookup, error);
      return false;
    }
  };

  const add = async (email: string): Promise<boolean> => {
    // Starts as true so that a failure before the lookup, such as a missing workspace, shows just
    // the toast from run. It turns false only once the members were read and the address wasn't
    // among them.
    let isMember = true;
    const isDone = await run(async () => {
      const { workspace_id: workspaceId } = space;
      // Thrown inside run, so it becomes a toast like an error of the call itself; the message
      // serves as the code for the text.
      if (!workspaceId) throw new Error('workspace_update_required');
      const { members } = await workspaces.details(workspaceId);
      // Only the member's side is lower-cased, so the address must come in lower case: with a
      // capital in it, it finds nobody. A missing list of members finds nobody either.
      const member = members?.find((one) => one.email.toLowerCase() === email);
      isMember = member !== undefined;
      if (member) {
        await workspaces.action(workspaceId, 'assign_team', {
          channel_id: space.id,
          user_id: member.user_id,
        });
      }
    });
    // Not finding the member isn't an error to run, which may answer true then; that is why it is
    // told here and asked about first. If the member was found but the work failed, run has told
    // it already.
    if (!isMember) showErrorToast(t('workspaces.existingMemberRequired'));
    else if (isDone) showSuccessToast(t('workspaces.assigned', { email }));
    return isDone && isMember;
  };
  const makeOwner = async (member: Member) => {
    const label = memberLabel(member);
    const isWanted = await confirm({
      title: t('teamspaceTransferConfirmTitle', { name: label, space: name }),
      description: t('teamspaceTransferConfirmDescription'),
      confirmLabel: t('teamspaceMakeOwner'),
    });
    // Declining stops before the call, and a failed call stops before the message of success.
    if (isWanted && (await run(() => teamspaces.transferOwnership(space.id, member.user_id)))) {
      showSuccessToast(t('teamspaceTransferSuccess', { name: label }));
    }
  };
  const leave = async () => {
    // Without an id there is nobody to remove, so the question isn't even asked.
    if (!actorId) return;
    const isWanted = await confirm({
      title: t('teamspaceLeaveConfirmTitle', { name }),
      description: t('teamspaceLeaveConfirmDescription'),
      confirmLabel: t('teamspaceLeaveConfirmAction'),
      variant: 'destructive',
    });
    // Leaving is the same call as removing a member, with one's own id. Both steps below wait for
    // its success, so declining or failing keeps the dialog and the page.
    if (!isWanted || !(await run(() => teamspaces.removeMember(space.id, actorId)))) return;
    onClose();
    // Made from the space as it was before the call, so it still knows the workspace to go to when
    // the refresh has dropped the space from the trees.
    leavePage();
  };

  return (
    <>
      <DialogHeader>
        <DialogTitle>{name}</DialogTitle>
        <DialogDescription>
          {t('teamspaceMembersDescription', { count: space.members.length })}
        </DialogDescription>
      </DialogHeader>
      {isOwner && <AddMemberForm label={t('workspaces.addMember')} onAdd={add} />}
      <MemberRows
        members={space.members}
        actorId={actorId}
        onMakeOwner={makeOwner}
        onRemove={(member) => void run(() => teamspaces.removeMember(space.id, member.user_id))}
      />
      {isOwner && (
        <PendingInvitations
          {...pending}
          onRevoke={async (id) => {
            await run(() => teamspaces.revokeInvite(space.id, id));
            // The refresh in run doesn't reach this list. As run never throws, it is read again
            // after a failed revocation too.
            await pending.read();
          }}
        />
      )}
      {!isOwner && (
        <DialogFooter>
          <Button variant="destructive" onClick={leave}>
            {t('teamspaceLeave')}
          </Button>
        </DialogFooter>
      )}
      {confirmDialog}
    </>
  );
}

/** Only a channel without a workspace has invitations of its own. */
function usePendingInvitations({ id, workspace_id }: Teamspace, isOwner: boolean) {
  const { accountId } = useSidebar();
  const [invitations, setInvitations] = useState<{ id: string; email: string }[]>([]);
  const [isLoading, setLoading] = useState(false);
  const isWanted = isOwner && workspace_id === null;
  // Gets a new identity when the account, the space or the right to see invitations changes, which
  // makes the effect below read again.
  const read = useCallback(async () => {
    if (!isWanted) return;
    setLoading(true);
    try {
      const found = await getAccountDataApi(accountId).teamspaces.invitations(id);
      setInvitations(found.map((invitation) => ({ id: invitation.id, email: invitation.invitee_email })));
    } catch (error) {
      // The list stays as it was and no toast appears; only the log tells.
      console.error('[Teamspace] Failed to list pending invites:', error);
    } finally {
      setLoading(false);
    }
  }, [accountId, id, isWanted]);
  // The void operator turns the promise into undefined, since React takes whatever an effect
  // returns for its cleanup.
  useEffect(() => void read(), [read]);
  return { invitations, isLoading, read };
}
