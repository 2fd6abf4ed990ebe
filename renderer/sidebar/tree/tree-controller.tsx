import { createContext, type ReactNode, useContext, useState } from 'react';
import { createParts, PartsProvider, usePart } from '#renderer/foundation/reads/parts.tsx';
import { isSameRecord } from '#renderer/foundation/reads/same-record.ts';

/** Where a new folder is typed in: at the top level, or in the folder with that node id. */
export type FolderPlace = 'root' | (string & {});

/**
 * What the rows of the tree can do, and which of them is being renamed. Notes are named by their own ids where it
 * says `noteId`, and by the ids of their tree nodes where it says `nodeId`.
 */
export interface SidebarTreeController {
  renamingFolderId: string | null;
  renamingNoteId: string | null;
  addingFolderParentId: FolderPlace | null;
  newFolderName: string;
  newFolderHue: number | null;
  onStartFolderRename(nodeId: string): void;
  onFolderUpdate(nodeId: string, name: string): void;
  onFolderDelete(nodeId: string): void;
  /** Null removes the colour. */
  onSetFolderColor(nodeId: string, hue: number | null): void;
  onAddFolderToFolder(parent: FolderPlace): void;
  onAddNoteToFolder(nodeId: string): void;
  onOpenFolder(nodeId: string): void;
  onStartNoteRename(nodeId: string): void;
  /** Rows wait for it. */
  onNoteUpdate(nodeId: string, title: string): Promise<void>;
  onNoteDelete(nodeId: string): void;
  /** Absent where nothing can be shared; menus then have no entry for it. */
  onShareNote?(noteId: string, title: string, accountId?: string | null): void;
  onShareFolder?(nodeId: string): void;
  onChangeDate(noteId: string, lectureDate: string, accountId?: string | null): void;
  onRenamingComplete(): void;
  onNewFolderNameChange(name: string): void;
  /** Null is the top level too. */
  onCreateFolder(parent: FolderPlace | null): void;
  onCancelAddFolder(): void;
}

const Context = createContext<SidebarTreeController | undefined>(undefined);

const ControllerParts = createParts<SidebarTreeController>();

export function useSidebarTreeControllerPart<Part>(
  select: (controller: SidebarTreeController) => Part,
): Part {
  return usePart(ControllerParts, select);
}

export function useSidebarTreeController(): SidebarTreeController {
  const controller = useContext(Context);
  if (!controller) {
    throw new Error('useSidebarTreeController must be used within a SidebarTreeControllerProvider');
  }
  return controller;
}

/** Rows are drawn again only when one of the controller's fields changes, not whenever the sidebar is. */
export function SidebarTreeControllerProvider({
  value,
  children,
}: {
  value: SidebarTreeController;
  children: ReactNode;
}) {
  const [held, setHeld] = useState(value);
  const isHeld = isSameRecord(held, value);
  if (!isHeld) setHeld(value);
  const controller = isHeld ? held : value;
  return (
    <Context.Provider value={controller}>
      <PartsProvider parts={ControllerParts} whole={controller}>
        {children}
      </PartsProvider>
    </Context.Provider>
  );
}
