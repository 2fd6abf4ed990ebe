import type { Folder, FolderTreeNode, NewFolder, SidebarTree } from '#shared/notes/folder.ts';

export interface FoldersOperations {
  getTree(): FolderTreeNode[];
  create(folder: NewFolder): Folder;
  getById(id: string): Folder | null;
  update(
    id: string,
    updates: Partial<Pick<Folder, 'name' | 'parent_id' | 'color_hue' | 'keywords'>>,
  ): Folder | null;
  delete(id: string): boolean;
  /** Null when the move was refused or failed. */
  move(id: string, newParentId: string | null): Folder | null;
  nameExists(name: string, parentId: string | null, excludedId?: string): boolean;
  /** From the top ancestor down to the folder. */
  getPath(id: string): Folder[];
  getChildren(parentId: string | null): Folder[];
}

export interface SidebarOperations {
  getTree(): SidebarTree;
}
