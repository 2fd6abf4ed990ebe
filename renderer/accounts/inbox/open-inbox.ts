const OPEN_INBOX_EVENT = 'orvo:open-inbox';

/** The sidebar that has the inbox may only come with this wish. */
let isWanted = false;

export function openInbox(): void {
  isWanted = true;
  window.dispatchEvent(new Event(OPEN_INBOX_EVENT));
}

/** Once for each wish. */
export function takeInboxWish(): boolean {
  const wasWanted = isWanted;
  isWanted = false;
  return wasWanted;
}

/** Answers what stops it. */
export function onOpenInbox(open: () => void): () => void {
  window.addEventListener(OPEN_INBOX_EVENT, open);
  return () => window.removeEventListener(OPEN_INBOX_EVENT, open);
}
