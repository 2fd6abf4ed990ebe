/*
 * Plays Claude's OAuth sign-in and its `/v1` routes on a local HTTP server, so that a program can
 * be tested without the real service. A code from `/authorize` is exchanged at `/token` for an
 * access and a refresh token, and the `/v1` routes want a live access token. Codes and tokens live
 * in the closure of `startClaude`. The returned object is read anew at each request, so a test can
 * change `models`, `answer` or `tokenLifetime` while the server runs. A turn is first recorded in
 * `turns`, then answered as server-sent events from `eventsOf`.
 */
import { createHash, randomUUID } from 'node:crypto';
import type { ServiceSettings } from '#main/foundation/settings/services.ts';
import { type ServiceServer, startServiceServer, streamOf } from './server.ts';

// biome-ignore lint/suspicious/noExplicitAny: whatever the program under test sends
type Json = any;

/** Claude's sign-in and API, as far as Orvo speaks to them. */
export interface ClaudeService extends ServiceServer {
  readonly settings: Partial<ServiceSettings>;
  /** What the account may use. */
  models: string[];
  /** What Claude says, piece by piece. */
  answer: (body: Json) => AsyncIterable<string> | Iterable<string>;
  /** The bodies of all turns. */
  readonly turns: Json[];
  /** Seconds for which new access tokens are good. */
  tokenLifetime: number;
  /** No token of before is accepted any more. */
  endSessions(): void;
}

export async function startClaude(): Promise<ClaudeService> {
  const server = await startServiceServer();
  /** By code: the challenge that its verifier must meet, and where it was sent. */
  const codes = new Map<string, { challenge: string; redirectUri: string }>();
  const accessTokens = new Set<string>();
  const refreshTokens = new Set<string>();
  const claude: ClaudeService = {
    ...server,
    settings: {
      claudeApiUrl: server.url,
      claudeAuthorizationUrl: `${server.url}/authorize`,
      claudeTokenUrl: `${server.url}/token`,
      claudeClientId: 'orvo-test',
      claudeScope: 'models turns',
    },
    models: ['claude-opus-5', 'claude-opus-4-5-20251101', 'claude-sonnet-5-5', 'claude-unknown-9'],
    // Echoes the first content block of the last message, so it needs `content` as a list of
    // blocks, not as a plain string.
    answer: ({ messages }) => ['You said: ', messages.at(-1).content[0].text],
    turns: [],
    tokenLifetime: 3600,
    // Refresh tokens go too, so the program cannot renew quietly and has to pass through
    // `/authorize` again.
    endSessions() {
      accessTokens.clear();
      refreshTokens.clear();
    },
  };

  // The user agrees at once.
  server.on('GET', '/authorize', ({ url }) => {
    const { searchParams } = new URL(url);
    const asked = Object.fromEntries(searchParams);
    const isValid =
      asked.client_id === 'orvo-test' &&
      asked.response_type === 'code' &&
      asked.scope === 'models turns' &&
      asked.code_challenge_method === 'S256';
    if (!isValid) return new Response('Invalid request', { status: 400 });
    const { redirect_uri: redirectUri = '', code_challenge: challenge = '', state = '' } = asked;
    const code = randomUUID();
    codes.set(code, { challenge, redirectUri });
    const back = new URL(redirectUri);
    back.searchParams.set('code', code);
    back.searchParams.set('state', state);
    return Response.redirect(back.href);
  });

  server.on('POST', '/token', async (request) => {
    const grant = Object.fromEntries(new URLSearchParams(await request.text()));
    const given = codes.get(grant.code ?? '');
    // PKCE with S256: the challenge sent to `/authorize` must equal the base64url SHA-256 of the
    // verifier that is sent only now.
    const challenge = createHash('sha256')
      .update(grant.code_verifier ?? '')
      .digest('base64url');
    // `delete` is true only if the token was there, so checking a refresh token also uses it up:
    // the same one sent twice gets a 400 the second time. A wrong client id stops before that and
    // leaves the token usable. For an unknown code, `given?.challenge` is undefined and equals no
    // hash, so `given.redirectUri` is not reached.
    const isAccepted =
      grant.client_id === 'orvo-test' &&
      (grant.grant_type === 'refresh_token'
        ? refreshTokens.delete(grant.refresh_token ?? '')
        : given?.challenge === challenge && given.redirectUri === grant.redirect_uri);
    // A code is good for one try, even a failed one: the right verifier after a wrong one is
    // refused as well.
    codes.delete(grant.code ?? '');
    if (!isAccepted) return Response.json({ error: 'invalid_grant' }, { status: 400 });
    const [access_token, refresh_token] = [randomUUID(), randomUUID()];
    accessTokens.add(access_token);
    refreshTokens.add(refresh_token);
    // The lifetime is only announced. No timer removes the token here; it stays accepted until
    // `endSessions`.
    return Response.json({ access_token, refresh_token, expires_in: claude.tokenLifetime });
  });

  // Wraps a route so that it runs only with a live token and the beta header. Without either one
  // the answer is the same 401. A missing authorization header becomes an empty string, which is
  // never among the tokens, as those are UUIDs.
  const asUser = (answer: (request: Request) => Response | Promise<Response>) => (request: Request) => {
    const token = request.headers.get('authorization')?.replace('Bearer ', '') ?? '';
    const isSubscription = request.headers.get('anthropic-beta')?.includes('oauth-2025-04-20');
    if (accessTokens.has(token) && isSubscription) return answer(request);
    const error = { type: 'authentication_error', message: 'Invalid bearer token' };
    return Response.json({ type: 'error', error }, { status: 401 });
  };

  server.on(
    'GET',
    '/v1/models',
    asUser(() => Response.json({ data: claude.models.map((id) => ({ type: 'model', id })) })),
  );
  server.on(
    'POST',
    '/v1/messages',
    asUser(async (request) => {
      const body: Json = await request.json();
      // Recorded before `answer` runs, so a turn is counted even when the test's `answer` throws.
      claude.turns.push(body);
      const headers = { 'content-type': 'text/event-stream' };
      return new Response(streamOf(eventsOf(body.model, claude.answer(body))), { headers });
    }),
  );
  return claude;
}

/**
 * Sends one text block, index 0, in the order that a streaming client expects: start, deltas,
 * stop. The pieces "You said: " and "Hi" become two deltas in between; no pieces leave an empty
 * block.
 */
async function* eventsOf(model: string, pieces: AsyncIterable<string> | Iterable<string>) {
  const event = (type: string, fields: object) =>
    `event: ${type}\ndata: ${JSON.stringify({ type, ...fields })}\n\n`;
  const usage = { input_tokens: 1, output_tokens: 1 };
  yield event('message_start', {
    message: { id: randomUUID(), type: 'message', role: 'assistant', model, content: [], usage },
  });
  yield event('content_block_start', { index: 0, content_block: { type: 'text', text: '' } });
  for await (const text of pieces) {
    yield event('content_block_delta', { index: 0, delta: { type: 'text_delta', text } });
  }
  yield event('content_block_stop', { index: 0 });
  yield event('message_delta', { delta: { stop_reason: 'end_turn', stop_sequence: null }, usage });
  yield event('message_stop', {});
}
