/*
 * Shows who is in a workspace and, to an owner, the form and the list for invitations. The details
 * query brings the current people, and until it answers, the list from the membership stands in.
 * The changes go through change, which sends them by act and then fetches the details again, so
 * the rows follow the cloud. Handing over the ownership asks for a confirmation first; removing
 * and revoking go ahead at the click.
 */
import { useQuery } from '@tanstack/react-query';
import { useTranslation } from 'react-i18next';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { useConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { showSuccessToast } from '#renderer/kit/toast.tsx';
import {
  AddMemberForm,
  isOwnerAmong,
  type Member,
  MemberRows,
  memberLabel,
  PendingInvitations,
} from './member-rows.tsx';
import type { WorkspaceAct, WorkspaceManagerProps } from './workspace-manager.tsx';

/** Who is in a workspace and who was invited. */
export function WorkspaceMembersDialog({
  membership: { accountId, workspace },
  onClose,
  act,
}: WorkspaceManagerProps & { act: WorkspaceAct }) {
  const { t, i18n } = useTranslation('sidebar');
  const { t: tCommon } = useTranslation('common');
  const { confirm, confirmDialog } = useConfirmDialog();
  const { data, refetch } = useQuery({
    queryKey: [{ accountId }, 'workspaceDetails', workspace.id],
    queryFn: () => getAccountDataApi(accountId).workspaces.details(workspace.id),
    // Others invite and answer.
    staleTime: 0,
  });
  // This device may not have heard yet of who has just come or gone.
  const members: readonly Member[] =
    data?.members?.map((member) => ({ display_name: null, role: null, ...member })) ?? workspace.members;
  // Taken from the same list as the rows, so form, buttons and invitations change together after a
  // transfer.
  const isOwner = isOwnerAmong(members, accountId);
  // Fetches again after a failure too, as a refusal can mean that the list shown is out of date.
  // act answers false instead of rejecting, so the refetch is reached.
  const change: WorkspaceAct = async (...action) => {
    const isDone = await act(...action);
    await refetch();
    return isDone;
  };

  // The answer goes back to AddMemberForm, which empties its field on true only.
  const invite = async (email: string) => {
    const locale = i18n.resolvedLanguage ?? i18n.language;
    const isDone = await change('invite', { email, locale });
    if (isDone) showSuccessToast(t('teamspaceInviteSent'));
    return isDone;
  };
  const makeOwner = async (member: Member) => {
    const name = memberLabel(member);
    // Needs confirmDialog in the markup below, which is what shows the question.
    const isWanted = await confirm({
      title: t('teamspaceTransferConfirmTitle', { name, space: workspace.name ?? '' }),
      description: t('teamspaceTransferConfirmDescription'),
      confirmLabel: t('teamspaceMakeOwner'),
    });
    // A no ends here, before anything is sent.
    if (isWanted && (await change('transfer', { user_id: member.user_id }))) {
      showSuccessToast(t('teamspaceTransferSuccess', { name }));
    }
  };
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent className="max-w-[440px]">
        <DialogHeader>
          <DialogTitle>{tCommon('workspaceUx.workspaceMembers')}</DialogTitle>
          <DialogDescription>
            {workspace.name} · {t('teamspaceMembersDescription', { count: members.length })}
          </DialogDescription>
        </DialogHeader>
        {isOwner && <AddMemberForm label={t('teamspaceInviteButton')} onAdd={invite} />}
        <MemberRows
          members={members}
          actorId={accountId}
          onMakeOwner={makeOwner}
          onRemove={({ user_id }) => void change('remove_member', { user_id })}
        />
        {isOwner && (
          <PendingInvitations
            invitations={data?.invites ?? []}
            onRevoke={(invite_id) => void change('revoke_invite', { invite_id })}
          />
        )}
        {confirmDialog}
      </DialogContent>
    </Dialog>
  );
}
