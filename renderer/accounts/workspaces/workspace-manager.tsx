/*
 * Turns a mode into its dialog and sends the change that the dialog asks for. Making a channel has
 * its own sending; the other modes go through the function from useWorkspaceAct. That function
 * sends the action, leads home and closes if the account is out of the workspace, and has the
 * caller read again. An error ends in a toast there, so the dialogs need not catch it.
 */
import { useTranslation } from 'react-i18next';
import type { WorkspaceAction, WorkspaceActionInput } from '#bridge/contract/workspaces.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { ROOT_HOME } from '#renderer/foundation/navigation/location.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { ConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import { NameDialog } from '#renderer/kit/name-dialog.tsx';
import { teamspaceErrorToast } from '../teamspace-errors.ts';
import { ChannelCreateDialog } from './channel-create-dialog.tsx';
import { WorkspaceMembersDialog } from './workspace-members-dialog.tsx';
import type { WorkspaceMembership } from './workspace-navigation.ts';

export type WorkspaceManagerMode = 'create' | 'members' | 'rename' | 'delete' | 'leave';

export interface WorkspaceManagerProps {
  membership: WorkspaceMembership;
  onClose: () => void;
  /** Reads again what the caller shows. */
  onChanged: () => Promise<unknown>;
  /** A channel. */
  onCreated?: ((channelId: string) => void) | undefined;
}

/** One thing that can be done with a workspace, in a dialog of its own. */
export function WorkspaceManager({ mode, ...props }: WorkspaceManagerProps & { mode: WorkspaceManagerMode }) {
  const { t } = useTranslation('sidebar');
  // Called ahead of the branches, as a hook has to run at each render whatever the mode is.
  const act = useWorkspaceAct(props);
  const { membership, onClose } = props;
  const { accountId, workspace } = membership;
  const name = workspace.name ?? '';
  if (mode === 'create') return <ChannelCreateDialog {...props} />;
  if (mode === 'members') return <WorkspaceMembersDialog {...props} act={act} />;
  if (mode === 'rename') {
    return (
      <NameDialog
        open
        onClose={onClose}
        title={t('rename')}
        label={t('workspaces.name')}
        initialName={name}
        onSubmit={(next) => act('rename', { name: next })}
      />
    );
  }
  // Only 'delete' and 'leave' get here. Leaving is remove_member with one's own id; deleting also
  // passes the name as confirmText.
  const isDeletion = mode === 'delete';
  return (
    <ConfirmDialog
      open
      onOpenChange={(open) => !open && onClose()}
      title={t(isDeletion ? 'teamspaceDeleteConfirmTitle' : 'teamspaceLeaveConfirmTitle', { name })}
      description={t(isDeletion ? 'teamspaceDeleteConfirmDescription' : 'teamspaceLeaveConfirmDescription')}
      confirmLabel={t(isDeletion ? 'workspaces.delete' : 'workspaces.leave')}
      variant="destructive"
      {...(isDeletion && { confirmText: name })}
      onConfirm={() => void (isDeletion ? act('delete') : act('remove_member', { user_id: accountId }))}
    />
  );
}

/**
 * On false the error has been shown already, so a caller just has to hold back its message of
 * success.
 */
export type WorkspaceAct = (action: WorkspaceAction, input?: WorkspaceActionInput) => Promise<boolean>;

/** Answers whether it went well; what went wrong is told here. Whoever has left a workspace is at home afterwards. */
function useWorkspaceAct({ membership, onClose, onChanged }: WorkspaceManagerProps): WorkspaceAct {
  const lookup = useTextLookup('sidebar');
  const { navigate } = useNavigation();
  const { accountId, workspace } = membership;
  return async (action, input = {}) => {
    try {
      await getAccountDataApi(accountId).workspaces.action(workspace.id, action, input);
      // Removing someone else isn't leaving: with accountId "a", user_id "a" leads home, and "b"
      // leaves the dialog open.
      const hasLeft = action === 'delete' || (action === 'remove_member' && input.user_id === accountId);
      if (hasLeft) {
        // Done before onChanged, so the window is off the workspace before the lists are read
        // without it.
        navigate({ ...ROOT_HOME, accountId });
        onClose();
      }
      // An error while reading again also lands in the catch and answers false.
      await onChanged();
      return true;
    } catch (error) {
      teamspaceErrorToast(lookup, error);
      return false;
    }
  };
}
