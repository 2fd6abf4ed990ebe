/*
 * Runs MCP servers of two kinds. The guarded one listens on a port of its own, where the SDK's
 * sign-in router calls a provider that keeps clients, codes and tokens in maps, and `/mcp` looks
 * callers up in those same maps. The small one adds a path to an existing service server and
 * answers JSON-RPC by hand, without sessions or the SDK.
 */
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import {
  InvalidClientMetadataError,
  InvalidGrantError,
  InvalidTokenError,
} from '@modelcontextprotocol/sdk/server/auth/errors.js';
import type { OAuthServerProvider } from '@modelcontextprotocol/sdk/server/auth/provider.js';
import { mcpAuthRouter } from '@modelcontextprotocol/sdk/server/auth/router.js';
import { createMcpExpressApp } from '@modelcontextprotocol/sdk/server/express.js';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import type { OAuthClientInformationFull, OAuthTokens } from '@modelcontextprotocol/sdk/shared/auth.js';
import type { ServiceServer } from './server.ts';

/**
 * A server of notes with a sign-in, as real services have one: whoever comes gets in at once, as "user 1", "user 2", …
 * It takes each refresh token once.
 */
export interface GuardedMcpServer {
  readonly url: string;
  /** Everything that was asked of its sign-in, oldest first: "register", "authorize", "code", "refresh", "refused". */
  readonly signIns: string[];
  /** From now on every access token counts as expired. */
  expireTokens(): void;
  /** Registrations are gone, as after a move of the service. */
  forgetClients(): void;
  /** Which addresses it leads browsers back to. */
  acceptsRedirect: (address: string) => boolean;
  /** How long a renewal takes. */
  delayMs: number;
  stop(): Promise<void>;
}

export async function startGuardedMcpServer(): Promise<GuardedMcpServer> {
  const clients = new Map<string, OAuthClientInformationFull>();
  // Each code remembers the challenge it was asked for with and the user it will sign in.
  const codes = new Map<string, { challenge: string; user: string }>();
  const access = new Map<string, string>();
  const refresh = new Map<string, string>();
  const signIns: string[] = [];
  // Counts authorizations, not clients: one client that signs in twice becomes "user 1" and then
  // "user 2", while a renewal keeps its user.
  let users = 0;

  // Both tokens lead to the user's name. The 3600 seconds are only told to the client; here an
  // access token works until `expireTokens` clears the map, even after a renewal has given out a
  // newer one.
  const giveTokens = (user: string): OAuthTokens => {
    const [token, next] = [randomUUID(), randomUUID()];
    access.set(token, user);
    refresh.set(next, user);
    return { access_token: token, refresh_token: next, token_type: 'Bearer', expires_in: 3600 };
  };
  // The methods read `guarded`, which is declared further down. That works because they run only
  // on requests, and nothing is awaited between adding the routes and creating `guarded`.
  const provider: OAuthServerProvider = {
    clientsStore: {
      getClient: (id) => clients.get(id),
      registerClient(client) {
        // Noted before the check, so a registration that is then turned down still appears in
        // `signIns`.
        signIns.push('register');
        if (!client.redirect_uris.every((one) => guarded.acceptsRedirect(String(one)))) {
          throw new InvalidClientMetadataError('Redirect address not allowed');
        }
        const known = { ...client, client_id: randomUUID() };
        clients.set(known.client_id, known);
        return known;
      },
    },
    async authorize(_client, { redirectUri, state, codeChallenge }, reply) {
      signIns.push('authorize');
      const code = randomUUID();
      codes.set(code, { challenge: codeChallenge, user: `user ${++users}` });
      reply.redirect(`${redirectUri}?${new URLSearchParams({ code, ...(state && { state }) })}`);
    },
    // The router compares the client's verifier with this challenge before it has the code
    // exchanged.
    challengeForAuthorizationCode: async (_client, code) => codes.get(code)?.challenge ?? '',
    async exchangeAuthorizationCode(_client, code) {
      const known = codes.get(code);
      signIns.push(known ? 'code' : 'refused');
      if (!known) throw new InvalidGrantError('Unknown code');
      // A code works once; a second exchange finds nothing and is refused.
      codes.delete(code);
      return giveTokens(known.user);
    },
    async exchangeRefreshToken(_client, token) {
      const user = refresh.get(token);
      signIns.push(user ? 'refresh' : 'refused');
      if (!user) throw new InvalidGrantError('Unknown refresh token');
      // Removed before the wait, so that of two renewals with the same token only the first
      // succeeds. With `delayMs` at 500, a second one arriving after 100 ms is refused while the
      // first is still pending.
      refresh.delete(token);
      await new Promise((resolve) => setTimeout(resolve, guarded.delayMs));
      return giveTokens(user);
    },
    // The provider's interface demands this method, but `/mcp` looks into `access` itself.
    async verifyAccessToken() {
      throw new InvalidTokenError('Not asked');
    },
  };

  const app = createMcpExpressApp();
  // Port 0 lets the system pick a free one. It is known only once the server listens, and the
  // sign-in routes need it for their addresses, so they are added afterwards.
  const server = app.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  // The SDK limits how often these routes may be called unless told otherwise, which would refuse
  // tests that sign in many times.
  const anyOften = { rateLimit: false } as const;
  app.use(
    mcpAuthRouter({
      provider,
      issuerUrl: new URL(origin),
      resourceServerUrl: new URL(`${origin}/mcp`),
      authorizationOptions: anyOften,
      tokenOptions: anyOften,
      clientRegistrationOptions: anyOften,
    }),
  );
  app.all('/mcp', async (request: IncomingMessage & { body: unknown }, reply: ServerResponse) => {
    // A missing header becomes the text "undefined", which is no token, and so ends in the 401
    // below.
    const user = access.get(String(request.headers.authorization).replace('Bearer ', ''));
    if (!user) {
      // The router publishes the metadata at this path because the resource's address ends in
      // `/mcp`; the two have to change together. The header is how a client finds the sign-in.
      const metadata = `${origin}/.well-known/oauth-protected-resource/mcp`;
      return reply.writeHead(401, { 'www-authenticate': `Bearer resource_metadata="${metadata}"` }).end();
    }
    // Each request gets its own server and transport, so `whoami` can simply hold on to the user
    // found above. Both are closed with the reply.
    const notes = new McpServer({ name: 'Guarded notes', version: '1.0.0' });
    notes.registerTool(
      'whoami',
      { description: 'Says who is signed in', annotations: { readOnlyHint: true } },
      () => ({
        content: [{ type: 'text', text: user }],
      }),
    );
    // Without a generator the transport keeps no sessions, which fits a server that lives for one
    // request.
    const transport = new StreamableHTTPServerTransport({ sessionIdGenerator: undefined });
    reply.on('close', () => void notes.close());
    await notes.connect(transport as never);
    // The app has already read and parsed the body, so it is handed over; the stream has nothing
    // left to read.
    await transport.handleRequest(request, reply, request.body);
  });

  const guarded: GuardedMcpServer = {
    url: `${origin}/mcp`,
    signIns,
    // Refresh tokens stay, so a client can renew without signing in again.
    expireTokens: () => access.clear(),
    // Access tokens already given out still work, but a renewal fails because the router no longer
    // knows the client.
    forgetClients: () => clients.clear(),
    acceptsRedirect: () => true,
    delayMs: 0,
    async stop() {
      server.close();
      // `close` only stops new connections and waits for the open ones; cutting them keeps a
      // lingering stream from holding up the stop.
      server.closeAllConnections();
      await once(server, 'close');
    },
  };
  return guarded;
}

