/*
 * Supplies the entries of a note's or folder's menu that take it elsewhere. A move to another
 * space runs as soon as its target is chosen: it goes through the data API of the node's account,
 * then the sidebar's tree is read again. A transfer to another account or the device only opens a
 * dialog with the node's details. Both are built from the parts of the menu surface that the
 * caller names, so the same entries fit each kind of menu.
 */
import { ArrowLeftRight, FolderInput } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { getAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { appOnly } from '#renderer/foundation/web-build.ts';
import { MENU_SURFACES, type MenuSurface } from '#renderer/kit/menu-surface.ts';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useSidebarPart } from '#renderer/notes/sidebar-provider.tsx';
import type { SidebarTreeNode } from '#renderer/notes/tree-model.ts';
import { spaceMoveErrorText } from '#shared/accounts/space-errors.ts';
import { useChannelDisplayName } from './channel-names.ts';
import { openTransferDialog } from './transfer/open-transfer.ts';
import { useWorkspaceNavigation } from './workspaces/workspace-navigation.ts';
import { useSignedInAccounts } from './workspaces/workspaces-read.ts';

/** Takes a note, or a folder with all that is in it, to another space of its account; null is the personal one. */
function useMoveToSpace(): (node: SidebarTreeNode, spaceId: string | null) => Promise<void> {
  const lookup = useTextLookup('sidebar');
  const refreshTreeData = useSidebarPart((sidebar) => sidebar.refreshTreeData);
  return async ({ type, originalId, accountId }, spaceId) => {
    // Taken from the node's own account, which needn't be the one on screen.
    const { teamspaces } = getAccountDataApi(accountId);
    try {
      await (type === 'folder'
        ? teamspaces.moveFolder(originalId, spaceId)
        : teamspaces.moveNote(originalId, spaceId));
      // Comes after the move, since an earlier read would still find the node in its old place. A
      // failed move skips it and leaves the tree as it was.
      await refreshTreeData();
    } catch (error) {
      console.error('[Teamspace] Failed to move node:', error);
      // The text for the user is found from the error's message, so the error goes in as a string.
      showErrorToast(spaceMoveErrorText(String(error), lookup));
    }
  };
}

/** The entries of a note's or folder's menu that lead it out of its space or account. Nothing where there is no other. */
export function ContentMoveMenuItems({ surface, node }: { surface: MenuSurface; node: SidebarTreeNode }) {
  const { t } = useTranslation('sidebar');
  const trees = useSidebarPart(({ teamspaceTrees }) => teamspaceTrees);
  const { memberships } = useWorkspaceNavigation();
  const nameOf = useChannelDisplayName();
  const moveToSpace = useMoveToSpace();
  const { Item, Sub, SubTrigger, SubContent } = MENU_SURFACES[surface];
  // Null stands for the personal space, as it does in the argument of `moveToSpace`; a missing
  // channel is treated alike.
  const currentId = node.originalData.channel_id ?? null;

  const channels = trees
    .filter(({ space }) => space.id !== currentId)
    .map(({ accountId, space }) => {
      // Both ids have to match, as two accounts can be members of one workspace.
      const membership = memberships.find(
        (one) => one.accountId === accountId && one.workspace.id === space.workspace_id,
      );
      // Workspace "Acme" and channel "Design" give "Acme / Design". Without a membership or a
      // workspace name the empty part is dropped, leaving "Design" with no stray slash.
      const place = [membership?.workspace.name, nameOf(space)].filter(Boolean).join(' / ');
      return { id: space.id, name: place };
    });
  // Offered only to what is in a channel now.
  const personal = currentId === null ? [] : [{ id: null, name: t('teamspaceMoveToPersonal') }];
  // A note in channel A, with trees for A and B, gets the personal space and B. A personal note
  // without any trees gets an empty list, and the submenu is left out.
  const targets = [...personal, ...channels];
  return (
    <>
      <TransferMenuItem surface={surface} node={node} />
      {targets.length > 0 && (
        <Sub>
          <SubTrigger>
            <FolderInput aria-hidden />
            {t('teamspaceMoveTo')}
          </SubTrigger>
          <SubContent className="max-w-72">
            {targets.map(({ id, name }) => (
              <Item key={id} onSelect={appOnly(() => moveToSpace(node, id))}>
                <span className="wrap-anywhere">{name}</span>
              </Item>
            ))}
          </SubContent>
        </Sub>
      )}
    </>
  );
}

/** To another account, or between one and the device. Nothing for who has only one place. */
function TransferMenuItem({ surface, node }: { surface: MenuSurface; node: SidebarTreeNode }) {
  const { t } = useTranslation('sidebar');
  const screenAccount = useAccountId();
  const accounts = useSignedInAccounts();
  // Not `??`: null is a value of its own here, the device, and must not be replaced by the account
  // on screen.
  const accountId = node.accountId === undefined ? screenAccount : node.accountId;
  const { Item } = MENU_SURFACES[surface];
  // On the device there is nowhere to go until somebody is signed in. An account's node always has
  // the entry, since the device is left as a target.
  if (accountId === undefined || (accountId === null && accounts.length === 0)) return null;
  const { type: kind, originalId: id, name } = node;
  return (
    <Item onSelect={appOnly(() => openTransferDialog({ accountId, kind, id, name }))}>
      <ArrowLeftRight aria-hidden />
      {t('transfer.title')}
    </Item>
  );
}
