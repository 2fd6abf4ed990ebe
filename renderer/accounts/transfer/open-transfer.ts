/** What moves, and out of which account; null is the device. */
export interface TransferSource {
  readonly accountId: string | null;
  readonly kind: 'note' | 'folder';
  readonly id: string;
  readonly name: string;
}

const OPEN_EVENT = 'orvo:open-transfer';

/**
 * Listeners are called before this returns, and nothing is kept: a source sent while nobody
 * listens is lost.
 */
export function openTransferDialog(source: TransferSource): void {
  window.dispatchEvent(new CustomEvent(OPEN_EVENT, { detail: source }));
}

export function onTransferDialogOpened(listener: (source: TransferSource) => void): () => void {
  const open = (event: Event) => listener((event as CustomEvent<TransferSource>).detail);
  window.addEventListener(OPEN_EVENT, open);
  // Removal needs the very function that was added, so the wrapper is held in a constant.
  return () => window.removeEventListener(OPEN_EVENT, open);
}
