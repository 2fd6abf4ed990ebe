import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import type { MenuSurface } from '#renderer/kit/menu-surface.ts';
import type { SidebarTreeNode } from '#renderer/notes/tree-model.ts';

/** Moves of notes and folders out of the space or the account that they are in. */
export interface ContentMoves {
  /** Null: among the personal notes. */
  moveToSpace(node: SidebarTreeNode, spaceId: string | null): void;
  transfer(node: SidebarTreeNode): void;
}

/** Null where there is nowhere else to go, as long as nobody can be in a team space. */
export function useContentMoves(): ContentMoves | null {
  return null;
}

/** The entries of a note's or folder's menu that move it to another space or account. */
export function ContentMoveMenuItems(_props: {
  surface: MenuSurface;
  nodeId: string;
  accountId?: AccountId;
  currentSpaceId: string | null;
  onMoveNodeToSpace: (nodeId: string, spaceId: string | null) => void;
  onTransferNode?: (nodeId: string) => void;
}) {
  return null;
}
