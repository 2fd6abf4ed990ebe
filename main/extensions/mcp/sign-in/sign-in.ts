import { randomUUID } from 'node:crypto';
import {
  auth,
  type OAuthAuthorizationServerInformation,
  type OAuthClientInformation,
  type OAuthClientProvider,
  type OAuthTokens,
} from '@ai-sdk/mcp';
import { createServerFetch } from '../connections/server-fetch.ts';
import type { OAuthServer } from '../records.ts';
import type { McpRegistry } from '../registry.ts';
import { clientMetadata } from './client-metadata.ts';
import { isGitHubServer } from './github.ts';
import { ownClient } from './renewing-provider.ts';
import { StoredSignIn } from './stored-sign-in.ts';

/** The two halves of a sign-in: the way to the browser, and back from it. */

const noTokens = () => undefined;
/**
 * Fills the provider callbacks that belong to the other half: a beginning that would save tokens,
 * or an ending that would redirect again, fails here.
 */
const impossible = (): never => {
  throw new Error('The sign-in has to begin first');
};

/** What a sign-in needs when the browser comes back. */
export interface BegunSignIn {
  /** Where the user signs in. */
  readonly address: URL;
  readonly client: OAuthClientInformation;
  readonly issuer: OAuthAuthorizationServerInformation;
  readonly verifier: string;
  readonly state: string;
}

/** The service takes no registration that leads to this address. */
export class RegistrationRefusedError extends Error {
  override readonly name = 'RegistrationRefusedError';
}

/** Stores nothing: until the browser opens, an earlier sign-in still counts. `known` is an earlier registration. */
export async function beginSignIn(
  server: OAuthServer,
  redirectUrl: string,
  known: OAuthClientInformation | undefined,
): Promise<BegunSignIn> {
  const { scope } = server.auth;
  // The callbacks below fill this one by one, which is why its fields are writable and optional
  // until the end.
  const begun: { -readonly [Name in keyof BegunSignIn]?: BegunSignIn[Name] } = {};
  // The server's own client goes before an earlier registration. With either of them set, no reply
  // further down counts as a registration.
  const client = ownClient(server) ?? known;
  if (client) begun.client = client;
  const provider: OAuthClientProvider = {
    redirectUrl,
    clientMetadata: clientMetadata(redirectUrl, scope),
    tokens: noTokens,
    saveTokens: impossible,
    // Reads the field anew on each call, so a client that was registered a moment ago is found at
    // once.
    clientInformation: () => begun.client,
    saveClientInformation(information) {
      begun.client = information;
    },
    authorizationServerInformation: noTokens,
    saveAuthorizationServerInformation(issuer) {
      begun.issuer = issuer;
    },
    state: () => randomUUID(),
    saveState(state) {
      begun.state = state;
    },
    saveCodeVerifier(verifier) {
      begun.verifier = verifier;
    },
    codeVerifier: impossible,
    redirectToAuthorization(address) {
      begun.address = address;
    },
  };
  const { fetch } = createServerFetch(server.url, noTokens);
  let isRefused = false;
  const watchRegistration: typeof fetch = async (input, init) => {
    const reply = await fetch(input, init);
    const isRegistration = init?.method === 'POST' && !begun.client;
    // Every reply sets this again, so only the last request before a failure counts. A
    // registration answered with 400 is a refusal; one answered with 503 is not, nor is a 404 to a
    // GET during discovery.
    isRefused = isRegistration && reply.status >= 400 && reply.status < 500;
    return reply;
  };
  try {
    await auth(provider, { serverUrl: server.url, ...(scope && { scope }), fetchFn: watchRegistration });
  } catch (error) {
    // Only a refused registration changes its type, so that callers can tell it apart; everything
    // else passes through as it was.
    throw isRefused ? new RegistrationRefusedError((error as Error).message, { cause: error }) : error;
  }
  return begun as BegunSignIn;
}

/** Exchanges the code that the browser has brought. Answers false when the sign-in has ended meanwhile. */
export async function finishSignIn(
  registry: McpRegistry,
  server: OAuthServer,
  { code, state, redirectUrl }: { code: string; state: string; redirectUrl: string },
): Promise<boolean> {
  // Made before the exchange, because it holds on to the life of the sign-in as it is now. A
  // sign-in that ends while auth() waits is noticed by this object.
  const signIn = new StoredSignIn(registry, server);
  // Has to be read before the next write deletes it; the provider below serves it from this
  // variable.
  const verifier = signIn.read('verifier');
  // One sign-in, one code: whoever comes with the same state again finds nobody.
  signIn.write({ state: undefined, verifier: undefined });
  let tokens: OAuthTokens | undefined;
  const provider: OAuthClientProvider = {
    redirectUrl,
    clientMetadata: clientMetadata(redirectUrl, server.auth.scope),
    tokens: noTokens,
    saveTokens(received) {
      tokens = received;
    },
    clientInformation: () => ownClient(server) ?? signIn.read('client'),
    isClientInformationDynamicallyRegistered: () => !isGitHubServer(server.url),
    authorizationServerInformation: () => signIn.read('issuer'),
    storedState: () => state,
    codeVerifier() {
      if (verifier === undefined) throw new Error('Missing OAuth code verifier');
      return verifier;
    },
    saveCodeVerifier: impossible,
    redirectToAuthorization: impossible,
  };
  const { fetch } = createServerFetch(server.url, noTokens);
  await auth(provider, {
    serverUrl: server.url,
    authorizationCode: code,
    callbackState: state,
    fetchFn: fetch,
  });
  // write() throws once the sign-in has ended, so this is asked first. Nothing is awaited between
  // here and the write, so the answer still holds there.
  if (signIn.hasEnded || !tokens) return false;
  const { refresh_token, scope, expires_in } = tokens;
  // Logs only whether the values are there and how long the tokens last, not the tokens
  // themselves.
  console.log('[MCP][OAuth] Saving tokens', {
    hasRefreshToken: refresh_token !== undefined,
    hasScope: scope !== undefined,
    expiresIn: expires_in,
  });
  signIn.write({ tokens });
  return true;
}
