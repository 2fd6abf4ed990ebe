/** The tree of the last run, which shows until the core has answered. Only the selected account's is kept. */
import { useEffect } from 'react';
import { type AccountNotes, emptyAccountNotes } from './account-notes.ts';
import type { SidebarTreeNode } from './tree-model.ts';
import { readStoredTexts } from './view-options.ts';

const TREE_KEY = 'sidebar-tree-cache-v1';
const TRANSCRIPT_IDS_KEY = 'sidebar-transcript-ids-cache-v1';
const SLIDES_IDS_KEY = 'sidebar-slides-ids-cache-v1';

function readTreeCache(): SidebarTreeNode[] | null {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(TREE_KEY) ?? 'null');
    return Array.isArray(stored) ? stored : null;
  } catch {
    return null;
  }
}

export function readCachedNotes(): AccountNotes {
  const treeData = readTreeCache();
  return {
    ...emptyAccountNotes(undefined),
    treeData: treeData ?? [],
    isLoading: !treeData,
    noteIdsWithTranscript: new Set(readStoredTexts(TRANSCRIPT_IDS_KEY)),
    noteIdsWithSlides: new Set(readStoredTexts(SLIDES_IDS_KEY)),
  };
}

function write(key: string, entries: Iterable<unknown>): void {
  try {
    localStorage.setItem(key, JSON.stringify([...entries]));
  } catch {
    // A library too large for the cache: better none than an old one.
    localStorage.removeItem(key);
  }
}

/** Keeps the notes of the selected account for the next start. */
export function useCachedNotes(notes: AccountNotes): void {
  const { treeData, noteIdsWithTranscript, noteIdsWithSlides } = notes;
  const isKept = notes.accountId === undefined && !notes.isLoading;
  // A forest with a title still being typed isn't what the core has.
  const isFromCore = notes.rows.has(null);

  useEffect(() => {
    if (!isKept || !isFromCore) return;
    // The text of a large library takes a while: it waits until nothing else is to be drawn.
    const idle = requestIdleCallback(() => write(TREE_KEY, treeData));
    return () => cancelIdleCallback(idle);
  }, [isKept, isFromCore, treeData]);
  useEffect(() => {
    if (!isKept) return;
    write(TRANSCRIPT_IDS_KEY, noteIdsWithTranscript);
    write(SLIDES_IDS_KEY, noteIdsWithSlides);
  }, [isKept, noteIdsWithTranscript, noteIdsWithSlides]);
}
