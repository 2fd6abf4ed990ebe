/*
 * Draws the folders and, below them, the notes, either by name or by day. The two exported trees
 * only split their data, list the note rows and decide whether there is anything to show. Both
 * hand over to the same sections component, which lists the folder rows, joins them with the notes
 * for the keyboard, and places the headers, the field for a new folder and the drop zone.
 */
import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { SidebarGroup } from '#renderer/kit/sidebar.tsx';
import { useNote } from '#renderer/notes/note-provider.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import type { FolderNode, NoteDateGroup, NoteNode, SidebarTreeNode } from '#renderer/notes/tree-model.ts';
import { NewFolderField } from '../folders/new-folder-field.tsx';
import { UntitledName } from '../rows/tree-item.tsx';
import { useSidebarTreeOverId } from './drag-and-drop.tsx';
import { FolderSectionHeader, NoteSectionHeader } from './section-headers.tsx';
import { useSidebarTreeController } from './tree-controller.tsx';
import { TreeList } from './tree-list.tsx';
import { listDateRows, listTreeRows, type TreeRow } from './tree-rows.ts';
import { useTreeKeys } from './use-tree-keys.ts';

/**
 * One list for all renders: a new empty array each time would make the memo of the joined rows run
 * again.
 */
const NO_ROWS: readonly TreeRow[] = [];

/** Folders and notes by name. */
export function NavTree({ nodes, rootDropZone }: { nodes?: SidebarTreeNode[]; rootDropZone: ReactNode }) {
  const { addingFolderParentId } = useSidebarTreeController();
  // The notes are listed with an empty set of expanded ids, as there are no folders among them to
  // open.
  const [folders, noteRows] = useMemo(() => {
    const isFolder = (node: SidebarTreeNode): node is FolderNode => node.type === 'folder';
    const isNote = (node: SidebarTreeNode): node is NoteNode => node.type === 'note';
    return [nodes?.filter(isFolder) ?? [], listTreeRows(nodes?.filter(isNote) ?? [], new Set())] as const;
  }, [nodes]);
  // An empty tree is drawn all the same while a folder is being added at the top level, or its
  // name field would have no place.
  if (!nodes || (nodes.length === 0 && addingFolderParentId !== 'root')) return null;
  return (
    <TreeSections
      folders={folders}
      noteRows={noteRows}
      hasNotesSection={nodes.length > 0}
      newFolderParent="root"
      rootDropZone={rootDropZone}
    />
  );
}

/** Folders by name, all other notes by day. */
export function DateSortedTree({
  folders,
  dateGroups,
  rootDropZone,
}: {
  folders: FolderNode[];
  dateGroups: NoteDateGroup[];
  rootDropZone: ReactNode;
}) {
  const { addingFolderParentId } = useSidebarTreeController();
  const noteRows = useMemo(() => listDateRows(dateGroups), [dateGroups]);
  // Folders count too: with folders but no notes, the header of the notes is still shown.
  const hasNotesSection = folders.length > 0 || dateGroups.length > 0;
  if (!hasNotesSection && addingFolderParentId !== 'root') return null;
  return (
    <TreeSections
      folders={folders}
      noteRows={noteRows}
      hasNotesSection={hasNotesSection}
      newFolderParent={null}
      rootDropZone={rootDropZone}
    />
  );
}

/** For whoever looks at how long a start takes: the notes can be seen from this moment on. */
function markDrawn(): void {
  // The frame callback runs before the browser paints; the timeout set in it runs in a later task,
  // so the mark doesn't come ahead of the drawing.
  requestAnimationFrame(() => setTimeout(() => performance.mark('notes-drawn')));
}

function TreeSections({
  folders,
  noteRows,
  hasNotesSection,
  newFolderParent,
  rootDropZone,
}: {
  folders: readonly FolderNode[];
  /**
   * Listed by the caller, because only that differs between names and days; folder rows are listed
   * here for both.
   */
  noteRows: readonly TreeRow[];
  hasNotesSection: boolean;
  newFolderParent: 'root' | null;
  rootDropZone: ReactNode;
}) {
  const { t } = useTranslation('sidebar');
  const { t: tModal } = useTranslation('modal');
  const { addingFolderParentId, onAddFolderToFolder } = useSidebarTreeController();
  const { expandedFolderIds } = useSidebar();
  const { selectedNoteId } = useNote();
  const overId = useSidebarTreeOverId();
  // Kept in the component, so the notes are open again whenever it is mounted anew.
  const [isNotesOpen, setIsNotesOpen] = useState(true);

  const folderRows = useMemo(
    () => listTreeRows(folders, expandedFolderIds, addingFolderParentId),
    [folders, expandedFolderIds, addingFolderParentId],
  );
  const shownNoteRows = isNotesOpen ? noteRows : NO_ROWS;
  // One list over both sections, so the keys can go from the last folder row to the first note.
  // Notes that are folded away are left out, or the focus could be sent to a row that isn't there.
  const rows = useMemo(() => [...folderRows, ...shownNoteRows], [folderRows, shownNoteRows]);
  const { tabStopId, selectedRowId, keyHandlers } = useTreeKeys(rows, selectedNoteId);
  // Both lists get the same ids, which leaves one tab stop for the two together.
  const list = { overId, tabStopId, selectedRowId };
  // With no dependencies it runs after mounting, not at each later render.
  useEffect(markDrawn, []);

  return (
    <UntitledName value={tModal('titleDefault')}>
      <div {...keyHandlers}>
        <SidebarGroup className="pr-0">
          <FolderSectionHeader onAddFolder={() => onAddFolderToFolder('root')} />
          {folderRows.length > 0 && <TreeList rows={folderRows} label={t('foldersSection')} {...list} />}
          {addingFolderParentId === 'root' && <NewFolderField parent={newFolderParent} />}
          {rootDropZone}
        </SidebarGroup>
        {hasNotesSection && (
          <SidebarGroup className="pr-0">
            <NoteSectionHeader expanded={isNotesOpen} onToggle={() => setIsNotesOpen((isOpen) => !isOpen)} />
            {shownNoteRows.length > 0 && (
              <TreeList rows={shownNoteRows} label={t('notesSection')} {...list} />
            )}
          </SidebarGroup>
        )}
      </div>
    </UntitledName>
  );
}
