import { useEffect, useState } from 'react';

const REFRESH_MS = 60_000;

/** The time in epoch milliseconds, for what changes by the minute. */
export function useNow(): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), REFRESH_MS);
    return () => clearInterval(timer);
  }, []);
  return now;
}
