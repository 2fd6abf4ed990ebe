import type { SidebarTreeNode } from '#renderer/notes/tree-model.ts';

/** A folder that a note can be moved to. */
export interface FolderOption {
  /** The folder's own id. */
  id: string;
  name: string;
  colorHue: number | null;
  /** 0 at the top level. */
  depth: number;
}

/** All folders in the order of the tree, each followed by those inside it. */
export function collectFolderOptions(
  nodes: readonly SidebarTreeNode[],
  depth = 0,
  acc: FolderOption[] = [],
): FolderOption[] {
  for (const node of nodes) {
    if (node.type !== 'folder') continue;
    acc.push({ id: node.originalId, name: node.name, colorHue: node.originalData.color_hue, depth });
    collectFolderOptions(node.children, depth + 1, acc);
  }
  return acc;
}