/** A tool as its server lists it, with what it answers; a failure is told as the tool's own. */
export interface ServedTool {
  readonly name: string;
  readonly inputSchema: object;
  readonly annotations?: { readonly readOnlyHint: boolean };
  /**
   * An `Error` is to be returned, not thrown: its message then becomes the text of a result marked
   * `isError`.
   */
  readonly run?: (args: Readonly<Record<string, unknown>>) => string | Error;
}

const PING: ServedTool = { name: 'ping', inputSchema: { type: 'object' } };

/** The smallest server, at a path of another service; `refuse` answers who may not use it. */
export function addMcpServer(
  server: ServiceServer,
  path: string,
  refuse: (request: Request) => Response | undefined,
  tools: readonly ServedTool[] = [PING],
): void {
  // Tells a client that there is no event stream to open, so it goes on with POST alone.
  server.on('GET', path, () => new Response(null, { status: 405 }));
  server.on('POST', path, async (request) => {
    const refusal = refuse(request);
    if (refusal) return refusal;
    const { id, method, params } = (await request.json()) as {
      id?: number;
      method: string;
      params: { protocolVersion: string; name?: string; arguments?: Record<string, unknown> };
    };
    // A message without an id is a notification, which gets no JSON-RPC reply.
    if (id === undefined) return new Response(null, { status: 202 });
    // Built anew for each request. The client's own protocol version is echoed, so any version it
    // proposes is agreed to.
    const results: Record<string, object> = {
      initialize: {
        protocolVersion: params?.protocolVersion,
        capabilities: { tools: {} },
        serverInfo: { name: 'Small', version: '1' },
      },
      'tools/list': { tools: tools.map(({ run: _, ...listed }) => listed) },
    };
    // Kept out of the table above so that a tool runs only when it is called.
    if (method === 'tools/call') {
      // An unknown tool and one without `run`, such as `PING`, both answer with an empty text and
      // no error.
      const said = tools.find(({ name }) => name === params.name)?.run?.(params.arguments ?? {}) ?? '';
      const isError = said instanceof Error;
      results[method] = { content: [{ type: 'text', text: isError ? said.message : said }], isError };
    }
    // Any other method, such as `ping`, succeeds with an empty result.
    return Response.json({ jsonrpc: '2.0', id, result: results[method] ?? {} });
  });
}
