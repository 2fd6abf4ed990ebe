/*
 * Answers which services and plugins the user could add. Entries of the MCP marketplace are
 * searched and compared with the installed servers, and servers that no entry covers are added
 * when they wait for a sign-in. The same search serves the model's tool and the list of sign-ins,
 * which keeps just the part of it that uses OAuth and isn't ready. Plugins are searched by the
 * marketplace object itself, and their answer is passed on as it is.
 */
import type { ToolSet } from 'ai';
import * as v from 'valibot';
import {
  MCP_MARKETPLACE_SEARCH_TOOL_NAME,
  type McpSearchResult,
  searchMcpMarketplaceEntries,
} from '#shared/mcp/marketplace-search.ts';
import {
  isMcpServerToolReady,
  type McpMarketplaceEntry,
  type McpServerView,
  matchInstalledMcpServer,
} from '#shared/mcp/servers.ts';
import { PLUGIN_MARKETPLACE_SEARCH_TOOL_NAME, type PluginSearchResult } from '#shared/plugins/marketplace.ts';
import { toolInput } from '../tools/tool-input.ts';

/** What a chat asks of the room that has MCP servers and plugins. */
export interface Marketplaces {
  /** Fails when the marketplace can't be had. */
  listMcpEntries(): Promise<readonly McpMarketplaceEntry[]>;
  /** Those that are installed. */
  listMcpServers(): Promise<readonly McpServerView[]>;
  /** The best first; all of them without a query. */
  searchPlugins(query: string | undefined): Promise<readonly PluginSearchResult[]>;
}

/**
 * Strict, so an argument other than `query` is refused.
 */
const searchSchema = v.strictObject({
  query: v.optional(
    v.pipe(
      v.string(),
      v.description("The service or capability, in a few words of the user's. Leave it out to list all."),
    ),
  ),
});
type Search = v.InferOutput<typeof searchSchema>;

export const createMarketplaceTools = (
  marketplaces: Marketplaces,
  { hasPlugins }: { hasPlugins: boolean },
): ToolSet => ({
  [MCP_MARKETPLACE_SEARCH_TOOL_NAME]: {
    description:
      'Find services that the user can connect to Orvo as MCP servers, such as Notion, GitHub or Google Workspace. The chat shows a card for each result, with which the user adds it or signs in. Use it when no tool you have can do what the user asks, or when a service needs sign-in. Results with installed true are ready: use their tools.',
    inputSchema: toolInput(searchSchema),
    // The results are wrapped in an object, so `results` is the key under which a reader of the
    // answer finds them.
    execute: async ({ query }: Search) => ({ results: await searchMcpMarketplace(marketplaces, query) }),
  },
  ...(hasPlugins && {
    [PLUGIN_MARKETPLACE_SEARCH_TOOL_NAME]: {
      description:
        'Find plugins that add functions to Orvo itself. The chat shows a card for each result, with which the user installs it.',
      inputSchema: toolInput(searchSchema),
      execute: async ({ query }: Search) => ({ results: await marketplaces.searchPlugins(query) }),
    },
  }),
});

/** Services that the user could sign in to. */
export async function listMcpLogins(marketplaces: Marketplaces): Promise<McpSearchResult[]> {
  // Without a query the search lists everything, which the filter then narrows down.
  const results = await searchMcpMarketplace(marketplaces);
  return results.filter(({ authMode, installed }) => authMode === 'oauth' && !installed);
}

/**
 * Both functions are taken off the object and called on their own, so an implementation of
 * `Marketplaces` can't rely on `this` in them. If either fails, the whole search fails.
 */
async function searchMcpMarketplace(
  { listMcpEntries, listMcpServers }: Marketplaces,
  query = '',
): Promise<McpSearchResult[]> {
  const [entries, servers] = await Promise.all([listMcpEntries(), listMcpServers()]);
  // Taken from all entries, not just those that fit the query: a server whose entry the query
  // leaves out must not come back as an unlisted one. Entries without a server add `undefined`,
  // which equals no server.
  const listed = new Set(entries.map((entry) => matchInstalledMcpServer(entry, servers)));
  const unlisted = servers.filter(
    (server) => !listed.has(server) && needsSignIn(server) && namesServer(query, server),
  );
  // Marketplace entries keep the order of their search; servers added by address follow in the
  // order in which they are installed.
  return [
    ...searchMcpMarketplaceEntries(entries, query).map((entry) => describeEntry(entry, servers)),
    ...unlisted.map(describeServer),
  ];
}

function describeEntry(entry: McpMarketplaceEntry, servers: readonly McpServerView[]): McpSearchResult {
  const { id, name, displayName, description, author, serverType, remote } = entry;
  const server = matchInstalledMcpServer(entry, servers);
  // `installed` means ready for use, not merely added: a server that is signed out gives false, so
  // that its sign-in is still offered. `authMode` is left out altogether when the entry names
  // none.
  return {
    id,
    name: displayName ?? name ?? id,
    description: description ?? null,
    author: author ?? null,
    serverType: serverType ?? 'remote',
    ...(remote?.auth && { authMode: remote.auth.mode }),
    installed: server !== undefined && isMcpServerToolReady(server),
  };
}

/** The user has added it by its address, and can sign in from the chat as well. */
const describeServer = ({ id, name }: McpServerView): McpSearchResult => ({
  id,
  name,
  description: null,
  author: null,
  serverType: 'remote',
  authMode: 'oauth',
  installed: false,
});

/**
 * Servers on stdio and those that are switched off are never offered, even if they aren't ready.
 */
const needsSignIn = (server: McpServerView) =>
  server.transport !== 'stdio' &&
  server.enabled &&
  server.auth?.mode === 'oauth' &&
  !isMcpServerToolReady(server);

/**
 * Either text may contain the other: "open Team Docs please" holds the whole name, and "team" is a
 * part of it. An empty query is part of every name, so a search without one keeps all servers.
 */
function namesServer(query: string, { name }: McpServerView): boolean {
  const [wanted, own] = [query, name].map((text) => text.trim().toLowerCase()) as [string, string];
  return wanted.includes(own) || own.includes(wanted);
}
