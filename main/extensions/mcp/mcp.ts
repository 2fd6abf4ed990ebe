import { sendToMainWindow } from '#bridge/server/events.ts';
import type { McpMarketplaceService } from './marketplace/marketplace-service.ts';
import type { McpNeeds, McpService } from './service.ts';

/** For whoever uses MCP servers: chats, automations, the window. */
export interface Mcp {
  readonly servers: McpService;
  readonly marketplace: McpMarketplaceService;
}

let needs: McpNeeds | undefined;
let opened: Promise<Mcp> | undefined;

/** From now on there are servers, unless nobody asks for them. */
export function offerMcp(core: McpNeeds): void {
  needs = core;
  opened = undefined;
}

/** Comes with the first question: a start has no time for it. */
export function getMcp(): Promise<Mcp> {
  opened ??= open();
  return opened;
}

async function open(): Promise<Mcp> {
  if (!needs) throw new Error('There are no MCP servers yet');
  const [{ McpService }, { McpMarketplaceService }] = await Promise.all([
    import('./service.ts'),
    import('./marketplace/marketplace-service.ts'),
  ]);
  const servers = new McpService(needs);
  servers.registry.onChange((change) => sendToMainWindow('mcp:stateChanged', change));
  return { servers, marketplace: new McpMarketplaceService(servers) };
}

/** Ends what runs for servers, if any ever did. */
export async function closeMcp(): Promise<void> {
  await (await opened)?.servers.close();
}
