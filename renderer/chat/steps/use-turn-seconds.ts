import { useEffect, useState } from 'react';

/** When a question was asked and answered, in epoch milliseconds. */
export interface TurnTime {
  askedAt: number;
  /** Absent while the answer is being written. */
  answeredAt?: number;
}

/** How long the answer has taken so far. */
export function useTurnSeconds(turn: TurnTime | undefined): number {
  const isAnswering = turn !== undefined && turn.answeredAt === undefined;
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (!isAnswering) return;
    setNow(Date.now());
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, [isAnswering]);
  return turn ? Math.max(0, (turn.answeredAt ?? now) - turn.askedAt) / 1000 : 0;
}
