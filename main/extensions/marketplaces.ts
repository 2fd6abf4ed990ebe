import type { Marketplaces } from '#main/chat/marketplace/marketplace-tools.ts';
import { getMcp } from './mcp/mcp.ts';

/** What chats can tell users of servers and plugins to be had. */
export const marketplaces: Marketplaces = {
  listMcpEntries: async () => (await (await getMcp()).marketplace.list()).servers,
  listMcpServers: async () => (await getMcp()).servers.listServers(),
  /** Plugins can't run yet, so there are none to be had. */
  async searchPlugins() {
    throw new Error('unavailable');
  },
};
