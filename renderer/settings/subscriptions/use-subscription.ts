import { useCallback, useEffect, useRef, useState } from 'react';

export interface Subscription<Status> {
  /** As it was heard last; undefined before the first answer. */
  status: Status | undefined;
  hasFailed: boolean;
  isBusy: boolean;
  /** Asks for something whose answer is the new status. */
  ask(question: () => Promise<Status>): Promise<void>;
}

/** How a subscription of the user's stands, looked up whenever the section shows. `refresh` stays the same function. */
export function useSubscription<Status>(refresh: () => Promise<Status>): Subscription<Status> {
  const [status, setStatus] = useState<Status>();
  const [hasFailed, setFailed] = useState(false);
  const [isBusy, setBusy] = useState(true);
  const latest = useRef(0);

  const ask = useCallback(async (question: () => Promise<Status>) => {
    latest.current += 1;
    const own = latest.current;
    setBusy(true);
    setFailed(false);
    const answer = await question().catch((error) => {
      console.error('[Settings] A subscription could not be asked:', error);
      return null;
    });
    // A sign-in that the user came back from goes on, and may still succeed; nobody waits for its failure.
    if (answer) setStatus(answer);
    if (own !== latest.current) return;
    setFailed(!answer);
    setBusy(false);
  }, []);

  useEffect(() => void ask(refresh), [ask, refresh]);
  return { status, hasFailed, isBusy, ask };
}
