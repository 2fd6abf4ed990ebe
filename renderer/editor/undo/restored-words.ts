import { type Doc, type ID, Item, isDeleted, type Transaction, type UndoManager } from 'yjs';

/**
 * An undo finds the places of what it restores by what stood beside it. Yjs takes words that had been restored once before
 * for their first letters there: in a paragraph that comes back for the second time they would change their order. So it
 * doesn't see what has become of them while it undoes something else.
 */
export class RestoredWords {
  readonly #doc: Doc;
  readonly #undoManager: UndoManager;
  /** Deleted; each knows by which ones it was restored. */
  readonly #originals = new Set<Item>();
  readonly #hidden = new Map<Item, ID | null>();

  constructor(undoManager: UndoManager) {
    this.#doc = undoManager.doc;
    this.#undoManager = undoManager;
  }

  /** Answers what ends it. */
  watch(): () => void {
    this.#doc.on('beforeObserverCalls', this.#remember);
    return () => this.#doc.off('beforeObserverCalls', this.#remember);
  }

  /** `undo` takes back the latest step of `stack`. */
  keepInOrder(stack: UndoManager['undoStack'], undo: () => void): void {
    const step = stack.at(-1);
    // Whoever takes back the writing of such words has to find them.
    for (const original of this.#originals) {
      if (step && isDeleted(step.insertions, original.id)) continue;
      this.#hidden.set(original, original.redone);
      original.redone = null;
    }
    try {
      undo();
    } finally {
      this.#showHidden();
    }
  }

  #showHidden(): void {
    for (const [original, restoredBy] of this.#hidden) original.redone = restoredBy;
    this.#hidden.clear();
  }

  readonly #remember = ({ origin, beforeState }: Transaction) => {
    if (origin !== this.#undoManager) return;
    // Before the document is tidied up, which joins words that nothing has become of.
    this.#showHidden();
    const own = this.#doc.store.clients.get(this.#doc.clientID) ?? [];
    const first = beforeState.get(this.#doc.clientID) ?? 0;
    for (const item of own.slice(own.findLastIndex(({ id }) => id.clock < first) + 1)) {
      const original = item instanceof Item && findOriginal(item);
      if (original) this.#originals.add(original);
    }
  };
}

/** It stands deleted behind what was restored of it. */
function findOriginal({ id, right }: Item): Item | null {
  for (let item = right; item; item = item.right) if (isSame(item.redone, id)) return item;
  return null;
}

const isSame = (one: ID | null, other: ID) => one?.client === other.client && one.clock === other.clock;
