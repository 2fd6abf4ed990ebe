/** Which tabs stand in the two panels around a note's slides. */

/** In the order in which they are offered. */
export const PANEL_COMPONENT_KEYS = [
  'memo',
  'slideMemo',
  'slideComment',
  'transcript',
  'summary',
  'chat',
  'study',
] as const;
/**
 * Derived from the list above, so a new key there extends both the type and the check of stored
 * layouts.
 */
export type PanelComponentKey = (typeof PANEL_COMPONENT_KEYS)[number];

/** Below the slides, and at their right. */
export type SlidePanelId = 'bottom' | 'side';

/**
 * `isValidPanelState` enforces these rules for stored data, where the types can't.
 */
export interface SlidePanelState {
  /**
   * Independent of the tabs: a closed panel keeps its tabs and the one on view for when it opens
   * again.
   */
  open: boolean;
  /**
   * In display order and without duplicates; an added tab goes to the end.
   */
  tabs: readonly PanelComponentKey[];
  /** Null without tabs. */
  activeTab: PanelComponentKey | null;
}

/** A tab is in one of the panels at most. */
export type SlidePanelLayout = Readonly<Record<SlidePanelId, SlidePanelState>>;

export interface AddableTab {
  key: PanelComponentKey;
  /** Adding it moves it here. */
  fromOtherPanel: boolean;
}

/**
 * Used when neither the note's own layout nor the shared one can be read. It is returned as it is,
 * so it must not be mutated.
 */
export const DEFAULT_LAYOUT: SlidePanelLayout = {
  bottom: { open: true, tabs: ['memo', 'slideMemo'], activeTab: 'memo' },
  side: { open: true, tabs: ['transcript', 'summary', 'chat', 'study'], activeTab: 'transcript' },
};

/** The layout that was changed last, for notes that have none of their own. */
export const SHARED_STORAGE_KEY = 'slide-note-panels';
/**
 * For a note `a` this is `slide-note-panels:a`.
 */
export const noteStorageKey = (noteId: string): string => `${SHARED_STORAGE_KEY}:${noteId}`;
/** Layouts from before there was a study tab get one, unless the user has closed it somewhere. */
export const STUDY_TAB_REMOVED_KEY = `${SHARED_STORAGE_KEY}:studyTabRemoved`;

const otherPanel = (panel: SlidePanelId): SlidePanelId => (panel === 'bottom' ? 'side' : 'bottom');

const isKey = (value: unknown): value is PanelComponentKey =>
  PANEL_COMPONENT_KEYS.includes(value as PanelComponentKey);

/**
 * Checks a single panel; that no tab is in both is left to `isValidLayout`.
 */
export function isValidPanelState(value: unknown): value is SlidePanelState {
  if (typeof value !== 'object' || value === null) return false;
  const { open, tabs, activeTab } = value as Partial<Record<keyof SlidePanelState, unknown>>;
  if (typeof open !== 'boolean' || !Array.isArray(tabs) || !tabs.every(isKey)) return false;
  // A set drops duplicates, so `['memo', 'memo']` gives size 1 against length 2 and is rejected.
  if (new Set(tabs).size !== tabs.length) return false;
  // An empty panel needs an explicit null, as a missing `activeTab` fails. A panel with tabs needs
  // one of its own on view.
  return tabs.length === 0 ? activeTab === null : isKey(activeTab) && tabs.includes(activeTab);
}

export function isValidLayout(value: unknown): value is SlidePanelLayout {
  if (typeof value !== 'object' || value === null) return false;
  const { bottom, side } = value as Partial<Record<SlidePanelId, unknown>>;
  if (!isValidPanelState(bottom) || !isValidPanelState(side)) return false;
  // The changes below rely on this: `moveTab` appends to the target without looking for the tab
  // there.
  return !bottom.tabs.some((tab) => side.tabs.includes(tab));
}

/**
 * Answers null for absent, malformed and invalid text alike, so callers can chain fallbacks with
 * `??`.
 */
export function parseLayout(text: string | null): SlidePanelLayout | null {
  try {
    // Null and the empty string are both parsed as `null`, which the validator then turns down.
    const value: unknown = JSON.parse(text || 'null');
    return isValidLayout(value) ? value : null;
  } catch {
    return null;
  }
}

/**
 * The study tab is added to what is returned, not written back; that happens when a layout is next
 * stored.
 */
export function readStoredLayout(noteId: string): SlidePanelLayout {
  const stored =
    parseLayout(localStorage.getItem(noteStorageKey(noteId))) ??
    parseLayout(localStorage.getItem(SHARED_STORAGE_KEY));
  return stored ? withStudyTab(stored) : DEFAULT_LAYOUT;
}

