/*
 * Decides which face the sidebar shows, from the place, the account's team spaces and how far
 * reading the workspaces has come. It holds no state, and the order of its checks is the rule: the
 * wiki and an active workspace win first, then personal notes, then a failure, and what is left is
 * unavailable or still loading.
 */
import type { WorkspaceNavigation } from '#renderer/accounts/workspaces/workspace-navigation.ts';
import type { NavigationLocation } from '#renderer/foundation/navigation/location.ts';
import type { TeamspaceTree } from '#renderer/notes/account-notes.ts';
import { walkTree } from '#renderer/notes/tree-model.ts';

export type SidebarFace =
  | { kind: 'channels' }
  | { kind: 'personal' }
  | { kind: 'wiki' }
  /** The account's workspaces are being read, couldn't be read, or lack the one that is asked for. */
  | { kind: 'placeholder'; notice: 'loading' | 'failed' | 'unavailable' };

function containsNote({ nodes }: TeamspaceTree, noteId: string): boolean {
  return walkTree(nodes).some((node) => node.type === 'note' && node.originalId === noteId);
}

/** The team space whose page or whose note the place shows. */
function spaceOfPlace(place: NavigationLocation, trees: readonly TeamspaceTree[]) {
  if (place.section === 'teamspace') return trees.find(({ space }) => space.id === place.spaceId)?.space;
  // A note found in none of the trees, such as a personal one, has no space and so counts as not
  // shared.
  if (place.section === 'note') return trees.find((tree) => containsNote(tree, place.noteId))?.space;
  return undefined;
}

/** What the sidebar of an account shows at a place: the channels of a workspace there, else the personal notes. */
export function chooseSidebarFace(
  place: NavigationLocation,
  accountId: string | null,
  trees: readonly TeamspaceTree[],
  workspaces: Pick<
    WorkspaceNavigation,
    'activeWorkspace' | 'activeChannel' | 'awaitingWorkspace' | 'readyAccountIds' | 'failedAccountIds'
  >,
): SidebarFace {
  if (place.section === 'wiki') return { kind: 'wiki' };
  const { activeWorkspace, activeChannel, awaitingWorkspace } = workspaces;
  if (activeWorkspace) return { kind: 'channels' };

  const placeSpace = spaceOfPlace(place, trees);
  const isWorkspacePlace =
    place.section === 'workspace' || (place.section === 'chat' && place.workspaceId !== undefined);
  const isShared =
    isWorkspacePlace || place.section === 'teamspace' || Boolean(activeChannel) || Boolean(placeSpace);
  const isWorkspaceExpected =
    isWorkspacePlace || Boolean(activeChannel?.workspace_id) || Boolean(placeSpace?.workspace_id);
  // `null`, the device itself, has no workspaces to wait for: it counts as ready and can't have
  // failed.
  const isReady = accountId === null || workspaces.readyAccountIds.includes(accountId);
  const hasFailed = accountId !== null && workspaces.failedAccountIds.includes(accountId);

  // A team space without a workspace shows the personal face too, but only once the account is
  // ready; until then it falls through to `loading`.
  if (!isShared || (isReady && !hasFailed && !isWorkspaceExpected)) return { kind: 'personal' };
  if (hasFailed) return { kind: 'placeholder', notice: 'failed' };
  // Ready without an active workspace means the expected one wasn't found, unless it is still
  // awaited.
  const isUnavailable = isReady && isWorkspaceExpected && !awaitingWorkspace;
  return { kind: 'placeholder', notice: isUnavailable ? 'unavailable' : 'loading' };
}
