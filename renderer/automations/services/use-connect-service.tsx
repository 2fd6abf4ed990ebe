import { type ReactNode, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import { McpRemoteSetupDialog } from '#renderer/extensions/mcp/mcp-remote-setup-dialog.tsx';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import type { McpService } from '#shared/automations/services.ts';
import { type McpMarketplaceEntry, matchInstalledMcpServer } from '#shared/mcp/servers.ts';

/** Connects services that automations need. */
export function useConnectService(): {
  /** Answers whether the user goes on in the browser. */
  connect(service: McpService): Promise<boolean>;
  /** To be drawn beside what connects: it asks for the key of a service to which Orvo can't have users sign in. */
  keyDialog: ReactNode;
} {
  const { automations } = useAccountDataApi();
  const [asked, setAsked] = useState<McpMarketplaceEntry>();
  return {
    async connect(service) {
      const entry = service === 'slack' ? undefined : await entryThatWantsKey(service);
      setAsked(entry);
      if (!entry) await automations.connectService(service);
      return !entry;
    },
    keyDialog: asked && (
      <McpRemoteSetupDialog entry={asked} onClose={() => setAsked(undefined)} onChanged={() => {}} />
    ),
  };
}

async function entryThatWantsKey(service: McpService): Promise<McpMarketplaceEntry | undefined> {
  const { servers: entries } = await api.mcp.marketplace.list();
  const entry = entries.find(({ id, remote }) => id === service && remote?.auth?.mode === 'headers');
  // One that was only switched off still has its key.
  const isOff = entry && matchInstalledMcpServer(entry, await api.mcp.listServers())?.enabled === false;
  return isOff ? undefined : entry;
}
