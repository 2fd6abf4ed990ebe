/**
 * Carries the request to open search as a window event; without a listener, nothing happens.
 */
const OPEN_SEARCH_EVENT = 'orvo:open-search';

export function openSearch(): void {
  window.dispatchEvent(new Event(OPEN_SEARCH_EVENT));
}

/** Answers what stops it. */
export function onOpenSearch(open: () => void): () => void {
  window.addEventListener(OPEN_SEARCH_EVENT, open);
  return () => window.removeEventListener(OPEN_SEARCH_EVENT, open);
}
