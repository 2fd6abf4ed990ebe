/*
 * Keeps the panel layout of a note and offers the operations that change it. Each one derives a
 * new layout from the ref and passes it to change, which brings the ref, the stored copy and the
 * state in step. As they read the ref and not the state, the operations stay the same until noteId
 * changes.
 */
import { useMemo, useRef, useState } from 'react';
import {
  addableTabs,
  addTab,
  moveTab,
  type PanelComponentKey,
  readStoredLayout,
  removeTab,
  type SlidePanelId,
  type SlidePanelLayout,
  STUDY_TAB_REMOVED_KEY,
  setActiveTab,
  storeLayout,
  togglePanel,
} from './slide-panel-layout.ts';

/** The panels around a note's slides, as the user left them. Another note needs another instance. */
export function useSlidePanelLayout(noteId: string) {
  const [layout, setLayout] = useState(() => readStoredLayout(noteId));
  // Two changes may come before the next drawing.
  const latest = useRef(layout);

  const operations = useMemo(() => {
    const change = (next: SlidePanelLayout) => {
      // The same object means that nothing changed, so storing and drawing are skipped.
      if (next === latest.current) return;
      latest.current = next;
      storeLayout(noteId, next);
      setLayout(next);
    };
    return {
      togglePanel: (panel: SlidePanelId) => change(togglePanel(latest.current, panel)),
      setActiveTab: (panel: SlidePanelId, tab: PanelComponentKey) =>
        change(setActiveTab(latest.current, panel, tab)),
      addTab: (panel: SlidePanelId, tab: PanelComponentKey) => change(addTab(latest.current, panel, tab)),
      removeTab(panel: SlidePanelId, tab: PanelComponentKey) {
        // Remembered apart from the layout, under a key that doesn't name the note.
        if (tab === 'study') localStorage.setItem(STUDY_TAB_REMOVED_KEY, 'true');
        change(removeTab(latest.current, panel, tab));
      },
      moveTab: (toPanel: SlidePanelId, tab: PanelComponentKey) =>
        change(moveTab(latest.current, toPanel, tab)),
      /** Brings a tab into sight, wherever it stands. */
      reveal(tab: PanelComponentKey) {
        const panels: readonly SlidePanelId[] = ['bottom', 'side'];
        const host = panels.find((panel) => latest.current[panel].tabs.includes(tab));
        if (!host) return change(addTab(latest.current, 'side', tab));
        change(setActiveTab(latest.current, host, tab));
        // Read anew, as change has just replaced the layout. Toggling is for a closed panel alone:
        // it would close an open one.
        if (!latest.current[host].open) change(togglePanel(latest.current, host));
      },
    };
  }, [noteId]);
  const panelMenuTabs = useMemo(
    () => ({ bottom: addableTabs(layout, 'bottom'), side: addableTabs(layout, 'side') }),
    [layout],
  );
  return { layout, panelMenuTabs, ...operations };
}
