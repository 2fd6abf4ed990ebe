/*
 * Runs the marketplace search and the list of sign-ins against a fixed set of entries and servers.
 * The servers are chosen so that each stands for another state: ready, signed out, a local bundle,
 * added by address, and switched off. The expected ids therefore depend on both lists together,
 * and a change to one of them can move several cases.
 */
import { expect, test } from 'vitest';
import type { McpSearchResult } from '#shared/mcp/marketplace-search.ts';
import type { McpMarketplaceEntry, McpServerView } from '#shared/mcp/servers.ts';
import { createMarketplaceTools, listMcpLogins } from './marketplace-tools.ts';

const remote = (id: string, description: string, mode = 'oauth'): McpMarketplaceEntry => ({
  id,
  name: id,
  description,
  serverType: 'remote',
  remote: { url: `https://${id}.example.com`, auth: { mode } },
});
const ENTRIES: McpMarketplaceEntry[] = [
  remote('atlassian', 'Search and create documents'),
  remote('github', 'Repositories and their issues'),
  remote('linear', 'Plan your product'),
  remote('notion', 'Your workspace'),
  { id: 'files', name: 'filesystem', displayName: 'Files', description: 'Read folders', serverType: 'mcpb' },
];
/**
 * Ready for use unless `more` says otherwise, so each server below spells out just what sets it
 * apart.
 */
const server = (id: string, more: Partial<McpServerView>): McpServerView => ({
  id,
  name: id,
  enabled: true,
  status: 'connected',
  transport: 'http',
  auth: { mode: 'oauth', state: 'signed_in' },
  ...more,
});
/**
 * The first differs from its entry's address in capitals and a final slash, and still has to match
 * it. The third has no address and matches by the name of its bundle. The last two belong to no
 * entry.
 */
const SERVERS = [
  server('1', { url: 'https://GitHub.example.com/' }),
  server('2', { url: 'https://linear.example.com/', auth: { mode: 'oauth', state: 'signed_out' } }),
  server('3', { transport: 'stdio', bundle: { name: 'filesystem' } }),
  server('own', { name: 'Team Docs', url: 'https://own.test', status: 'auth_required' }),
  server('off', { name: 'Team Docs 2', url: 'https://off.test', status: 'auth_required', enabled: false }),
];
const marketplaces = {
  listMcpEntries: async () => ENTRIES,
  listMcpServers: async () => SERVERS,
  searchPlugins: async () => [],
};

/**
 * Gives the ids in the order of the answer, with "!" after those that are installed and ready.
 * Linear gets none, though its server is there, because it is signed out.
 */
async function search(query?: string): Promise<string[]> {
  const tool = createMarketplaceTools(marketplaces, { hasPlugins: true }).searchMcpMarketplace;
  const answer: { results: McpSearchResult[] } | undefined = await tool?.execute?.({ query }, {} as never);
  return (answer?.results ?? []).map(({ id, installed }) => id + (installed ? '!' : ''));
}

// A request may be a whole sentence, in Korean or English, and words that match nothing don't
// spoil it. "Team Docs 2" is missing even without a query, because it is switched off.
test.each<[string | undefined, string[]]>([
  ['노션에서 문서 찾아줘', ['notion']],
  ['github issues', ['github!']],
  // Most likely first, as each service lists it.
  ['이슈 관리', ['linear', 'github!', 'atlassian']],
  ['notional notion', ['notion']],
  ['create documents today', ['atlassian']],
  ['mcp server', []],
  ['ㅎ', []],
  ['노', ['notion']],
  ['team docs', ['own']],
  [undefined, ['atlassian', 'github!', 'linear', 'notion', 'files!', 'own']],
])('a request for %j finds its services', async (query, expected) => {
  expect(await search(query)).toEqual(expected);
});

// GitHub is left out as ready, and Files because it has no sign-in at all.
test('a sign-in is offered where the user has none', async () => {
  const logins = await listMcpLogins(marketplaces);
  expect(logins.map(({ id }) => id)).toEqual(['atlassian', 'linear', 'notion', 'own']);
});
