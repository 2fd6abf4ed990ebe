import type { Marketplaces } from '#main/chat/marketplace/marketplace-tools.ts';

async function refuse(): Promise<never> {
  throw new Error('unavailable');
}

/** MCP servers and plugins can't run yet, so there are none to be had. */
export const marketplaces: Marketplaces = {
  listMcpEntries: refuse,
  listMcpServers: async () => [],
  searchPlugins: refuse,
};
