/*
 * Supplies the marketplace entries that need no request to the cloud. The list is built anew at
 * each call, so the GitHub entry follows the `githubClientId` setting as it is at that moment,
 * while the other entries are fixed. The marketplace service finds an entry by its `id` when
 * installing, and leaves it out of the list where the cloud offers the same `id`.
 */
import { serviceSetting } from '#main/foundation/settings/services.ts';
import type { McpMarketplaceEntry, McpRemoteEntry } from '#shared/mcp/servers.ts';

/** Services whose makers run a server for everybody: they can be had without the cloud. */
export const builtInMarketplaceEntries = (): McpMarketplaceEntry[] => [
  {
    id: 'notion',
    name: 'notion',
    displayName: 'Notion',
    author: 'Notion',
    description: 'Search, read and write the pages and databases of your Notion workspace',
    serverType: 'remote',
    remote: { url: 'https://mcp.notion.com/mcp', transport: 'http', auth: { mode: 'oauth' } },
  },
  {
    id: 'github',
    name: 'github',
    displayName: 'GitHub',
    author: 'GitHub',
    description: 'Repositories, issues and pull requests on GitHub',
    serverType: 'remote',
    remote: { url: 'https://api.githubcopilot.com/mcp/', transport: 'http', ...githubAccess() },
  },
  {
    id: 'linear',
    name: 'linear',
    displayName: 'Linear',
    author: 'Linear',
    description: 'Find, create and update issues, projects and cycles in Linear',
    serverType: 'remote',
    remote: { url: 'https://mcp.linear.app/mcp', transport: 'http', auth: { mode: 'oauth' } },
  },
  {
    id: 'sentry',
    name: 'sentry',
    displayName: 'Sentry',
    author: 'Sentry',
    description: 'Look into the errors of your applications in Sentry',
    serverType: 'remote',
    remote: { url: 'https://mcp.sentry.dev/mcp', transport: 'http', auth: { mode: 'oauth' } },
  },
  {
    id: 'deepwiki',
    name: 'deepwiki',
    displayName: 'DeepWiki',
    author: 'Cognition',
    description: 'Ask questions about public code repositories',
    serverType: 'remote',
    remote: { url: 'https://mcp.deepwiki.com/mcp', transport: 'http', auth: { mode: 'none' } },
  },
];

/** Where GitHub doesn't know Orvo, users give it a token of their own. */
function githubAccess(): Pick<McpRemoteEntry, 'auth' | 'setup'> {
  // The result is spread into the entry, so `setup` is there only when users have to bring a
  // token.
  if (serviceSetting('githubClientId')) return { auth: { mode: 'oauth' } };
  // A token entered as `abc` is sent as `Bearer abc`, because the install puts the scheme before a
  // single word given for `Authorization`.
  return {
    auth: { mode: 'headers', headers: [{ name: 'Authorization', label: 'Personal access token' }] },
    setup: { helpUrl: 'https://github.com/settings/personal-access-tokens' },
  };
}
