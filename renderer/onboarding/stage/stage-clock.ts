import { useEffect, useState } from 'react';

/**
 * The seconds since a picture has come, up to a limit: pictures are functions of them. It begins anew when `restart`
 * changes.
 */
export function useStageClock(until = Number.POSITIVE_INFINITY, restart?: unknown): number {
  const [time, setTime] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what `restart` is doesn't matter
  useEffect(() => {
    const start = performance.now();
    let frame = 0;
    const tick = (now: number) => {
      const seconds = (now - start) / 1000;
      setTime(Math.min(Math.max(seconds, 0), until));
      if (seconds < until) frame = requestAnimationFrame(tick);
    };
    setTime(0);
    if (until > 0) frame = requestAnimationFrame(tick);
    return () => cancelAnimationFrame(frame);
  }, [until, restart]);
  return time;
}

/** From 0 to 1, slow at both ends: `stageEase((time - start) / duration)` fades, grows and moves all that moves. */
export function stageEase(x: number): number {
  const k = Math.min(Math.max(x, 0), 1);
  return k * k * (3 - 2 * k);
}
