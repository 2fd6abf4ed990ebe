import { useEffect, useState } from 'react';

/** What a picture shows to users who have asked their system for less motion. */
interface Still {
  at: number;
  /** Pictures of several parts go on to the next one after so many seconds. */
  every?: number;
}

/**
 * The seconds since a picture has come, up to a limit: pictures are functions of them. It begins anew when `restart`
 * changes.
 */
export function useStageClock(
  until = Number.POSITIVE_INFINITY,
  restart?: unknown,
  { at, every }: Still = { at: until },
): number {
  const [time, setTime] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what `restart` is doesn't matter
  useEffect(() => {
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) {
      setTime(Math.min(at, until));
      if (every === undefined) return;
      const timer = setInterval(() => setTime((time) => time + every), every * 1000);
      return () => clearInterval(timer);
    }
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
  }, [until, restart, at, every]);
  return time;
}

/** From 0 to 1, slow at both ends: `stageEase((time - start) / duration)` fades, grows and moves all that moves. */
export function stageEase(x: number): number {
  const k = Math.min(Math.max(x, 0), 1);
  return k * k * (3 - 2 * k);
}
