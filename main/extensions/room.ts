/*
 * Joins plugins, MCP servers and the HTTP API into one room that the core can run. `open` makes
 * MCP and plugins available, `operations` connects their handlers, and the services do the slower
 * starting at the moments they name. MCP work goes through `getMcp`, which deep links, chat tools
 * and the idle check each await when they need it.
 */
import { addChatToolSource } from '#main/chat/tools/tool-source.ts';
import { URL_SCHEME } from '#main/foundation/constants.ts';
import type { Core, Room } from '#main/foundation/room.ts';
import { writeLastUse } from './agent-apps/last-use.ts';
import { setupAgentConnections } from './agent-apps/operations.ts';
import { endSoundTranscriptions } from './http-api/sound/transcribe-sound.ts';
import { closeMcp, getMcp, offerMcp } from './mcp/mcp.ts';
import { setupMcpHandlers } from './mcp/operations.ts';
import { servePluginIcons } from './plugins/icon-route.ts';
import { setupPluginHandlers } from './plugins/operations.ts';
import {
  closePlugins,
  endPluginWork,
  offerPlugins,
  openEnabledPlugins,
  type PluginNeeds,
} from './plugins/plugins.ts';
import { HTTP_SERVER_SETTINGS, MCP_SETTINGS, PLUGIN_WINDOW_STATES } from './settings.ts';

export const extensions = (pluginNeeds: PluginNeeds): Room => ({
  name: 'extensions',
  settings: [HTTP_SERVER_SETTINGS, PLUGIN_WINDOW_STATES, MCP_SETTINGS],
  open(core) {
    openMcp(core);
    offerPlugins(core, pluginNeeds);
    servePluginIcons(core.server);
  },
  operations(core) {
    setupPluginHandlers(core);
    setupMcpHandlers(core);
    setupAgentConnections(core);
  },
  services: [
    { name: 'plugins', moment: 'withWindow', start: openEnabledPlugins },
    { name: 'mcpServers', moment: 'whenIdle', start: checkMcpServers },
    { name: 'httpApi', moment: 'whenIdle', start: openHttpApi },
  ],
  // Both kinds of work are told to end at once, neither waiting for the other; the promise rejects
  // as soon as one of them fails.
  endLongWork: (accountId) => Promise.all([endSoundTranscriptions(accountId), endPluginWork(accountId)]),
  cleanUps: { pluginWindows: closePlugins, mcpServers: closeMcp },
});

function openMcp(core: Core): void {
  offerMcp(core);
  core.onDeepLink((url) => {
    if (!url.startsWith(`${URL_SCHEME}://mcp/`)) return;
    getMcp().then(
      ({ servers }) => servers.handleDeepLink(url),
      (error) => console.error('[MCP] Failed to handle deep link:', error),
    );
  });
  addChatToolSource({
    name: 'MCP servers',
    // Adding the source costs nothing yet: the servers are awaited when a chat opens its tools.
    open: async (context) => (await getMcp()).servers.openChatTools(context),
  });
}

async function openHttpApi(core: Core): Promise<void> {
  // Imported here and not at the top, so that the module is loaded when the idle service starts.
  const { startHttpApi } = await import('./http-api/http-api.ts');
  await startHttpApi(core, writeLastUse);
}

async function checkMcpServers(): Promise<void> {
  const { servers } = await getMcp();
  // Tidying comes first and is awaited; if it fails, no server is connected by this check.
  await servers.bundles.tidy();
  await servers.connectAllEnabled();
}
