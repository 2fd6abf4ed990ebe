/*
 * Puts together the sidebar of personal notes: pinned buttons, a scrolling area with the teamspace
 * section and the personal tree, and the actions below. One controller from useSidebarTree is
 * shared through a provider by everything in the scrolling area, and its dialogs are rendered
 * beside it. The personal tree takes its notes and sort settings from useSidebar and shows them by
 * date, by name or as they come. With no notes it chooses between nothing, a retry message and an
 * empty state.
 */
import { useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Scroller } from '#renderer/kit/scroller.ts';
import { Sidebar, SidebarContent, SidebarGroup } from '#renderer/kit/sidebar.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { buildFileTree, rowsOfTree } from '#renderer/notes/tree-model.ts';
import { SidebarPinnedButtons } from './entries/pinned-buttons.tsx';
import { SidebarActions } from './entries/sidebar-actions.tsx';
import { useAddNote } from './note-actions/use-add-note.ts';
import { TeamspaceSection } from './teamspace-section.tsx';
import { createDateView } from './tree/date-view.ts';
import { RootDropZone } from './tree/drag-and-drop.tsx';
import { DateSortedTree, NavTree } from './tree/note-trees.tsx';
import { FolderSectionHeader } from './tree/section-headers.tsx';
import { SidebarTreeControllerProvider, useSidebarTreeController } from './tree/tree-controller.tsx';
import { useSidebarTree } from './tree/use-sidebar-tree.tsx';

/** The personal notes of the account whose screen is shown. */
export function LectureSidebar() {
  const { controller, dialogs } = useSidebarTree();
  // State rather than a ref: the element is null in the first render, and setting it renders again
  // so that Scroller's children get the real one.
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  return (
    <Sidebar>
      <PersonalPinnedButtons />
      <SidebarTreeControllerProvider value={controller}>
        <SidebarContent ref={setScroller} className="[scrollbar-gutter:stable]">
          <Scroller value={scroller}>
            <div className="pb-4">
              <TeamspaceSection />
              <PersonalTree />
            </div>
          </Scroller>
        </SidebarContent>
      </SidebarTreeControllerProvider>
      <SidebarActions />
      {dialogs}
    </Sidebar>
  );
}

/** For the places of the account's own notes. */
export function PersonalPinnedButtons() {
  const { accountId } = useSidebar();
  const addNote = useAddNote();
  return <SidebarPinnedButtons accountId={accountId} onAddNote={() => void addNote()} />;
}

/**
 * Must sit below SidebarTreeControllerProvider, since it asks the controller whether a folder is
 * being added.
 */
function PersonalTree() {
  const { t } = useTranslation('sidebar');
  const { treeData, isLoading, hasFailed, sortOption, flattenFolderNotes, accountId } = useSidebar();
  const { addingFolderParentId, onAddFolderToFolder } = useSidebarTreeController();
  const rootDropZone = <RootDropZone accountId={accountId} />;

  // Null unless the sort is alphabetical. Without flattening the tree is used as it is; with it,
  // the tree is taken apart into folders and notes and built again with the flatten argument set
  // to true.
  const byName = useMemo(() => {
    if (sortOption !== 'alphabetical') return null;
    if (!flattenFolderNotes) return treeData;
    const { folders, notes } = rowsOfTree(treeData);
    return buildFileTree(folders, notes, true, accountId);
  }, [treeData, sortOption, flattenFolderNotes, accountId]);
  // createDateView is passed as the initialiser, so it runs when the component mounts and the
  // function it returns is kept across renders.
  const [viewByDate] = useState(createDateView);
  const lookup = useTextLookup('sidebar');
  const byDate = useMemo(
    () => (sortOption === 'date' ? viewByDate(treeData, lookup, flattenFolderNotes, accountId) : null),
    [treeData, sortOption, flattenFolderNotes, accountId, lookup, viewByDate],
  );

  // An empty tree still goes on to the tree components while a folder is being added; otherwise
  // the empty state would stay in place of the tree.
  if (treeData.length === 0 && addingFolderParentId === null) {
    // Nothing is said about notes that are still being read.
    if (isLoading) return null;
    // Loading is checked first and failure second, so the empty text appears only when a read has
    // ended without failing.
    if (hasFailed) return <UnreadNotes />;
    return (
      <SidebarGroup className="pr-0">
        <FolderSectionHeader
          // There is nothing else to point at yet.
          className="[&_button]:opacity-100"
          onAddFolder={() => onAddFolderToFolder('root')}
        />
        <p className="px-2 py-1 text-muted-foreground text-sm">{t('emptyState')}</p>
      </SidebarGroup>
    );
  }
  // At most one of byDate and byName is set, as each needs its own sort option. For any other
  // option both are null and treeData is shown unchanged.
  if (byDate) return <DateSortedTree {...byDate} rootDropZone={rootDropZone} />;
  return <NavTree nodes={byName ?? treeData} rootDropZone={rootDropZone} />;
}

/**
 * The first namespace is the default, so notesUnread comes from sidebar and the retry label needs
 * its common: prefix.
 */
function UnreadNotes() {
  const { t } = useTranslation(['sidebar', 'common']);
  const { refreshTreeData } = useSidebar();
  return (
    <div role="alert" className="grid justify-items-start gap-3 px-4 py-2 text-muted-foreground text-sm">
      {t('notesUnread')}
      <Button variant="outline" size="sm" onClick={() => void refreshTreeData()}>
        {t('common:retry')}
      </Button>
    </div>
  );
}
