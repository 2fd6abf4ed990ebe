import { useEffect, useState } from 'react';

const LOOK_MS = 200;

const secondsUntil = (time: number) => Math.max(1, Math.ceil((time - Date.now()) / 1000));

/** Of a countdown, which never shows 0; null while nothing counts down. */
export function useSecondsLeft(endsAt: number | null): number | null {
  const [, setSeconds] = useState(0);
  useEffect(() => {
    if (endsAt === null) return;
    const timer = setInterval(() => setSeconds(secondsUntil(endsAt)), LOOK_MS);
    return () => clearInterval(timer);
  }, [endsAt]);
  return endsAt === null ? null : secondsUntil(endsAt);
}
