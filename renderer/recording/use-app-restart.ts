import { useCallback, useEffect, useRef, useState } from 'react';
import { api } from '#bridge/client/window.ts';

/** Lets the user start Orvo anew to get over one failure; `incidentKey` names it, and without one nothing happens. */
export function useAppRestart({ incidentKey, source }: { incidentKey: string | undefined; source: string }) {
  const [restartPending, setPending] = useState(false);
  const [restartFailed, setFailed] = useState(false);
  const request = useRef<object | undefined>(undefined);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another failure begins anew
  useEffect(() => {
    request.current = undefined;
    setPending(false);
    setFailed(false);
  }, [incidentKey]);

  const restartApp = useCallback(async () => {
    if (!incidentKey || request.current) return;
    const own = {};
    request.current = own;
    setFailed(false);
    setPending(true);
    try {
      await api.actions.restartApp();
    } catch (error) {
      if (request.current !== own) return;
      console.error(`[${source}] Failed to restart app:`, error);
      request.current = undefined;
      setPending(false);
      setFailed(true);
    }
  }, [incidentKey, source]);

  return { restartApp, restartFailed, restartPending };
}
