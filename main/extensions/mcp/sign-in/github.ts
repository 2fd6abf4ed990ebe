import { currentAccount } from '#main/accounts/current-account.ts';
import { AUTH_FETCH_ERROR } from '#main/accounts/sign-in/account-session.ts';
import { apiAddress } from '#main/foundation/settings/services.ts';
import { CodedError } from '#shared/coded-error.ts';

/**
 * GitHub knows Orvo by one id, and gives its tokens only to who has the secret that belongs to it. That is the cloud: it asks
 * for them in Orvo's place.
 */

const SERVER_HOST = 'api.githubcopilot.com';
const METADATA_ADDRESS = 'https://github.com/.well-known/oauth-authorization-server/login/oauth';
const TOKEN_ADDRESS = 'https://github.com/login/oauth/access_token';

export const isGitHubServer = (url: string): boolean => URL.parse(url)?.host === SERVER_HOST;

/** A request that goes to somewhere else, or whose answer lacks something; null for all others. */
export function requestToGitHub(
  address: string,
  init: RequestInit,
  send: () => Promise<Response>,
): Promise<Response> | null {
  if (address === METADATA_ADDRESS) return withChallengeMethod(send);
  return address === TOKEN_ADDRESS ? askCloud(init) : null;
}

/** GitHub takes the challenge, and doesn't say so. */
async function withChallengeMethod(send: () => Promise<Response>): Promise<Response> {
  const reply = await send();
  if (!reply.ok) return reply;
  return Response.json({ ...(await reply.json()), code_challenge_methods_supported: ['S256'] });
}

async function askCloud({ body }: RequestInit): Promise<Response> {
  if (!(body instanceof URLSearchParams)) throw new Error('Invalid GitHub OAuth token request');
  const address = apiAddress('/api/mcp/oauth/github/token');
  const account = currentAccount();
  if (!account || !address) throw new CodedError('not_authenticated', AUTH_FETCH_ERROR.notAuthenticated);
  return account.authenticatedFetch(address, {
    method: 'POST',
    body: JSON.stringify(Object.fromEntries(body)),
  });
}
