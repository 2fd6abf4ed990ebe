import { type Doc, type ID, Item, type Transaction } from 'yjs';

/**
 * What an undo restores is told to others by its neighbours. Where a paragraph comes back whose words had been restored
 * once before, Yjs names a neighbour on the right that stands on the left: others would put the words elsewhere, and the
 * core would store them so. They are told the true one here. Answers what ends this.
 */
export function correctRestoredPlaces(doc: Doc, undoManager: unknown): () => void {
  const correct = ({ origin, beforeState }: Transaction) => {
    if (origin !== undoManager) return;
    const own = doc.store.clients.get(doc.clientID) ?? [];
    const first = beforeState.get(doc.clientID) ?? 0;
    for (const item of own.slice(own.findLastIndex(({ id }) => id.clock < first) + 1)) {
      if (item instanceof Item && item.rightOrigin && !isOnRight(item.rightOrigin, item)) {
        item.rightOrigin = findNext(item)?.id ?? null;
      }
    }
  };
  // Others are told right after the observers were.
  doc.on('beforeObserverCalls', correct);
  return () => doc.off('beforeObserverCalls', correct);
}

function isOnRight({ client, clock }: ID, { right }: Item): boolean {
  for (let item = right; item; item = item.right) {
    const { id, length } = item;
    if (id.client === client && id.clock <= clock && clock < id.clock + length) return true;
  }
  return false;
}

/** What stood on the right when the item came: its own followers came later. */
function findNext({ id, right }: Item): Item | null {
  let next = right;
  while (next && next.id.client === id.client && next.id.clock > id.clock) next = next.right;
  return next;
}
