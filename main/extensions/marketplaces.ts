import type { Marketplaces } from '#main/chat/marketplace/marketplace-tools.ts';
import { getMcp } from './mcp/mcp.ts';
import { getPlugins } from './plugins/plugins.ts';

/** What chats can tell users of servers and plugins to be had. */
export const marketplaces: Marketplaces = {
  listMcpEntries: async () => (await (await getMcp()).marketplace.list()).servers,
  listMcpServers: async () => (await getMcp()).servers.listServers(),
  searchPlugins: async (query) => (await getPlugins()).marketplace.search(query),
};
