import type { McpAuthConfig } from '#bridge/contract/mcp.ts';
import type { McpBundleValue, McpCapabilities } from '#shared/mcp/servers.ts';

/** What is stored of a server. Every value that may be a secret lies sealed beside it, under an id of `secretId`. */
export type StoredServer = ProgramServer | RemoteServer;

interface ServerBase {
  id: string;
  name: string;
  enabled: boolean;
  capabilities?: McpCapabilities;
  lastConnectedAt?: string;
  lastError?: string;
  createdAt: string;
  updatedAt: string;
}

/** Runs on this computer, and speaks over its input and output. */
export interface ProgramServer extends ServerBase {
  transport: 'stdio';
  stdio: {
    command: string;
    args: string[];
    /** The names alone: commands get their keys here. */
    env: string[];
    cwd?: string;
  };
  bundle?: InstalledBundle;
}

/** Its files lie in a folder with the id of the server. */
export interface InstalledBundle {
  name: string;
  version: string;
  displayName?: string;
  description?: string;
  /** As its author wrote them, to be filled in at each start. */
  env: Record<string, string>;
  /** Without secrets. */
  userConfig: Record<string, McpBundleValue>;
}

export type BundleServer = ProgramServer & { bundle: InstalledBundle };

export interface RemoteServer extends ServerBase {
  transport: 'http' | 'sse';
  url: string;
  headers: { id: string; name: string }[];
  auth: McpAuthConfig;
}

export type OAuthServer = RemoteServer & { auth: { mode: 'oauth' } };

export const isRemote = (server: StoredServer): server is RemoteServer => server.transport !== 'stdio';
export const isBundle = (server: StoredServer): server is BundleServer =>
  !isRemote(server) && server.bundle !== undefined;
export const usesOAuth = (server: StoredServer): server is OAuthServer =>
  isRemote(server) && server.auth.mode === 'oauth';

/** "client" is Orvo's registration, "issuer" who has given it; "verifier" and "state" belong to a sign-in under way. */
export type OAuthSecret = 'tokens' | 'client' | 'issuer' | 'verifier' | 'state';

/** All secrets of a server begin with `secretId.all`. */
export const secretId = {
  all: (serverId: string) => `mcp:${serverId}:`,
  header: (serverId: string, headerId: string) => `mcp:${serverId}:header:${headerId}`,
  variable: (serverId: string, name: string) => `mcp:${serverId}:env:${name}`,
  allOAuth: (serverId: string) => `mcp:${serverId}:oauth:`,
  oauth: (serverId: string, secret: OAuthSecret) => `mcp:${serverId}:oauth:${secret}`,
  allSettings: (serverId: string) => `mcp:${serverId}:userconfig:`,
  setting: (serverId: string, key: string) => `mcp:${serverId}:userconfig:${key}`,
};
