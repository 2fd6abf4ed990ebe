import type { OAuthClientMetadata } from '@ai-sdk/mcp';
import { URL_SCHEME } from '#main/foundation/constants.ts';
import { CLIENT_NAME } from '../constants.ts';

/** With it the browser gets back to Orvo, also to one that was started again meanwhile. */
export const DEEP_LINK = `${URL_SCHEME}://mcp/oauth/callback`;

/** How Orvo registers with a service: it can keep no secret. */
export const clientMetadata = (redirectUrl: string, scope: string | undefined): OAuthClientMetadata => ({
  redirect_uris: [redirectUrl],
  client_name: CLIENT_NAME,
  grant_types: ['authorization_code', 'refresh_token'],
  response_types: ['code'],
  token_endpoint_auth_method: 'none',
  ...(scope && { scope }),
});
