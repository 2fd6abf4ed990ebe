import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import { getMcp } from './mcp.ts';

type Needs = Pick<App, 'desktop' | 'windowOf'>;

export function setupMcpHandlers({ desktop, windowOf }: Needs): void {
  const servers = async () => (await getMcp()).servers;
  createDomainHandlers(
    'mcp',
    {
      listServers: async () => (await servers()).listServers(),
      createServer: async (_caller, input) => (await servers()).createServer(input),
      updateServer: async (_caller, id, input) => (await servers()).updateServer(id, input),
      removeServer: async (_caller, id) => ({ ok: (await servers()).removeServer(id) }),
      setEnabled: async (_caller, id, enabled) => (await servers()).setEnabled(id, enabled),
      connect: async (_caller, id) => (await servers()).connect(id),
      disconnect: async (_caller, id) => (await servers()).disconnect(id),
      refreshCapabilities: async (_caller, id) => (await servers()).refreshCapabilities(id),
      signIn: async (_caller, id) => (await servers()).signIn(id),
      signOut: async (_caller, id) => (await servers()).signOut(id),
      async 'bundles.install'({ sender }) {
        const parent = windowOf(sender);
        const chosen = await desktop.dialogs.openFiles({
          title: 'Install MCP Bundle',
          // The second is what they were called at first.
          filters: [{ name: 'MCP Bundle', extensions: ['mcpb', 'dxt'] }],
          ...(parent && { parent }),
        });
        return chosen?.[0] === undefined ? null : (await servers()).bundles.installFromPath(chosen[0]);
      },
      'bundles.getConfig': async (_caller, id) => (await servers()).bundles.getBundleConfig(id),
      'bundles.choosePaths'({ sender }, kind, multiple) {
        const parent = windowOf(sender);
        return desktop.dialogs.openFiles({
          folders: kind === 'directory',
          multiple,
          ...(parent && { parent }),
        });
      },
      'bundles.configure': async (_caller, id, input) => (await servers()).bundles.configure(id, input),
      'marketplace.list': async () => (await getMcp()).marketplace.list(),
      'marketplace.install': async (_caller, id, options) =>
        (await getMcp()).marketplace.install(id, options?.headerValues),
    },
    // A server that doesn't work is nothing that is wrong with Orvo: the user sees why.
    { isExpectedError: () => true },
  );
}
