import type { LanguageModelV3Prompt } from '@ai-sdk/provider';
import { signInWithBrowser } from './browser-sign-in.ts';
import { type ClaudeCredential, type ClaudeMessage, type ClaudeNeeds, ClaudeSignInError } from './claude.ts';

const API_VERSION = '2023-06-01';
/** Lets the API take a subscription's token in place of a key. */
const SUBSCRIPTION_FEATURE = 'oauth-2025-04-20';

/** A token that runs out on the way would be refused. */
const RENEWAL_MARGIN_MS = 60_000;

export interface ClaudeTurn {
  readonly modelId: string;
  readonly systemPrompt: string;
  readonly messages: readonly ClaudeMessage[];
}

/** Knows nothing but the sign-in that it is given: no key, proxy or setting of the user's other programs. */
export class ClaudeClient {
  readonly #needs: ClaudeNeeds;

  constructor(needs: ClaudeNeeds) {
    this.#needs = needs;
  }

  /** `openPage` gets the page on which the user signs in. */
  async signIn(openPage: (address: string) => void, signal: AbortSignal): Promise<void> {
    const registration = this.#needs.registration();
    if (registration.clientId === '') {
      throw new Error('This version of Orvo is not registered for signing in to Claude.');
    }
    const { code, verifier, redirectUri } = await signInWithBrowser(registration, openPage, signal);
    const credential = await this.#requestTokens(
      { grant_type: 'authorization_code', code, code_verifier: verifier, redirect_uri: redirectUri },
      signal,
    );
    await this.#needs.credentials.modify(async () => credential);
  }

  /** Renewed when it has run out; null while nobody is signed in. */
  async getAccessToken(): Promise<string | null> {
    const { credentials } = this.#needs;
    const credential = await credentials.read();
    if (!credential || isFresh(credential)) return credential?.access ?? null;
    const renewed = await credentials.modify(async (current) => {
      // Somebody else has renewed it while this waited for its turn; the old one can't be used twice.
      if (!current || isFresh(current)) return current;
      return this.#requestTokens({ grant_type: 'refresh_token', refresh_token: current.refresh });
    });
    return renewed?.access ?? null;
  }

  /** The ids of what the account may use. */
  async listModelIds(): Promise<string[]> {
    const access = await this.getAccessToken();
    if (!access) throw new Error('Claude is not signed in.');
    const headers = {
      authorization: `Bearer ${access}`,
      'anthropic-version': API_VERSION,
      'anthropic-beta': SUBSCRIPTION_FEATURE,
    };
    const address = `${this.#needs.apiUrl()}/v1/models?limit=1000`;
    const reply = await this.#needs.fetch(address, { headers }, { includesBody: true });
    if (!reply.ok) throw new Error(`HTTP ${reply.status}`);
    const { data } = (await reply.json()) as { data?: { id?: unknown }[] };
    const ids = (data ?? []).flatMap(({ id }) => (typeof id === 'string' ? [id] : []));
    if (ids.length === 0) throw new Error('The model list was empty.');
    return ids;
  }

  /** The answer, piece by piece. */
  async *streamTurn({ modelId, systemPrompt, messages }: ClaudeTurn, signal: AbortSignal) {
    const [authToken, { createAnthropic }] = await Promise.all([
      this.getAccessToken(),
      import('@ai-sdk/anthropic'),
    ]);
    if (!authToken) throw new Error('Claude is not signed in.');
    const provider = createAnthropic({
      baseURL: `${this.#needs.apiUrl()}/v1`,
      authToken,
      headers: { 'anthropic-beta': SUBSCRIPTION_FEATURE },
      // It writes for as long as it takes; the caller's signal ends it.
      fetch: (address, request) => this.#needs.fetch(address, request, { timeoutMs: 0 }),
    });
    const system = systemPrompt === '' ? [] : [{ role: 'system' as const, content: systemPrompt }];
    const { stream } = await provider.languageModel(modelId).doStream({
      prompt: [...system, ...messages.map(toPromptMessage)],
      abortSignal: signal,
    });
    let isComplete = false;
    for await (const part of stream) {
      if (part.type === 'text-delta') yield part.delta;
      if (part.type === 'error') throw part.error;
      if (part.type === 'finish') isComplete = true;
    }
    if (!isComplete) throw new Error('The answer broke off.');
  }

  async #requestTokens(grant: Record<string, string>, signal?: AbortSignal): Promise<ClaudeCredential> {
    const { tokenUrl, clientId } = this.#needs.registration();
    const body = new URLSearchParams({ client_id: clientId, ...grant });
    const request = { method: 'POST', body, ...(signal && { signal }) };
    const reply = await this.#needs.fetch(tokenUrl, request, { includesBody: true });
    if (!reply.ok) throw new ClaudeSignInError(reply.status);
    const tokens = (await reply.json()) as Record<string, unknown>;
    const {
      access_token: access,
      refresh_token: refresh = grant.refresh_token,
      expires_in: seconds,
    } = tokens;
    return {
      type: 'oauth',
      access: access as string,
      refresh: refresh as string,
      expires: Date.now() + Number(seconds) * 1000,
    };
  }
}

const isFresh = ({ expires }: ClaudeCredential) => expires > Date.now() + RENEWAL_MARGIN_MS;

function toPromptMessage({ role, text, images = [] }: ClaudeMessage): LanguageModelV3Prompt[number] {
  const texts = text === '' && images.length > 0 ? [] : [{ type: 'text' as const, text }];
  if (role === 'assistant') return { role, content: texts };
  const files = images.map(({ data, mimeType }) => ({
    type: 'file' as const,
    data,
    mediaType: mimeType,
  }));
  return { role, content: [...texts, ...files] };
}
