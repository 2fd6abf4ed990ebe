/*
 * Keeps the latest picks in `localStorage` and hands them to every component that uses the hook.
 * Writes go through `store`, which wakes the listeners of this window; the `storage` event wakes
 * them for other windows.
 */
import { useSyncExternalStore } from 'react';

const STORAGE_KEY = 'orvo.recentLanguages';
const MOST_REMEMBERED = 5;

const NONE: readonly string[] = [];
const listeners = new Set<() => void>();
/**
 * `useSyncExternalStore` needs the same array for unchanged data; parsing anew each time would
 * render without end.
 */
let read: { text: string | null; codes: readonly string[] } = { text: null, codes: NONE };

/** The same list as long as the stored text is the same. */
function getRecentlyUsed(): readonly string[] {
  const text = localStorage.getItem(STORAGE_KEY);
  if (text !== read.text) {
    let codes: unknown = NONE;
    try {
      codes = JSON.parse(text ?? '[]');
    } catch {
      // Begins anew.
    }
    // Odd content is dropped: '["de",3]' gives ['de'], and an object gives `NONE`.
    read = { text, codes: Array.isArray(codes) ? codes.filter((code) => typeof code === 'string') : NONE };
  }
  return read.codes;
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  window.addEventListener('storage', listener);
  return () => {
    listeners.delete(listener);
    window.removeEventListener('storage', listener);
  };
}

function store(codes: readonly string[] | undefined): void {
  if (codes) localStorage.setItem(STORAGE_KEY, JSON.stringify(codes));
  else localStorage.removeItem(STORAGE_KEY);
  // The browser sends no `storage` event to the window that wrote.
  for (const listener of listeners) listener();
}

/**
 * With 'de', 'en' stored, 'en' gives 'en', 'de'; a sixth language pushes out the oldest.
 */
const recordUsage = (code: string) =>
  store([code, ...getRecentlyUsed().filter((used) => used !== code)].slice(0, MOST_REMEMBERED));
const clearHistory = () => store(undefined);

/** The languages that were chosen last, the latest first, for all pickers together. */
export function useLanguageUsage() {
  return { recentlyUsed: useSyncExternalStore(subscribe, getRecentlyUsed), recordUsage, clearHistory };
}
