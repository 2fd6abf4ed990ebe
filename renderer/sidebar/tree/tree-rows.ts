import type { NoteDateGroup, SidebarTreeNode } from '#renderer/notes/tree-model.ts';
import type { FolderPlace } from './tree-controller.tsx';

/** How far a level of the tree stands in. Deep ones stand closer, which leaves their names a place to be read. */
export function indentOf(level: number): number {
  const wide = Math.min(level, 5);
  return wide * 14 + Math.min(level - wide, 8) * 4;
}

export interface NodeRow {
  kind: 'node';
  /** The node's id. */
  key: string;
  node: SidebarTreeNode;
  /** 0 at the top. */
  level: number;
  /** Counted from 1, among the rows beside it in the same folder. */
  position: number;
  siblingCount: number;
}

export type TreeRow =
  | NodeRow
  /** Where the name of a subfolder is typed. */
  | { kind: 'newFolder'; key: string; level: number; parentNodeId: string }
  | { kind: 'date'; key: string; label: string };

/** The rows that show, in their order: what is in a folder follows it while the folder is open. */
export function listTreeRows(
  nodes: readonly SidebarTreeNode[],
  expandedFolderIds: ReadonlySet<string>,
  addingFolderParentId: FolderPlace | null = null,
): TreeRow[] {
  const rows: TreeRow[] = [];
  const add = (siblings: readonly SidebarTreeNode[], level: number) => {
    siblings.forEach((node, index) => {
      rows.push({
        kind: 'node',
        key: node.id,
        node,
        level,
        position: index + 1,
        siblingCount: siblings.length,
      });
      if (node.id === addingFolderParentId) {
        rows.push({
          kind: 'newFolder',
          key: `new-folder-in-${node.id}`,
          level: level + 1,
          parentNodeId: node.id,
        });
      }
      if (node.type === 'folder' && expandedFolderIds.has(node.id)) add(node.children, level + 1);
    });
  };
  add(nodes, 0);
  return rows;
}

export function listDateRows(groups: readonly NoteDateGroup[]): TreeRow[] {
  const rows: TreeRow[] = [];
  for (const { date, label, notes } of groups) {
    rows.push({ kind: 'date', key: `date-${date}`, label });
    notes.forEach((node, index) => {
      rows.push({
        kind: 'node',
        key: node.id,
        node,
        level: 0,
        position: index + 1,
        siblingCount: notes.length,
      });
    });
  }
  return rows;
}
