import { findNodeById, type SidebarTreeNode } from '#renderer/notes/tree-model.ts';

export const ROOT_DROP_ZONE_ID = 'root-drop-zone';

/** What is under the pointer: a row, or the zone for the top level of an account's notes. */
export interface DropTarget {
  id: string;
  data?: {
    type?: 'folder' | 'note' | 'root';
    node?: SidebarTreeNode;
    accountId?: string | null;
  };
}

export type Drop =
  | { kind: 'nothing' }
  /** With the text that says why. */
  | { kind: 'refused'; reason: 'accounts.dragBlocked' | 'teamspaceDragBlocked' }
  /** Null: to the top level. */
  | { kind: 'move'; folderId: string | null };

const NOTHING: Drop = { kind: 'nothing' };

function isRootZone({ id, data }: DropTarget): boolean {
  return data?.type === 'root' || id === ROOT_DROP_ZONE_ID;
}

function targetNode({ id, data }: DropTarget, nodes: readonly SidebarTreeNode[]): SidebarTreeNode | null {
  return data?.node ?? findNodeById(nodes, id);
}

/** The folder that a drop there means: null for the top level, undefined when it means nothing. */
export function resolveDropFolderId(
  over: DropTarget,
  nodes: readonly SidebarTreeNode[],
): string | null | undefined {
  if (isRootZone(over)) return null;
  const node = targetNode(over, nodes);
  if (!node) return undefined;
  if (node.type === 'folder') return node.originalId;
  return node.parentId === null ? null : findNodeById(nodes, node.parentId)?.originalId;
}

/** Whether the folder lies in the dragged one, or is it. */
function isInside(
  folderId: string | null | undefined,
  dragged: SidebarTreeNode,
  nodes: readonly SidebarTreeNode[],
): boolean {
  const met = new Set([dragged.id]);
  let nodeId = folderId;
  while (nodeId) {
    if (met.has(nodeId)) return true;
    met.add(nodeId);
    nodeId = findNodeById(nodes, nodeId)?.parentId;
  }
  return false;
}

export function planDrop(
  dragged: SidebarTreeNode,
  over: DropTarget,
  nodes: readonly SidebarTreeNode[],
): Drop {
  const isRoot = isRootZone(over);
  const target = isRoot ? null : targetNode(over, nodes);
  if (!isRoot && !target) return NOTHING;
  if (dragged.accountId !== (target ? target.accountId : over.data?.accountId)) {
    return { kind: 'refused', reason: 'accounts.dragBlocked' };
  }
  if ((dragged.originalData.channel_id ?? null) !== (target?.originalData.channel_id ?? null)) {
    return { kind: 'refused', reason: 'teamspaceDragBlocked' };
  }

  if (dragged.type === 'note') {
    const folderId = resolveDropFolderId(over, nodes);
    const isThere = folderId === (dragged.originalData.folder_id ?? null);
    return folderId === undefined || isThere ? NOTHING : { kind: 'move', folderId };
  }
  const parentId = target?.type === 'note' ? target.parentId : (target?.id ?? null);
  if (parentId === dragged.parentId) return NOTHING;
  if (parentId === null) return { kind: 'move', folderId: null };
  const parent = findNodeById(nodes, parentId);
  if (!parent || isInside(parentId, dragged, nodes)) return NOTHING;
  return { kind: 'move', folderId: parent.originalId };
}
