import { useCallback, useEffect, useRef, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import { useReturnFromBrowser } from '#renderer/foundation/use-return-from-browser.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import type { IntegrationAnswer } from '#shared/sharing/integrations.ts';
import { connectErrorKey } from '#shared/texts/slack-texts.ts';

/** Services outside of Orvo that notes go to. */
export type Destination = 'slack' | 'notion' | 'hubspot';

interface Client<Status> {
  getStatus(): Promise<Status>;
  connect(): Promise<IntegrationAnswer>;
  disconnect(): Promise<unknown>;
}

export interface Connection<Status extends { connected: boolean } = { connected: boolean }> {
  /** Undefined until somebody has said. */
  status: Status | { connected: false } | undefined;
  /** The user is in the browser. */
  isConnecting: boolean;
  /** A key of the service's texts: why it isn't connected. */
  error: string | undefined;
  connect(): Promise<void>;
  /** Answers whether the service has let go. */
  disconnect(): Promise<boolean>;
  /** The service itself has said that it isn't connected any more. */
  setLost(error: string): void;
}

/** Whether an account lets Orvo into a service, and the way there through the browser. */
export function useConnection<Status extends { connected: boolean }>(
  service: Destination,
  client: Client<Status>,
  isOpen: boolean,
): Connection<Status> {
  const { openLoginForm } = useUser();
  const [status, setStatus] = useState<Status | { connected: false }>();
  const [isConnecting, setConnecting] = useState(false);
  const [error, setError] = useState<string>();
  const latest = useRef(0);

  const load = useCallback(async (): Promise<boolean> => {
    latest.current += 1;
    const own = latest.current;
    const answer = await client.getStatus().catch((failure) => {
      console.error(`Failed to read whether ${service} is connected:`, failure);
      return { connected: false } as const;
    });
    if (own === latest.current) setStatus(answer);
    return answer.connected;
  }, [client, service]);

  useEffect(() => {
    if (!isOpen) return;
    setError(undefined);
    // The browser may have opened on another screen, and this window never noticed that the user was away.
    setConnecting(false);
    void load();
  }, [isOpen, load]);

  useEffect(
    () =>
      api[service].onConnectResult((result) => {
        setConnecting(false);
        setError(result.success ? undefined : connectErrorKey(result.reason));
        if (result.success) void load();
      }),
    [service, load],
  );

  useReturnFromBrowser(isConnecting, () => {
    setConnecting(false);
    void load();
  });

  const connect = async (): Promise<void> => {
    setError(undefined);
    setConnecting(true);
    const answer = await client.connect().catch((failure) => {
      console.error(`Failed to connect ${service}:`, failure);
      return { success: false, error: '' } as const;
    });
    // The browser has it now; the button waits for how it goes there.
    if (answer.success) return;
    setConnecting(false);
    if (answer.error === 'not_authenticated') openLoginForm(() => void connect());
    else setError(connectErrorKey(undefined));
  };

  return {
    status,
    isConnecting,
    error,
    connect,
    async disconnect() {
      try {
        await client.disconnect();
      } catch (failure) {
        console.error(`Failed to disconnect ${service}:`, failure);
        // A status that can't be read either would look as if it had.
        return false;
      }
      return !(await load());
    },
    setLost(reason) {
      setStatus({ connected: false });
      setError(reason);
    },
  };
}
