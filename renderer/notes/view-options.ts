import { useCallback, useMemo, useRef, useState } from 'react';

export type SidebarSortOption = 'date' | 'alphabetical';

const SORT_OPTION_KEY = 'sidebar-sort-option';
const FLATTEN_KEY = 'sidebar-flatten-folder-notes';
const EXPANDED_FOLDERS_KEY = 'sidebar-expanded-folders';

/** A list of texts kept in the window's local storage; empty when there is none that can be read. */
export function readStoredTexts(key: string): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(key) ?? '[]');
    return Array.isArray(stored) ? stored.filter((entry) => typeof entry === 'string') : [];
  } catch {
    return [];
  }
}

function store(key: string, value: string): void {
  try {
    localStorage.setItem(key, value);
  } catch (error) {
    console.warn(`[Sidebar] Could not keep ${key}:`, error);
  }
}

export interface SidebarViewOptions {
  sortOption: SidebarSortOption;
  setSortOption(option: SidebarSortOption): void;
  /** Notes in folders are also listed among those outside. */
  flattenFolderNotes: boolean;
  setFlattenFolderNotes(flatten: boolean): void;
  /** Ids of folder nodes. */
  expandedFolderIds: ReadonlySet<string>;
  toggleFolderExpanded(nodeId: string): void;
  setFolderExpanded(nodeId: string, isExpanded: boolean): void;
}

/** How the tree is shown: the same for all accounts, kept between starts. */
export function useViewOptions(): SidebarViewOptions {
  const [sortOption, holdSortOption] = useState<SidebarSortOption>(() =>
    localStorage.getItem(SORT_OPTION_KEY) === 'alphabetical' ? 'alphabetical' : 'date',
  );
  const [flattenFolderNotes, holdFlatten] = useState(() => localStorage.getItem(FLATTEN_KEY) === 'true');
  const [expandedFolderIds, holdExpanded] = useState<ReadonlySet<string>>(
    () => new Set(readStoredTexts(EXPANDED_FOLDERS_KEY)),
  );
  // Known within one turn, so that opening several folders at once keeps them all.
  const latestExpanded = useRef(expandedFolderIds);

  const setSortOption = useCallback((option: SidebarSortOption) => {
    holdSortOption(option);
    store(SORT_OPTION_KEY, option);
  }, []);
  const setFlattenFolderNotes = useCallback((flatten: boolean) => {
    holdFlatten(flatten);
    store(FLATTEN_KEY, String(flatten));
  }, []);
  const setFolderExpanded = useCallback((nodeId: string, isExpanded: boolean) => {
    if (latestExpanded.current.has(nodeId) === isExpanded) return;
    const next = new Set(latestExpanded.current);
    if (isExpanded) next.add(nodeId);
    else next.delete(nodeId);
    latestExpanded.current = next;
    holdExpanded(next);
    store(EXPANDED_FOLDERS_KEY, JSON.stringify([...next]));
  }, []);
  const toggleFolderExpanded = useCallback(
    (nodeId: string) => setFolderExpanded(nodeId, !latestExpanded.current.has(nodeId)),
    [setFolderExpanded],
  );

  return useMemo(
    () => ({
      sortOption,
      setSortOption,
      flattenFolderNotes,
      setFlattenFolderNotes,
      expandedFolderIds,
      toggleFolderExpanded,
      setFolderExpanded,
    }),
    [
      sortOption,
      setSortOption,
      flattenFolderNotes,
      setFlattenFolderNotes,
      expandedFolderIds,
      toggleFolderExpanded,
      setFolderExpanded,
    ],
  );
}
