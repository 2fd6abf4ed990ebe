/*
 * Turns the sidebar's trees into one flat list of notes with their folder paths. Without a
 * workspace the list comes from the main tree, otherwise from the joined channels. The scope of
 * the chat acts at different points: a folder cuts the tree before it is flattened, a channel
 * picks among the channels, and single notes are filtered out of the finished entries.
 */
import { useMemo } from 'react';
import { useChannelDisplayName } from '#renderer/accounts/channel-names.ts';
import { joinedChannels } from '#renderer/notes/channels.ts';
import { buildNotePathIndex, type NotePathEntry } from '#renderer/notes/note-search.ts';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import type { SidebarTreeNode } from '#renderer/notes/tree-model.ts';
import type { NoteAttachment } from '#shared/chat/message.ts';
import type { ChatSourceScope } from '#shared/chat/source-scope.ts';
import { getNoteDisplayName } from '#shared/notes/note-title.ts';
import { useGlobalChat } from '../state/global-chat.tsx';

/** The notes that can be added to a question: those that the chat may read. Given again only when they change. */
export function useNoteIndex(): readonly NotePathEntry[] {
  const { accountId, workspaceId, sourceScope } = useGlobalChat();
  const { treeData, teamspaceTrees, transferLockedNoteIds } = useSidebar();
  const nameOfChannel = useChannelDisplayName();
  return useMemo(() => {
    // Both branches share this. The second argument is put above the tree's own folders, so that a
    // channel's notes can carry its name in their path.
    const index = (nodes: readonly SidebarTreeNode[], above?: readonly string[]) =>
      buildNotePathIndex(narrowed(nodes, sourceScope), above).filter(isWithin(sourceScope));
    if (workspaceId === undefined) return index(treeData);
    // While the locked ids are unknown the list stays empty, because locked notes could not be
    // left out yet. A private scope has no part in channels.
    if (!accountId || !transferLockedNoteIds || sourceScope?.kind === 'private') return [];
    return joinedChannels({ accountId, workspaceId }, teamspaceTrees)
      .filter(({ space }) => sourceScope?.kind !== 'channel' || space.id === sourceScope.channelId)
      .flatMap(({ space, nodes }) => index(nodes, [nameOfChannel(space)]))
      .filter(({ node }) => !transferLockedNoteIds.has(node.originalId));
  }, [accountId, workspaceId, sourceScope, treeData, teamspaceTrees, transferLockedNoteIds, nameOfChannel]);
}

function narrowed(nodes: readonly SidebarTreeNode[], scope: ChatSourceScope | undefined) {
  // A folder that isn't in this tree gives no notes. Falling back to all nodes would offer notes
  // outside the scope, for instance from each channel that lacks the folder.
  return scope?.kind === 'folder' ? (childrenOf(nodes, scope.folderId) ?? []) : nodes;
}

/**
 * Searches depth first and returns what lies in the folder, not the folder itself. Undefined means
 * not found here, so the search goes on with the next sibling.
 */
function childrenOf(
  nodes: readonly SidebarTreeNode[],
  folderId: string,
): readonly SidebarTreeNode[] | undefined {
  for (const node of nodes) {
    if (node.type !== 'folder') continue;
    const found = node.originalId === folderId ? node.children : childrenOf(node.children, folderId);
    // An empty folder counts as found, since an empty array is truthy, and the search ends there.
    if (found) return found;
  }
  return undefined;
}

/**
 * Only a scope of single notes is checked here; entries under other scopes pass.
 */
const isWithin =
  (scope: ChatSourceScope | undefined) =>
  ({ node }: NotePathEntry): boolean =>
    scope?.kind !== 'notes' || scope.noteIds.includes(node.originalId);

/** As it is added to a question. */
export const toAttachment = (
  { node, folderSegments }: Pick<NotePathEntry, 'node' | 'folderSegments'>,
  untitled: string,
): NoteAttachment => ({
  noteId: node.originalId,
  title: getNoteDisplayName(node.name, untitled),
  path: folderSegments.join('/'),
});
