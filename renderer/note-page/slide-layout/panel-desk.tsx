/*
 * Connects one panel of the slide layout to a `Desk`: it takes that panel's tabs from the shared
 * layout, hides those this note does not offer, and binds the layout's actions to the panel's id.
 * The filter only affects what is shown; the stored list is not changed by it.
 */
import { useCallback, useMemo } from 'react';
import { useIsPersonalNote } from '#renderer/notes/note-provider.tsx';
import type { PanelComponentKey, SlidePanelId } from '#renderer/slides/slide-panel-layout.ts';
import type { useSlidePanelLayout } from '#renderer/slides/use-slide-panel-layout.ts';
import { Desk } from '../desk/desk.tsx';
import { DESK_TABS } from '../desk/desk-tabs.tsx';

type Panels = Omit<ReturnType<typeof useSlidePanelLayout>, 'togglePanel' | 'reveal'>;

/** The tabs of one of the two panels. */
export function PanelDesk({
  noteId,
  panel,
  layout,
  panelMenuTabs,
  setActiveTab,
  addTab,
  moveTab,
  removeTab,
}: { noteId: string; panel: SlidePanelId } & Panels) {
  const isPersonal = useIsPersonalNote(noteId);
  // A tab that has no `isOffered` counts as offered.
  const isShown = useCallback(
    (tab: PanelComponentKey) => DESK_TABS[tab].isOffered?.({ isPersonal }) ?? true,
    [isPersonal],
  );
  const { tabs: storedTabs, activeTab } = layout[panel];
  const tabs = useMemo(() => storedTabs.filter(isShown), [storedTabs, isShown]);
  const menuTabs = panelMenuTabs[panel];
  const addableTabs = useMemo(() => menuTabs.filter(({ key }) => isShown(key)), [menuTabs, isShown]);
  const changeTab = useCallback((tab: PanelComponentKey) => setActiveTab(panel, tab), [panel, setActiveTab]);
  const closeTab = useCallback((tab: PanelComponentKey) => removeTab(panel, tab), [panel, removeTab]);
  const fetchTab = useCallback(
    (tab: PanelComponentKey) => {
      // The menu lists tabs of the other panel too; those go through `moveTab` instead of
      // `addTab`.
      const isElsewhere = menuTabs.some(({ key, fromOtherPanel }) => key === tab && fromOtherPanel);
      (isElsewhere ? moveTab : addTab)(panel, tab);
    },
    [panel, menuTabs, moveTab, addTab],
  );
  // The stored active tab may be one that was filtered out. Then the first shown tab stands in for
  // it, or null if none is left.
  return (
    <Desk
      noteId={noteId}
      tabs={tabs}
      activeTab={activeTab && tabs.includes(activeTab) ? activeTab : (tabs[0] ?? null)}
      onTabChange={changeTab}
      addableTabs={addableTabs}
      onAddTab={fetchTab}
      onRemoveTab={closeTab}
    />
  );
}
