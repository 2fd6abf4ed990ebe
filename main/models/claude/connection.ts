/*
 * Builds and holds the one connection that the sign-in, model and chat code share. connectClaude
 * has to run first, as claude() throws until then. Another call replaces the connection, but
 * whoever kept the former one goes on with that.
 */
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { ClaudeClient } from '#platform/claude/client.ts';
import type { Secrets } from '#platform/secrets/secrets.ts';
import { ClaudeCredentialStore } from './credential-store.ts';

/** What using the user's Claude subscription takes. */
export interface ClaudeConnection {
  readonly client: ClaudeClient;
  readonly credentials: ClaudeCredentialStore;
  readonly openExternal: (address: string) => Promise<void>;
}

interface ClaudePlace {
  /** Where the sign-in is kept. */
  readonly folder: string;
  readonly secrets: Secrets;
  readonly openExternal: ClaudeConnection['openExternal'];
}

let connection: ClaudeConnection | null = null;

/** Once at the start. */
export function connectClaude({ folder, secrets, openExternal }: ClaudePlace): void {
  // Client and callers get the same store, so that changes from both wait in one queue.
  const credentials = new ClaudeCredentialStore(folder, secrets);
  const client = new ClaudeClient({
    credentials,
    // A function, so the setting is read when the client asks, not once here.
    apiUrl: () => serviceSetting('claudeApiUrl'),
    registration: () => ({
      authorizationUrl: serviceSetting('claudeAuthorizationUrl'),
      tokenUrl: serviceSetting('claudeTokenUrl'),
      clientId: serviceSetting('claudeClientId'),
      scope: serviceSetting('claudeScope'),
    }),
    fetch: networkFetch,
  });
  connection = { client, credentials, openExternal };
}

export function claude(): ClaudeConnection {
  if (!connection) throw new Error('Claude is not connected yet');
  return connection;
}

/**
 * Only a stored true counts; a missing value means off.
 */
export const isClaudeEnabled = () => settingsStorage.get('settings', 'claude.enabled') === true;
