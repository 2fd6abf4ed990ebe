/*
 * Runs whole sign-ins through McpService against a guarded server on this computer. Addresses
 * meant for the browser collect in place.opened; agree fetches one and gives back where it leads,
 * which a test then passes to handleDeepLink or fetches itself, depending on the callback mode.
 * Each test gets its own place and server, while a second place.start() within a test plays a
 * restart over the same stored data.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type GuardedMcpServer, startGuardedMcpServer } from '#tests/services/mcp-server.ts';
import { startServiceServer } from '#tests/services/server.ts';
import type { McpService } from '../service.ts';
import { createMcpTest, type McpTest } from '../test-mcp.ts';

let place: McpTest;
let guarded: GuardedMcpServer;
let mcp: McpService;

beforeAll(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
beforeEach(async () => {
  place = createMcpTest();
  guarded = await startGuardedMcpServer();
  mcp = place.start();
});
afterEach(async () => {
  await place.remove();
  await guarded.stop();
});
afterAll(() => vi.restoreAllMocks());

const add = (callbackMode: 'deepLink' | 'loopback' = 'deepLink') =>
  mcp.createServer({ url: guarded.url, auth: { mode: 'oauth', callbackMode } }).id;
const view = (id: string) => mcp.registry.view(id);
const whoami = (id: string) => mcp.withToolClient(id, (_tools, call) => call('whoami', {}));
/**
 * Callbacks return before the code is exchanged for tokens, so tests have to poll for the status
 * that follows.
 */
const until = (id: string, status: string) => vi.waitFor(() => expect(view(id).status).toBe(status));

/** What the user does in the browser; answers where it leads then. */
async function agree(address = place.opened.at(-1) ?? ''): Promise<string> {
  // The redirect is not followed: a deep link can't be fetched, and the test decides when the
  // callback arrives.
  const reply = await fetch(address, { redirect: 'manual' });
  return reply.headers.get('location') ?? '';
}

async function signIn(): Promise<string> {
  const id = add();
  await mcp.signIn(id);
  mcp.handleDeepLink(await agree());
  await until(id, 'connected');
  return id;
}

test('a sign-in survives a restart in its middle, and tokens that expire', async () => {
  const id = add();
  expect(await mcp.connect(id)).toMatchObject({ status: 'auth_required', auth: { state: 'pending' } });
  mcp = place.start();
  // Neither link may end the sign-in that is pending: the first has a state that matches nothing,
  // the second has none at all.
  mcp.handleDeepLink('orvo://mcp/oauth/callback?code=1&state=forged');
  mcp.handleDeepLink('orvo://mcp/oauth/callback?error=Call+this+number');
  expect(view(id).status).toBe('disconnected');
  // The real callback still finds its server after the restart, because state and verifier were
  // stored before the browser opened.
  mcp.handleDeepLink(await agree());
  await until(id, 'connected');
  expect(view(id)).toMatchObject({ name: 'Guarded notes', auth: { state: 'signed_in' } });

  guarded.expireTokens();
  // The slow answer keeps the first renewal under way while the other two uses find the same
  // expired token.
  guarded.delayMs = 100;
  const running = [whoami(id), whoami(id), mcp.connect(id)];
  expect(await Promise.all(running)).toMatchObject(['user 1', 'user 1', { status: 'connected' }]);
  // Three uses at once, yet one 'refresh': renewOnce lets them share the request for the same
  // refresh token.
  expect(guarded.signIns).toEqual(['register', 'authorize', 'code', 'refresh']);
  // Expiring once more proves that the refresh token from the first renewal was stored, not just
  // used.
  guarded.expireTokens();
  expect(await whoami(id)).toBe('user 1');
});

test('where tokens can’t be renewed, the user is asked again, and never by what runs in the background', async () => {
  const id = await signIn();
  guarded.expireTokens();
  guarded.forgetClients();
  await expect(whoami(id)).rejects.toThrow('Sign in to Guarded notes again');
  expect(view(id)).toMatchObject({ status: 'auth_required', auth: { state: 'signed_out' } });
  // The look at startup stops at needsSignIn, so the count of opened addresses stays at 1 until
  // the user connects.
  await mcp.connectAllEnabled();
  expect(place.opened).toHaveLength(1);
  expect(await mcp.connect(id)).toMatchObject({ status: 'auth_required' });
  expect(place.opened).toHaveLength(2);
  mcp.handleDeepLink(await agree());
  await until(id, 'connected');
  // A renewal would have kept 'user 1'; the new number comes from the second sign-in.
  expect(await whoami(id)).toBe('user 2');
});

