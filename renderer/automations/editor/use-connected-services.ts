import { useEffect, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import type { McpService } from '#shared/automations/services.ts';

const NONE: readonly McpService[] = [];

/**
 * The services that automations can reach, asked for again whenever that may have changed: a connection is made in the
 * browser, in another window or beside an open editor. None while nobody has asked, or can tell.
 */
export function useConnectedServices(isAsked: boolean): readonly McpService[] {
  const { automations } = useAccountDataApi();
  const [connected, setConnected] = useState(NONE);
  useEffect(() => {
    if (!isAsked) return;
    setConnected(NONE);
    let latest = 0;
    const ask = async () => {
      const asked = ++latest;
      try {
        const services = await automations.connectedServices();
        if (asked === latest) setConnected(services);
      } catch (error) {
        console.error('Asking which services are connected failed:', error);
      }
    };
    const stops = [api.mcp.onStateChanged(ask), api.slack.onConnectResult(ask)];
    window.addEventListener('focus', ask);
    void ask();
    return () => {
      latest = -1;
      window.removeEventListener('focus', ask);
      for (const stop of stops) stop();
    };
  }, [automations, isAsked]);
  return connected;
}
