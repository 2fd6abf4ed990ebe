import { boolean } from 'valibot';
import { operation, programDomain } from './operation.ts';

/** The agents of other makers that the user can connect to Orvo with a subscription of their own. */

export interface CodexStatus {
  installed: boolean;
  version: string | null;
  /** How the user has signed in to Codex. */
  authMethod: string | null;
  /** Signed in with ChatGPT, which is what Orvo needs. */
  subscriptionAuthenticated: boolean;
  /** Switched on in Orvo. */
  enabled: boolean;
}

export const codex = programDomain({ insideOnly: true }).operations({
  /** As it was within the last seconds. */
  getStatus: operation([]).answers<CodexStatus>(),
  setEnabled: operation([boolean()]).answers<CodexStatus>(),
  /** Also loads the list of its models. */
  refresh: operation([]).answers<CodexStatus>(),
  /** Takes minutes, and ends what Codex is doing. */
  update: operation([]).answers<CodexStatus>(),
});

export interface ClaudeStatus {
  /** There is nothing to install. */
  installed: true;
  version: null;
  subscriptionType: string | null;
  subscriptionAuthenticated: boolean;
  /** The last sign-in was found to be no longer accepted. Said once. */
  sessionExpired: boolean;
  /** Switched on in Orvo. */
  enabled: boolean;
}

export const claude = programDomain({ insideOnly: true }).operations({
  getStatus: operation([]).answers<ClaudeStatus>(),
  /** In the browser, until the user has finished there. */
  signIn: operation([]).answers<ClaudeStatus>(),
  setEnabled: operation([boolean()]).answers<ClaudeStatus>(),
  /** Also loads the list of its models. */
  refresh: operation([]).answers<ClaudeStatus>(),
});
