import * as v from 'valibot';
import type {
  McpBundleConfig,
  McpBundleValue,
  McpMarketplaceEntry,
  McpServerView,
} from '#shared/mcp/servers.ts';
import { operation, programDomain } from './operation.ts';

const id = v.string();

export const mcpAuthSchema = v.variant('mode', [
  v.object({ mode: v.picklist(['none', 'headers']) }),
  v.object({
    mode: v.literal('oauth'),
    callbackMode: v.picklist(['deepLink', 'loopback']),
    scope: v.optional(v.string()),
  }),
]);
export type McpAuthConfig = v.InferOutput<typeof mcpAuthSchema>;

const name = v.optional(v.string());
const enabled = v.optional(v.boolean());

const stdioServer = v.object({
  transport: v.literal('stdio'),
  name,
  enabled,
  stdio: v.object({
    command: v.string(),
    args: v.optional(v.array(v.string())),
    env: v.optional(v.record(v.string(), v.string())),
    cwd: v.optional(v.string()),
  }),
});
export type McpStdioInput = v.InferOutput<typeof stdioServer>;

const remoteServer = v.object({
  transport: v.optional(v.picklist(['http', 'sse'])),
  name,
  enabled,
  url: v.string(),
  /** One with its id and no value keeps the stored value. */
  headers: v.optional(
    v.array(v.object({ id: v.optional(v.string()), name: v.string(), value: v.optional(v.string()) })),
  ),
  auth: v.optional(mcpAuthSchema),
});
export type McpRemoteInput = v.InferOutput<typeof remoteServer>;

const server = v.union([stdioServer, remoteServer]);
export type McpServerInput = v.InferOutput<typeof server>;

/** Null takes a value away. */
const bundleInput = v.record(
  v.string(),
  v.nullable(
    v.union([
      v.string(),
      v.number(),
      v.boolean(),
      v.array(v.string()),
    ]) satisfies v.GenericSchema<McpBundleValue>,
  ),
);
export type McpBundleInput = v.InferOutput<typeof bundleInput>;

/** Servers whose tools chats and automations use, and where to get more. */
export const mcp = programDomain<McpEvents>({ insideOnly: true }).operations({
  listServers: operation([]).answers<McpServerView[]>(),
  createServer: operation([server]).answers<McpServerView>(),
  /** Not for bundles: those have settings. */
  updateServer: operation([id, server]).answers<McpServerView>(),
  removeServer: operation([id]).answers<{ ok: boolean }>(),
  /** A server is disconnected until `connect`. */
  setEnabled: operation([id, v.boolean()]).answers<McpServerView>(),
  /** Signs in where that is needed first. */
  connect: operation([id]).answers<McpServerView>(),
  disconnect: operation([id]).answers<McpServerView>(),
  refreshCapabilities: operation([id]).answers<McpServerView>(),
  /** Opens the browser. The server is connected when the user is back. */
  signIn: operation([id]).answers<McpServerView>(),
  signOut: operation([id]).answers<McpServerView>(),

  /** Asks for the file. Null when the user has chosen none. */
  'bundles.install': operation([]).answers<McpServerView | null>({ windowOnly: true }),
  'bundles.getConfig': operation([id]).answers<McpBundleConfig>(),
  /** Lets the user choose folders or files for a setting, several where the second says so. Null when they don't. */
  'bundles.choosePaths': operation([v.picklist(['directory', 'file']), v.boolean()]).answers<string[] | null>(
    {
      windowOnly: true,
    },
  ),
  'bundles.configure': operation([id, bundleInput]).answers<McpServerView>(),

  'marketplace.list': operation([]).answers<{ servers: McpMarketplaceEntry[] }>(),
  /** One that is installed already takes the new values. Servers with a sign-in aren't connected yet. */
  'marketplace.install': operation([
    id,
    v.optional(v.object({ headerValues: v.optional(v.record(v.string(), v.string())) })),
  ]).answers<McpServerView>(),
});

export interface McpEvents {
  /** Also of a server that is gone. */
  stateChanged: { serverId: string; servers: McpServerView[] };
}
