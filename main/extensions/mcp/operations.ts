import { createDomainHandlers } from '#bridge/server/registry.ts';
import { CodedError } from '#shared/coded-error.ts';

/** MCP servers can't run yet, so there are none to be had. */
function refuse(): never {
  throw new CodedError('unavailable');
}

export function setupMcpHandlers(): void {
  createDomainHandlers('mcp', {
    listServers: () => [],
    createServer: refuse,
    updateServer: refuse,
    removeServer: () => ({ ok: false }),
    setEnabled: refuse,
    connect: refuse,
    disconnect: refuse,
    refreshCapabilities: refuse,
    signIn: refuse,
    signOut: refuse,
    'bundles.install': refuse,
    'bundles.getConfig': refuse,
    'bundles.configure': refuse,
    'marketplace.list': refuse,
    'marketplace.install': refuse,
  });
}
