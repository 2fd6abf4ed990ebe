/*
 * Runs the marketplace service against a local cloud and a local server that answers for two
 * GitHub hosts. Both are started once and shared, so what a test adds to the cloud is still there
 * for the tests after it, while installed servers are removed after each one. The tests follow an
 * entry from the list through installing with a key, as a bundle, and with a sign-in in the
 * browser.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { setAccountAuthServices } from '#main/accounts/sign-in/auth-service.ts';
import { signInForTest } from '#main/accounts/sign-in/test-sign-in.ts';
import { apiRefusal, type Cloud, startCloud } from '#tests/services/cloud.ts';
import { packFilesBundle } from '#tests/services/files-bundle.ts';
import { type Internet, startInternet } from '#tests/services/internet.ts';
import { addMcpServer } from '#tests/services/mcp-server.ts';
import type { McpService } from '../service.ts';
import { createMcpTest, type McpTest } from '../test-mcp.ts';
import { McpMarketplaceService } from './marketplace-service.ts';

const folder = mkdtempSync(path.join(tmpdir(), 'orvo-marketplace-'));
/**
 * A copy, because the setup writes into `process.env` itself and the old values have to be there
 * at the end.
 */
const environment = { ...process.env };

let cloud: Cloud;
let internet: Internet;
let place: McpTest;
let mcp: McpService;
let marketplace: McpMarketplaceService;

beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  cloud = await startCloud();
  internet = await startInternet('api.githubcopilot.com', 'github.com');
  Object.assign(process.env, internet.env);
  // With this client id set, the GitHub entry asks for OAuth instead of a token; the last test
  // looks for the id in the sign-in address.
  place = createMcpTest({ ...cloud.settings, githubClientId: 'orvo-at-github' });
  mcp = place.start();
  marketplace = new McpMarketplaceService(mcp);
});
afterEach(() => {
  // The tests count the installed servers, so none may be left over from an earlier one.
  for (const { id } of mcp.listServers()) mcp.removeServer(id);
});
afterAll(async () => {
  process.env = environment;
  await Promise.all([place.remove(), cloud.stop(), internet.stop()]);
  rmSync(folder, { recursive: true });
});

test('the list has what the cloud offers, and what Orvo knows by itself', async () => {
  // The entry with the empty id is dropped, and the cloud's `notion` replaces the built-in one.
  // The list therefore starts with `notion`, `acme` and then `github`, the first built-in entry
  // that is left.
  cloud.mcp.entries.push({ id: '' }, { id: 'notion', name: 'The cloud’s' }, { id: 'acme' });
  const { servers } = await marketplace.list();
  expect(servers.slice(0, 3)).toMatchObject([{ name: 'The cloud’s' }, { id: 'acme' }, { id: 'github' }]);
  expect(servers.filter(({ id }) => id === 'notion')).toHaveLength(1);
  for (const [answer, reason] of [
    [() => Response.json({ ok: false }), 'MCP marketplace request failed'],
    [() => Response.json({}), 'unexpected response'],
    [apiRefusal(503), 'MCP marketplace request failed (503)'],
  ] as const) {
    cloud.disturb('/api/mcp', answer);
    await expect(marketplace.list()).rejects.toThrow(reason);
  }
});

test('a key that was wrong is mended in place', async () => {
  // Returning undefined lets the request through to the MCP server; a response is sent in its
  // place.
  addMcpServer(cloud, '/keys/mcp', (request) =>
    request.headers.get('authorization') === 'Bearer right'
      ? undefined
      : new Response('Wrong key', { status: 401 }),
  );
  const auth = { mode: 'headers', headers: [{ name: 'Authorization' }] };
  cloud.mcp.installs.set('keys', {
    name: 'Keys',
    remote: { url: `${cloud.url}/keys/mcp`, transport: 'http', auth },
  });
  // This install fails only when connecting, after the server was saved. The second one finds it
  // by its address and updates it, which is why a single server is counted below.
  await expect(marketplace.install('keys', { Authorization: 'wrong' })).rejects.toThrow('Wrong key');
  // The spaces are trimmed and the scheme is added, so the server sees `Bearer right`.
  expect(await marketplace.install('keys', { Authorization: ' right ' })).toMatchObject({
    name: 'Keys',
    status: 'connected',
  });
  expect(mcp.listServers()).toHaveLength(1);
  // A 401 opens no sign-in page where the user gives keys.
  expect(place.opened).toEqual([]);
});

test('a bundle is installed as it was offered, or not at all', async () => {
  const bytes = readFileSync(await packFilesBundle(folder));
  cloud.mcp.offerBundle('files', bytes);
  expect(await marketplace.install('files')).toMatchObject({ enabled: false, bundle: { name: 'files' } });
  const { download } = cloud.mcp.installs.get('files') as { download: object };
  // Each change spoils one field and leaves the other correct, so the two checks are shown to work
  // separately.
  for (const [change, reason] of [
    [{ size: bytes.length - 1 }, 'size mismatch'],
    [{ sha256: 'other' }, 'integrity check'],
  ] as const) {
    cloud.mcp.installs.set('files', { download: { ...download, ...change } });
    await expect(marketplace.install('files')).rejects.toThrow(reason);
  }
  // The one server is from the first install; the refused bundles have added nothing.
  expect(mcp.listServers()).toHaveLength(1);
});

test('GitHub gives its tokens to the cloud alone', async () => {
  signInForTest(cloud, place.userData);
  const { server } = internet;
  const issuer = 'https://github.com/login/oauth';
  const resource = 'https://api.githubcopilot.com/mcp/';
  addMcpServer(server, '/mcp/', (request) =>
    request.headers.get('authorization')?.startsWith('Bearer gho_')
      ? undefined
      : new Response(null, { status: 401 }),
  );
  server.on('GET', '/.well-known/oauth-protected-resource/mcp', () =>
    Response.json({ resource, authorization_servers: [issuer] }),
  );
  // The issuer has a path of its own, which comes after the well-known part in the address of its
  // metadata.
  server.on('GET', '/.well-known/oauth-authorization-server/login/oauth', () =>
    Response.json({
      issuer,
      authorization_endpoint: `${issuer}/authorize`,
      token_endpoint: `${issuer}/access_token`,
      response_types_supported: ['code'],
    }),
  );
  // For OAuth the install returns without connecting, so the sign-in is started separately.
  const { id } = await marketplace.install('github');
  await mcp.signIn(id);
  const { origin, searchParams } = new URL(place.opened.at(-1) ?? '');
  expect([origin, searchParams.get('client_id')]).toEqual(['https://github.com', 'orvo-at-github']);
  // The state has to be the one from the opened address, since it ties the callback to the sign-in
  // that is waiting.
  mcp.handleDeepLink(`orvo://mcp/oauth/callback?code=7&state=${searchParams.get('state')}`);
  await vi.waitFor(() => expect(mcp.registry.view(id).status).toBe('connected'));
  expect(cloud.mcp.githubRequests).toMatchObject([
    {
      user: 'ann@example.com',
      fields: { code: '7', client_id: 'orvo-at-github', code_verifier: expect.any(String) },
    },
  ]);
  // The token endpoint named above is on this server too, so an exchange sent straight to it would
  // show up here as a POST.
  expect(server.requests.filter(({ method, path }) => method === 'POST' && path !== '/mcp/')).toEqual([]);
  setAccountAuthServices(null);
});
