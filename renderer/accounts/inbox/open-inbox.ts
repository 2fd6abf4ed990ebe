const OPEN_INBOX_EVENT = 'orvo:open-inbox';

export function openInbox(): void {
  window.dispatchEvent(new Event(OPEN_INBOX_EVENT));
}

/** Answers what stops it. */
export function onOpenInbox(open: () => void): () => void {
  window.addEventListener(OPEN_INBOX_EVENT, open);
  return () => window.removeEventListener(OPEN_INBOX_EVENT, open);
}
