import { useEffect, useRef } from 'react';

/**
 * What a window has not saved yet. The core asks every window to save it all before the program quits, a window
 * closes or an account is left.
 */
type Flush = () => unknown;

const flushes = new Set<Flush>();

export function registerPendingSave(flush: Flush): () => void {
  flushes.add(flush);
  return () => flushes.delete(flush);
}

/** Settles when every save has ended; a failed one has told the user itself. */
export async function flushAllPendingSaves(): Promise<void> {
  await Promise.allSettled([...flushes].map(async (flush) => flush()));
}

declare global {
  interface Window {
    orvoFlushPendingSaves?: () => Promise<void>;
  }
}

if (typeof window !== 'undefined') window.orvoFlushPendingSaves = flushAllPendingSaves;

/** Registers a view's last save for as long as the view is open. The newest function counts. */
export function usePendingSave(flush: Flush): void {
  const latest = useRef(flush);
  latest.current = flush;
  useEffect(() => registerPendingSave(() => latest.current()), []);
}
