/*
 * Answers the protocol client's questions about a sign-in from what is stored, without opening a
 * browser. Reads and writes go through StoredSignIn, so renewed tokens are there for the next
 * connection. Whatever only the user could settle goes to needUser, which throws.
 */
import { type OAuthClientProvider, UnauthorizedError } from '@ai-sdk/mcp';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import type { OAuthServer } from '../records.ts';
import type { McpRegistry } from '../registry.ts';
import { clientMetadata, DEEP_LINK } from './client-metadata.ts';
import { isGitHubServer } from './github.ts';
import { StoredSignIn } from './stored-sign-in.ts';

/** For connections: uses the user's sign-in and renews it. Where that is no longer possible, it fails as unauthorised. */
export function createRenewingProvider(registry: McpRegistry, server: OAuthServer) {
  const signIn = new StoredSignIn(registry, server);
  const needUser = (): never => {
    throw new UnauthorizedError(`Sign in to ${server.name} again`);
  };
  return {
    redirectUrl: DEEP_LINK,
    clientMetadata: clientMetadata(DEEP_LINK, server.auth.scope),
    tokens: () => signIn.read('tokens'),
    saveTokens: (tokens) => signIn.write({ tokens }),
    // GitHub's fixed id goes first, then the stored registration. With neither, this throws, so a
    // connection in the background registers no new client.
    clientInformation: () => ownClient(server) ?? signIn.read('client') ?? needUser(),
    isClientInformationDynamicallyRegistered: () => !isGitHubServer(server.url),
    authorizationServerInformation: () => signIn.read('issuer'),
    invalidateCredentials(scope, refused) {
      if (signIn.hasEnded) return;
      // Others may have got new ones meanwhile.
      const isOutdated = refused && refused.tokens.access_token !== signIn.read('tokens')?.access_token;
      // If access token A was refused and B is stored by now, B stays. When the caller doesn't say
      // what was refused, isOutdated is undefined and the tokens go.
      if ((scope === 'tokens' || scope === 'all') && !isOutdated) signIn.write({ tokens: undefined });
      if (scope === 'client' || scope === 'all') signIn.write({ client: undefined });
      registry.announce(server.id);
    },
    state: needUser,
    redirectToAuthorization: needUser,
    saveCodeVerifier: needUser,
    codeVerifier: needUser,
  } satisfies OAuthClientProvider;
}

/** Where Orvo is registered for good. */
export function ownClient({ url }: OAuthServer): { client_id: string } | undefined {
  if (!isGitHubServer(url)) return undefined;
  const id = serviceSetting('githubClientId');
  if (id) return { client_id: id };
  // Returning undefined instead would let clientInformation go on to a stored registration.
  throw new Error(
    'This Orvo is not registered with GitHub. Give the server a header "Authorization" with "Bearer" and your access token instead',
  );
}