export function storeLayout(noteId: string, layout: SlidePanelLayout): void {
  // The same text goes under both keys, so notes without a layout of their own follow the latest
  // change in any note.
  const text = JSON.stringify(layout);
  localStorage.setItem(noteStorageKey(noteId), text);
  localStorage.setItem(SHARED_STORAGE_KEY, text);
}

export function withStudyTab(layout: SlidePanelLayout): SlidePanelLayout {
  const { bottom, side } = layout;
  const hasStudy = bottom.tabs.includes('study') || side.tabs.includes('study');
  if (hasStudy || localStorage.getItem(STUDY_TAB_REMOVED_KEY) === 'true') return layout;
  // Goes to the end of the side panel, whose `open` stays as it was. It comes on view just where
  // the panel had no tab.
  return {
    ...layout,
    side: { ...side, tabs: [...side.tabs, 'study'], activeTab: side.activeTab ?? 'study' },
  };
}

/**
 * Returns the same object if the tab isn't in the panel; `removeTab` depends on that identity.
 */
export function withoutTab(panel: SlidePanelState, tab: PanelComponentKey): SlidePanelState {
  const place = panel.tabs.indexOf(tab);
  if (place < 0) return panel;
  const tabs = panel.tabs.filter((each) => each !== tab);
  // `place` now points at the tab that followed the removed one. Without `b`, `[a, b, c]` shows
  // `c`; without `c`, place 2 is empty and the last tab, `b`, is shown. An emptied panel gets
  // null.
  const activeTab = panel.activeTab === tab ? (tabs[place] ?? tabs.at(-1) ?? null) : panel.activeTab;
  // Losing the last tab closes the panel, but removing a tab never opens a closed one.
  return { open: panel.open && tabs.length > 0, tabs, activeTab };
}

/** The changes answer the very layout that they got where there is nothing to change. */

export function togglePanel(layout: SlidePanelLayout, panel: SlidePanelId): SlidePanelLayout {
  return { ...layout, [panel]: { ...layout[panel], open: !layout[panel].open } };
}

export function setActiveTab(
  layout: SlidePanelLayout,
  panel: SlidePanelId,
  tab: PanelComponentKey,
): SlidePanelLayout {
  // A tab outside the panel can't be on view in it, so the request is ignored.
  if (!layout[panel].tabs.includes(tab)) return layout;
  return { ...layout, [panel]: { ...layout[panel], activeTab: tab } };
}

/**
 * Opens the panel and puts the new tab on view. It doesn't look for duplicates, so callers must
 * make sure that the tab isn't there yet.
 */
const withTab = ({ tabs }: SlidePanelState, tab: PanelComponentKey): SlidePanelState => ({
  open: true,
  tabs: [...tabs, tab],
  activeTab: tab,
});

export function addTab(
  layout: SlidePanelLayout,
  panel: SlidePanelId,
  tab: PanelComponentKey,
): SlidePanelLayout {
  // Looks in both panels: a tab that stands in the other one has to be moved with `moveTab`.
  if (layout.bottom.tabs.includes(tab) || layout.side.tabs.includes(tab)) return layout;
  return { ...layout, [panel]: withTab(layout[panel], tab) };
}

export function removeTab(
  layout: SlidePanelLayout,
  panel: SlidePanelId,
  tab: PanelComponentKey,
): SlidePanelLayout {
  const next = withoutTab(layout[panel], tab);
  return next === layout[panel] ? layout : { ...layout, [panel]: next };
}

export function moveTab(
  layout: SlidePanelLayout,
  toPanel: SlidePanelId,
  tab: PanelComponentKey,
): SlidePanelLayout {
  const from = otherPanel(toPanel);
  // Covers a tab that is already in the target as well as one that is in neither panel.
  if (!layout[from].tabs.includes(tab)) return layout;
  // Both panels change in one new layout, so the tab is never in both or in neither. Moving `memo`
  // out of a bottom panel that has no other tab also closes that panel.
  return { ...layout, [from]: withoutTab(layout[from], tab), [toPanel]: withTab(layout[toPanel], tab) };
}

/** What each panel offers to add. */
export function addableTabs(layout: SlidePanelLayout, panel: SlidePanelId): AddableTab[] {
  // Tabs of the other panel are offered too, but flagged, because they need `moveTab` where the
  // rest need `addTab`.
  const others = layout[otherPanel(panel)].tabs;
  return PANEL_COMPONENT_KEYS.filter((key) => !layout[panel].tabs.includes(key)).map((key) => ({
    key,
    fromOtherPanel: others.includes(key),
  }));
}
