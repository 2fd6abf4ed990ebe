/*
 * Runs the browser's half of an OAuth sign-in with a short-lived HTTP server on the loopback
 * address. The server must listen first, because its port is part of the redirect address in the
 * page's URL. Then the page opens, and the callback request settles one promise with the code or
 * an error. Code, verifier and redirect address are returned together, since the exchange for
 * tokens needs all three.
 */
import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { ClaudeRegistration } from './claude.ts';

/** What the browser has brought back, for the vendor to exchange for tokens. */
export interface AuthorizationCode {
  readonly code: string;
  readonly verifier: string;
  readonly redirectUri: string;
}

const CALLBACK_PATH = '/callback';

/**
 * Sends the user to the vendor's page and waits at an address of this machine until the browser comes back from there.
 * Nobody else can use the code: the proof of who asked for it (PKCE) never leaves this process before.
 */
export async function signInWithBrowser(
  { authorizationUrl, clientId, scope }: ClaudeRegistration,
  openPage: (address: string) => void,
  signal: AbortSignal,
): Promise<AuthorizationCode> {
  // 32 bytes become 43 base64url characters, the shortest verifier that PKCE allows.
  const verifier = randomBytes(32).toString('base64url');
  const state = randomBytes(32).toString('base64url');
  const { promise, resolve, reject } = Promise.withResolvers<string>();
  const server = createServer((request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://127.0.0.1');
    if (pathname !== CALLBACK_PATH) return answer(response, 404, 'Not found');
    if (!isSame(searchParams.get('state') ?? '', state)) {
      // The promise stays pending here, so the wait for the browser's real return goes on.
      return answer(response, 400, 'This sign-in was not started by Orvo.');
    }
    const code = searchParams.get('code');
    if (code) {
      answer(response, 200, 'You are signed in. Go back to Orvo; this page can be closed.');
      resolve(code);
    } else {
      answer(response, 200, 'You are not signed in. Go back to Orvo to try again.');
      reject(new Error(`Claude sign-in was refused: ${searchParams.get('error') ?? 'no code'}`));
    }
  });
  const abort = () => reject(signal.reason);
  try {
    // Port 0 lets the system pick a free one.
    server.listen(0, '127.0.0.1');
    await once(server, 'listening');
    // A signal that was aborted while the server started raises no further event, so it is checked
    // before the listener is added.
    signal.throwIfAborted();
    signal.addEventListener('abort', abort);
    const redirectUri = `http://127.0.0.1:${(server.address() as AddressInfo).port}${CALLBACK_PATH}`;
    const page = new URL(authorizationUrl);
    for (const [name, value] of Object.entries({
      response_type: 'code',
      client_id: clientId,
      redirect_uri: redirectUri,
      scope,
      state,
      code_challenge: createHash('sha256').update(verifier).digest('base64url'),
      code_challenge_method: 'S256',
    })) {
      page.searchParams.set(name, value);
    }
    openPage(page.href);
    return { code: await promise, verifier, redirectUri };
  } finally {
    signal.removeEventListener('abort', abort);
    server.close();
    // Ends connections that have no request under way; a reply still being written can finish.
    server.closeIdleConnections();
  }
}

function isSame(given: string, expected: string): boolean {
  return given.length === expected.length && timingSafeEqual(Buffer.from(given), Buffer.from(expected));
}

function answer(response: ServerResponse, status: number, text: string): void {
  response.writeHead(status, { 'content-type': 'text/plain; charset=utf-8', connection: 'close' }).end(text);
}
