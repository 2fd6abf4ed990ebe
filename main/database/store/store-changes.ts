/** What was written into the notes of one account. */
export interface StoreChange {
  /** Null is the signed-out device. */
  readonly accountId: string | null;
  readonly tables: readonly string[];
  /** The notes whose own rows or components were among those written. */
  readonly noteIds: readonly string[];
}

type Listener = (change: StoreChange) => void;

const listeners = new Set<Listener>();

/** Tells of every committed change, whichever store it was in. Answers what ends that. */
export function onStoreChange(listener: Listener): () => void {
  // One that is added twice is told twice, and each is taken away alone.
  const own: Listener = (change) => listener(change);
  listeners.add(own);
  return () => void listeners.delete(own);
}

let forgetLast: (() => void) | undefined;

/** The same for one listener: a new one takes its place. */
export function onLocalStoreWrite(listener: Listener): void {
  forgetLast?.();
  forgetLast = onStoreChange(listener);
}

/**
 * For stores, whatever they are made of: each calls this once a change is committed, within the call that made it, since
 * the window that asked for a write is known by that. Never fails: the write is done and has to be reported as done.
 */
export function announceStoreChange(change: StoreChange): void {
  for (const listener of [...listeners]) {
    try {
      listener(change);
    } catch (error) {
      console.error('[Database] A listener of changes failed:', error);
    }
  }
}
