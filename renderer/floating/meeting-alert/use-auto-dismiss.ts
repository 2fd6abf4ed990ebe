import { useEffect, useRef } from 'react';

/** Calls `onTimeout` after this time, of which only the part counts in which nobody holds it. */
export function useAutoDismiss(totalMs: number, isHeld: boolean, onTimeout: () => void): void {
  const remaining = useRef(totalMs);
  const latest = useRef(onTimeout);
  latest.current = onTimeout;
  useEffect(() => {
    if (isHeld) return;
    const since = performance.now();
    const timer = setTimeout(() => latest.current(), remaining.current);
    return () => {
      clearTimeout(timer);
      remaining.current -= performance.now() - since;
    };
  }, [isHeld]);
}
