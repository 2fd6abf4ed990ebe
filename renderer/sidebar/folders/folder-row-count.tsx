import { useSidebarPart } from '#renderer/notes/sidebar-provider.tsx';
import type { SidebarTreeNode } from '#renderer/notes/tree-model.ts';

const countsByForest = new WeakMap<readonly SidebarTreeNode[], Map<string, number>>();

/** The number of notes in each folder and below it, by the folder's own id; counted once for each forest. */
function countNotes(forest: readonly SidebarTreeNode[]): Map<string, number> {
  const known = countsByForest.get(forest);
  if (known) return known;
  const counts = new Map<string, number>();
  const count = (nodes: readonly SidebarTreeNode[]): number => {
    let notes = 0;
    for (const node of nodes) {
      if (node.type === 'folder') counts.set(node.originalId, count(node.children));
      notes += node.type === 'note' ? 1 : (counts.get(node.originalId) ?? 0);
    }
    return notes;
  };
  count(forest);
  countsByForest.set(forest, counts);
  return counts;
}

/** How many notes a folder holds; the fallback is for folders outside the personal notes. */
function useFolderChildCount(folderId: string, fallbackCount: number): number {
  return useSidebarPart(({ treeData }) => countNotes(treeData).get(folderId)) ?? fallbackCount;
}

export function FolderRowCount({ folderId, fallbackCount }: { folderId: string; fallbackCount: number }) {
  const count = useFolderChildCount(folderId, fallbackCount);
  return (
    <span
      aria-hidden
      className="pointer-events-none ml-auto min-w-6 shrink-0 text-right text-muted-foreground text-xs tabular-nums group-focus-within/note-row:invisible group-hover/note-row:invisible"
    >
      {/* An empty folder keeps the place too: the row's button comes there. */}
      {count || null}
    </span>
  );
}
