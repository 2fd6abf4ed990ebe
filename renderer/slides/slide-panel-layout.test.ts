/*
 * Tests the changes to the panel layout, what is restored from storage, and what is rejected
 * there. Layouts are written in a short notation that the `layout` helper expands, and storage is
 * a map behind a stubbed `localStorage`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import {
  addableTabs,
  addTab,
  DEFAULT_LAYOUT,
  moveTab,
  noteStorageKey,
  parseLayout,
  readStoredLayout,
  removeTab,
  SHARED_STORAGE_KEY,
  type SlidePanelLayout,
  STUDY_TAB_REMOVED_KEY,
  setActiveTab,
  storeLayout,
} from './slide-panel-layout.ts';

// A new map for each test, so no stored layout reaches the next one.
beforeEach(() => {
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  });
});

/**
 * `layout('memo >slideMemo', '')` gives an open bottom panel with two tabs and `slideMemo` on
 * view, and a closed, empty side panel. The cast skips type checks, which lets the last tests
 * build layouts that break the rules.
 */
const layout = (bottom: string, side: string): SlidePanelLayout =>
  Object.fromEntries(
    Object.entries({ bottom, side }).map(([panel, text]) => {
      // "memo >summary": the sign marks the tab on view.
      const tabs = text.split(' ').filter(Boolean);
      const activeTab = tabs.find((tab) => tab.startsWith('>'))?.slice(1) ?? null;
      return [panel, { open: tabs.length > 0, tabs: tabs.map((tab) => tab.replace('>', '')), activeTab }];
    }),
  ) as unknown as SlidePanelLayout;

test('tabs are closed, added and moved, and a panel without any closes', () => {
  const start = layout('memo >slideMemo slideComment', '>transcript study');
  // The tab that moves into the freed place comes on view; with none after it, as in the next
  // line, the last remaining one does.
  expect(removeTab(start, 'bottom', 'slideMemo')).toEqual(layout('memo >slideComment', '>transcript study'));
  expect(removeTab(layout('memo >slideMemo', ''), 'bottom', 'slideMemo')).toEqual(layout('>memo', ''));
  expect(moveTab(layout('>memo', '>study'), 'side', 'memo')).toEqual(layout('', 'study >memo'));
  expect(addTab(start, 'side', 'summary').side).toEqual(layout('', 'transcript study >summary').side);
  // Compared with `toBe`: a change without effect must return the same object, not an equal copy.
  for (const same of [
    addTab(start, 'side', 'memo'),
    setActiveTab(start, 'side', 'memo'),
    moveTab(start, 'side', 'study'),
    removeTab(start, 'side', 'memo'),
  ]) {
    expect(same).toBe(start);
  }
  expect(addableTabs(start, 'side')).toEqual([
    { key: 'memo', fromOtherPanel: true },
    { key: 'slideMemo', fromOtherPanel: true },
    { key: 'slideComment', fromOtherPanel: true },
    { key: 'summary', fromOtherPanel: false },
    { key: 'chat', fromOtherPanel: false },
  ]);
});

test('a note opens with its own layout, else with the last one, and gets its study tab back unless that was closed', () => {
  expect(readStoredLayout('a')).toBe(DEFAULT_LAYOUT);
  storeLayout('a', layout('', '>memo'));
  // Also overwrites the shared layout, which note `c` falls back to below, while `a` keeps its
  // own.
  storeLayout('b', layout('>memo', ''));
  expect(readStoredLayout('a')).toEqual(layout('', '>memo study'));
  // The study tab is added to the empty side panel and is on view there, but doesn't open it.
  const closed = { open: false, tabs: ['study'], activeTab: 'study' };
  expect(readStoredLayout('c')).toEqual({ ...layout('>memo', ''), side: closed });
  localStorage.setItem(STUDY_TAB_REMOVED_KEY, 'true');
  expect(readStoredLayout('a')).toEqual(layout('', '>memo'));
  // Broken JSON counts as no layout, so the shared one is next in line.
  localStorage.setItem(noteStorageKey('a'), '{"bottom":');
  expect(readStoredLayout('a')).toEqual(layout('>memo', ''));
  // Valid JSON, but without panels, so nothing stored is usable and the default is left.
  localStorage.setItem(SHARED_STORAGE_KEY, '[]');
  expect(readStoredLayout('a')).toBe(DEFAULT_LAYOUT);
});

test.each([
  ['a tab in both panels', layout('>memo', '>memo')],
  ['a tab twice', layout('>memo memo', '')],
  ['a tab that there is not', layout('>clock', '')],
  ['none on view', layout('memo', '')],
  ['no word about the one on view', { ...layout('', ''), side: { open: true, tabs: [] } }],
])('a stored layout with %s is not used', (_, value) => {
  expect(parseLayout(JSON.stringify(value))).toBeNull();
});