test('a renewal that ends after the user has signed out, or left the address, is stored nowhere', async () => {
  for (const leave of [
    (id: string) => mcp.signOut(id),
    (id: string) => mcp.updateServer(id, { url: 'http://127.0.0.1:1/mcp' }),
    (id: string) => mcp.removeServer(id),
  ]) {
    const id = await signIn();
    guarded.expireTokens();
    // Holds back the answer to the renewal, so that leave runs between the request and its reply.
    guarded.delayMs = 200;
    // The log of the server grows over all three rounds; only entries after this point belong to
    // the current one.
    const seen = guarded.signIns.length;
    const running = whoami(id).catch(() => 'failed');
    await vi.waitFor(() => expect(guarded.signIns.slice(seen)).toEqual(['refresh']));
    leave(id);
    expect(await running).toBe('failed');
    // 300 ms outlasts the delay of 200 ms, so a late answer would have been written by the time
    // the secrets are checked.
    await new Promise((resolve) => setTimeout(resolve, 300));
    expect(mcp.registry.store.secretIds(`mcp:${id}:`)).toEqual([]);
    guarded.delayMs = 0;
  }
});

test('of two sign-ins the later one counts, whichever tab is finished first', async () => {
  const id = add('loopback');
  await mcp.signIn(id);
  await mcp.signIn(id);
  // Both addresses lead back to one listener, since open reuses the one that the server has. Only
  // the state tells them apart, and the second sign-in has replaced the first one's.
  const [older, newer] = await Promise.all(place.opened.map((address) => agree(address)));
  const [other] = (newer ?? '').split('?');
  expect((await fetch(other?.replace('/callback', '') ?? '')).status).toBe(404);
  // Callbacks that match nothing get an answer but leave the listener open, or the newer tab could
  // no longer finish.
  expect(await (await fetch(`${other}?error=x`)).text()).toContain('no longer waited for');
  expect(await (await fetch(older ?? '')).text()).toContain('no longer waited for');
  expect(await (await fetch(newer ?? '')).text()).toContain('return to Orvo');
  await until(id, 'connected');
  // The callback that was taken has closed the listener, so the same address now refuses the
  // connection.
  await expect(fetch(newer ?? '')).rejects.toThrow();

  // A refusal of the user's.
  await mcp.signIn(id);
  // The refusal has to carry the state of the pending sign-in; without it, it would be turned away
  // like the one above.
  const { searchParams } = new URL(place.opened.at(-1) ?? '');
  const [back, state] = ['redirect_uri', 'state'].map((name) => searchParams.get(name));
  await fetch(`${back}?error=access_denied&state=${state}`);
  await until(id, 'error');
  expect(view(id)).toMatchObject({ statusMessage: 'access_denied', auth: { state: 'signed_out' } });
});

test('an address from a website finds its sign-in by itself, also one that leads back to this computer only', async () => {
  // Refuses the deep link at registration, which makes #findWay try again with a loopback address.
  guarded.acceptsRedirect = (address) => address.startsWith('http://127.0.0.1');
  // Given without scheme or auth: the server's 401 is what makes connect begin a sign-in.
  const { id } = mcp.createServer({ url: guarded.url.replace('http://', '') });
  expect(await mcp.connect(id)).toMatchObject({ auth: { mode: 'oauth', callbackMode: 'loopback' } });
  await fetch(await agree());
  await until(id, 'connected');
  // The listener is gone, and with it the address that Orvo has registered.
  mcp = place.start();
  // Renewing needs the stored client and refresh token but no listener, so it works after a
  // restart.
  guarded.expireTokens();
  expect(await whoami(id)).toBe('user 1');
});

test('a page to sign in is a page, and no other address is opened', async () => {
  const server = await startServiceServer();
  server.on('POST', '/mcp', () => new Response(null, { status: 401 }));
  server.on('GET', '/.well-known/oauth-authorization-server', () =>
    Response.json({
      issuer: server.url,
      authorization_endpoint: 'mailto:ann@example.com',
      token_endpoint: `${server.url}/token`,
      registration_endpoint: `${server.url}/register`,
      response_types_supported: ['code'],
      code_challenge_methods_supported: ['S256'],
    }),
  );
  // Registration has to succeed, or the sign-in would fail before the address of the page is
  // checked.
  server.on('POST', '/register', async (request) =>
    Response.json({ ...((await request.json()) as object), client_id: 'orvo' }),
  );
  const { id } = mcp.createServer({
    url: `${server.url}/mcp`,
    auth: { mode: 'oauth', callbackMode: 'deepLink' },
  });
  await expect(mcp.signIn(id)).rejects.toThrow('wants to open mailto: instead of a page to sign in');
  // The protocol is checked before openExternal is called, so nothing was opened, and begin has
  // set the status to 'error'.
  expect([place.opened, view(id).status]).toEqual([[], 'error']);
  await server.stop();
});
