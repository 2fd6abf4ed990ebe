/** MCP servers as they are installed here, and as the marketplace offers them. */

export type McpServerStatus = 'connecting' | 'connected' | 'disconnected' | 'auth_required' | 'error';

export interface McpServerView {
  id: string;
  name: string;
  enabled: boolean;
  status: McpServerStatus;
  /** "stdio" for programs of this computer, bundles among them. */
  transport: 'stdio' | 'http' | 'sse';
  /** Of a remote one. */
  url?: string;
  /** Of one that came as a bundle. */
  bundle?: { name: string; version?: string; displayName?: string; description?: string };
  /** Of a remote one; the state is "signed_in" once it is. */
  auth?: { mode: string; state?: string };
}

export interface McpMarketplaceEntry {
  id: string;
  name?: string;
  displayName?: string;
  description?: string;
  author?: string;
  /** "remote", or the kind of its bundle. */
  serverType?: string;
  remote?: { url?: string; transport?: string; auth?: { mode: string } };
}

/** The installed server of an entry. */
export function matchInstalledMcpServer<Server extends McpServerView>(
  { name, serverType, remote }: McpMarketplaceEntry,
  servers: readonly Server[],
): Server | undefined {
  if (remote || serverType === 'remote') {
    const url = normalizeRemoteUrl(remote?.url);
    if (url === undefined) return undefined;
    return servers.find((server) => server.transport !== 'stdio' && normalizeRemoteUrl(server.url) === url);
  }
  if (!name) return undefined;
  return servers.find((server) => server.transport === 'stdio' && server.bundle?.name === name);
}

/** One form for an address, however it was written. */
export const normalizeRemoteUrl = (url: string | undefined): string | undefined =>
  url ? (URL.parse(url)?.href ?? url) : undefined;

/** Whether the server's tools can be used now. */
export function isMcpServerToolReady({ enabled, status, transport, auth }: McpServerView): boolean {
  if (!enabled || status !== 'connected') return false;
  return transport === 'stdio' || auth?.mode !== 'oauth' || auth.state === 'signed_in';
}
