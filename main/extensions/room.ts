import type { Room } from '#main/foundation/room.ts';
import { setupMcpHandlers } from './mcp/operations.ts';
import { setupPluginHandlers } from './plugin-handlers.ts';
import { HTTP_SERVER_SETTINGS, MCP_SETTINGS, PLUGIN_WINDOW_STATES } from './settings.ts';

export const extensions: Room = {
  name: 'extensions',
  settings: [HTTP_SERVER_SETTINGS, PLUGIN_WINDOW_STATES, MCP_SETTINGS],
  operations() {
    setupPluginHandlers();
    setupMcpHandlers();
  },
};
