import type { NamespaceOptions } from '#main/foundation/settings/store.ts';
import type { PluginWindowState } from './plugins/window/host.ts';

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    httpServer: { enabled: boolean; port: number; token: string };
    /** By the names of their sites: a plugin's id has dots in it. */
    pluginWindowStates: Record<string, PluginWindowState>;
    mcp: { servers: object[]; secrets: Record<string, string> };
  }
}

export const HTTP_SERVER_SETTINGS: NamespaceOptions<'httpServer'> = {
  name: 'httpServer',
  isCoreOnly: true,
  isSecret: (key) => key === 'token',
  // The token is made at the first start of the server.
  defaults: { enabled: true, port: 45623, token: '' },
};

export const PLUGIN_WINDOW_STATES: NamespaceOptions<'pluginWindowStates'> = {
  name: 'pluginWindowStates',
  isCoreOnly: true,
  defaults: {},
};

/** Its secrets are sealed one by one. */
export const MCP_SETTINGS: NamespaceOptions<'mcp'> = {
  name: 'mcp',
  isCoreOnly: true,
  defaults: { servers: [], secrets: {} },
};
