import { useCallback, useEffect, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import { isMcpServerToolReady, type McpMarketplaceEntry, type McpServerView } from '#shared/mcp/servers.ts';

/** The installed servers, as they are from moment to moment. `reload` reads them anew. */
export function useMcpServers() {
  const [servers, setServers] = useState<readonly McpServerView[]>([]);
  const [state, setState] = useState<'loading' | 'loaded' | 'failed'>('loading');
  const reload = useCallback(async () => {
    try {
      setServers(await api.mcp.listServers());
      setState('loaded');
    } catch (error) {
      setState('failed');
      console.error('Failed to load MCP servers:', error);
    }
  }, []);
  useEffect(() => {
    void reload();
    return api.mcp.onStateChanged(({ servers }) => setServers(servers));
  }, [reload]);
  return { servers, state, reload };
}

/** What the marketplace offers to do with an entry, by the server that it was installed as. */
export function mcpMarketplaceCardState(server: McpServerView | undefined): 'add' | 'setup' | 'installed' {
  if (!server) return 'add';
  return isMcpServerToolReady(server) ? 'installed' : 'setup';
}

/** What keeps a server from working, in its own words. */
export const mcpServerProblem = ({ statusMessage, lastError }: McpServerView): string | undefined =>
  statusMessage || lastError || undefined;

export const mcpEntryName = ({ displayName, name, id }: McpMarketplaceEntry): string =>
  displayName || name || id;
