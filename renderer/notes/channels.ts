import type { TeamspaceTree } from './account-notes.ts';

/** The channels of a workspace that the account has joined, with their notes. */
export function joinedChannels(
  { accountId, workspaceId }: { accountId: string; workspaceId: string },
  trees: readonly TeamspaceTree[],
): TeamspaceTree[] {
  return trees.filter(
    ({ accountId: owner, space }) =>
      owner === accountId &&
      space.workspace_id === workspaceId &&
      !space.deleted_at &&
      !space.archived_at &&
      space.members.some((member) => member.user_id === accountId),
  );
}
