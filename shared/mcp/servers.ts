import type { ToolHints } from './tool-approval.ts';

/** MCP servers as they are installed here, and as the marketplace offers them. */

export type McpServerStatus = 'connecting' | 'connected' | 'disconnected' | 'auth_required' | 'error';

export interface McpServerView {
  id: string;
  name: string;
  enabled: boolean;
  status: McpServerStatus;
  /** What the user has to know or do. */
  statusMessage?: string;
  /** Why it couldn't be reached last time, until it can. */
  lastError?: string;
  lastConnectedAt?: string;
  /** As of the last time that it was reached. */
  capabilities?: McpCapabilities;
  /** "stdio" for programs of this computer, bundles among them. */
  transport: 'stdio' | 'http' | 'sse';
  /** Of a program. */
  stdio?: McpLaunch;
  /** Of one that came as a bundle. */
  bundle?: { name: string; version?: string; displayName?: string; description?: string };
  /** Of a remote one. */
  url?: string;
  /** Of a remote one. What they say stays in the core. */
  headers?: { id: string; name: string }[];
  /** Of a remote one. */
  auth?: McpAuthView;
  createdAt?: string;
  updatedAt?: string;
}

export interface McpLaunch {
  command: string;
  args: string[];
  env: Record<string, string>;
  cwd?: string;
}

export interface McpAuthView {
  /** "none", "headers", or "oauth" for a sign-in in the browser. */
  mode: string;
  /** How the browser gets back to Orvo after a sign-in: by a link of Orvo's own, or by an address of this computer. */
  callbackMode?: 'deepLink' | 'loopback';
  scope?: string;
  /** "signed_in" once it is. */
  state?: McpAuthState;
}

export type McpAuthState = 'not_required' | 'signed_out' | 'pending' | 'signed_in';

/** What a server has to offer. */
export interface McpCapabilities {
  serverInfo?: { name: string; version: string };
  instructions?: string;
  tools: McpToolInfo[];
  /** These three as the server describes them. */
  resources: unknown[];
  resourceTemplates: unknown[];
  prompts: unknown[];
  refreshedAt: string;
}

export interface McpToolInfo {
  name: string;
  /** The name that models call it by. */
  namespacedName: string;
  serverName: string;
  description?: string;
  inputSchema?: unknown;
  outputSchema?: unknown;
  annotations?: ToolHints;
}

export interface McpMarketplaceEntry {
  id: string;
  name?: string;
  displayName?: string;
  description?: string;
  author?: string;
  icon?: string;
  version?: string;
  downloads?: number;
  /** "remote", or the kind of its bundle. */
  serverType?: string;
  remote?: McpRemoteEntry;
}

export interface McpRemoteEntry {
  url?: string;
  transport?: string;
  /** "none", "oauth", or "headers" for keys that the user has to give. */
  auth?: { mode: string; scope?: string; headers?: { name: string; label?: string }[] };
  setup?: { instructions?: string; helpUrl?: string };
}

/** A setting that a bundle's author has declared. */
export interface McpBundleField {
  /** "boolean", "number", or a kind of text. */
  type: string;
  title?: string;
  description?: string;
  required?: boolean;
  /** It is never shown again. */
  sensitive?: boolean;
  /** A list of texts. */
  multiple?: boolean;
  default?: McpBundleValue;
  min?: number;
  max?: number;
}

export type McpBundleValue = string | number | boolean | string[];

export interface McpBundleConfig {
  serverId: string;
  bundleName: string;
  displayName?: string;
  fields: Record<string, McpBundleField>;
  /** Without secrets. */
  values: Record<string, McpBundleValue>;
  /** The secret fields that have a value. */
  configuredSecrets: string[];
  missingRequired: string[];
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
