import { useMemo } from 'react';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import {
  type FolderNode,
  type NoteNode,
  resolveFolderPath,
  type SidebarTreeNode,
} from '#renderer/notes/tree-model.ts';

/** What a page of notes shows at a path of folders, as far as the path still exists. */
export interface FolderPath {
  chain: FolderNode[];
  /** The last of them; undefined at the top. */
  folder: FolderNode | undefined;
  folders: FolderNode[];
  notes: NoteNode[];
  /** Leads into one of the folders. */
  onOpenFolder: (folder: FolderNode) => void;
}

export function useFolderPath(
  folderPathIds: readonly string[],
  onNavigate: (folderPathIds: string[]) => void,
  /** Absent: the personal notes. */
  nodes?: SidebarTreeNode[],
): FolderPath {
  const { treeData: personal } = useSidebar();
  const treeData = nodes ?? personal;
  const place = useMemo(() => {
    const { chain, children } = resolveFolderPath(treeData, folderPathIds);
    return {
      chain,
      folder: chain.at(-1),
      folders: children.filter((node) => node.type === 'folder'),
      notes: children.filter((node) => node.type === 'note'),
    };
  }, [treeData, folderPathIds]);
  return {
    ...place,
    onOpenFolder: (folder) => onNavigate([...place.chain, folder].map(({ id }) => id)),
  };
}
