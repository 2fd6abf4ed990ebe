import type { ClaudeStatus } from '#bridge/contract/agents.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { ClaudeSignInError } from '#platform/claude/claude.ts';
import { CLAUDE_LOGIN_TIMEOUT_MS } from '../constants.ts';
import { createAbortError } from '../failures/abort-error.ts';
import { claude, isClaudeEnabled } from './connection.ts';
import { listClaudeModels, refreshOfferedModelIds, storeModels } from './models.ts';

/** Whether the user's Claude subscription may be used: signed in, and switched on by the user. */

const CLAUDE_SUBSCRIPTION_LABEL = 'Claude Pro/Max';

let signIn: Promise<ClaudeStatus> | null = null;
/** Where the user signs in, for as long as that is awaited. */
let signInPage: string | null = null;
/** The sign-in was refused since a window last asked. */
let hasExpired = false;

/** For the user, who hears once that the sign-in has expired, whoever found it. */
export async function getClaudeStatus(): Promise<ClaudeStatus> {
  const status = await inspectClaude();
  hasExpired = false;
  return status;
}

async function inspectClaude(): Promise<ClaudeStatus> {
  const { client, credentials } = claude();
  try {
    return describe((await client.getAccessToken()) !== null);
  } catch (error) {
    if (!isRejectedOAuthRefresh(error)) throw error;
    console.warn('[Claude] OAuth refresh rejected; signing out:', (error as Error).message);
    await credentials.delete();
    hasExpired = true;
    return describe(false);
  }
}

function describe(subscriptionAuthenticated: boolean): ClaudeStatus {
  return {
    installed: true,
    version: null,
    subscriptionType: subscriptionAuthenticated ? CLAUDE_SUBSCRIPTION_LABEL : null,
    subscriptionAuthenticated,
    sessionExpired: hasExpired && !subscriptionAuthenticated,
    enabled: isClaudeEnabled(),
  };
}

/** Other refusals say nothing of the sign-in: the service is overloaded, perhaps. */
const isRejectedOAuthRefresh = (error: unknown) =>
  error instanceof ClaudeSignInError && [400, 401, 403].includes(error.status);

/** Whoever asks during a sign-in waits for that one, and gets its page again: the user may have closed it. */
export function signInToClaude(): Promise<ClaudeStatus> {
  if (signInPage) {
    claude()
      .openExternal(signInPage)
      .catch((error) => console.warn('[Claude] The sign-in page could not be opened again:', error));
  }
  signIn ??= runSignIn().finally(() => {
    signIn = null;
  });
  return signIn;
}

async function runSignIn(): Promise<ClaudeStatus> {
  const { client, openExternal } = claude();
  const stop = new AbortController();
  const timer = setTimeout(() => stop.abort(createAbortError()), CLAUDE_LOGIN_TIMEOUT_MS);
  const openPage = (address: string) => {
    signInPage = address;
    openExternal(address).catch((cause) => {
      stop.abort(new Error('Orvo could not open the Claude sign-in page.', { cause }));
    });
  };
  try {
    await client.signIn(openPage, stop.signal);
  } finally {
    clearTimeout(timer);
    signInPage = null;
  }
  const status = await inspectClaude();
  if (!status.subscriptionAuthenticated) throw new Error('Claude subscription sign-in did not complete.');
  await publishClaudeModels(status);
  return status;
}

export async function setClaudeEnabled(enabled: boolean): Promise<ClaudeStatus> {
  if (!enabled) {
    settingsStorage.set('settings', 'claude', { enabled });
    storeModels([]);
    // Without asking Claude: switching it off works offline.
    return describe((await claude().credentials.read()) !== null);
  }
  const status = await inspectClaude();
  if (!status.subscriptionAuthenticated) throw new Error('Claude requires a subscription sign-in.');
  settingsStorage.set('settings', 'claude', { enabled });
  await publishClaudeModels(status);
  return { ...status, enabled };
}

export async function refreshClaudeModels(): Promise<void> {
  if (isClaudeEnabled()) await publishClaudeModels(await inspectClaude());
  else storeModels([]);
}

async function publishClaudeModels({ subscriptionAuthenticated }: ClaudeStatus): Promise<void> {
  const isOffered = subscriptionAuthenticated && isClaudeEnabled();
  if (isOffered) await refreshOfferedModelIds();
  storeModels(isOffered ? listClaudeModels() : []);
}

/** Once at the start; nothing waits for Claude. */
export async function initializeClaudeIntegration(): Promise<void> {
  if (!isClaudeEnabled()) return;
  try {
    await refreshClaudeModels();
  } catch (error) {
    storeModels([]);
    console.warn('[Claude] Initial model refresh failed:', error);
  }
}
