import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { REVOCATION_RETRY_MS, REVOCATION_TIMEOUT_MS } from '../constants.ts';
import { type AuthSession, readSignInReply } from './records.ts';
import type { AccountSessionStore } from './session-store.ts';
import { postJson } from './sign-in-requests.ts';

/**
 * Asks the cloud to revoke the sessions that were signed out here, until it has confirmed each or says that it can't
 * be used any more. So a sign-out without a network is completed later, after a restart as well.
 */
export class SessionRevocationService {
  readonly #store: AccountSessionStore;
  #running: Promise<void> | null = null;
  #timer: NodeJS.Timeout | null = null;

  constructor(store: AccountSessionStore) {
    this.#store = store;
  }

  start(): void {
    if (this.#timer) return;
    this.#timer = setInterval(() => this.retryPending(), REVOCATION_RETRY_MS).unref();
    void this.retryPending();
  }

  /** One pass at a time, which never fails; what is queued meanwhile waits for the next. */
  retryPending(): Promise<void> {
    this.#running ??= this.#revokeAll().finally(() => {
      this.#running = null;
    });
    return this.#running;
  }

  async #revokeAll(): Promise<void> {
    for (const id of this.#store.listPendingRevocationIds()) {
      // It stays queued, and the next pass tries again.
      await this.revoke(id).catch(() => {});
    }
  }

  async revoke(id: string): Promise<void> {
    const pending = this.#store.getPendingRevocation(id);
    if (!pending) return;
    let reply = await this.#signOut(pending.session);
    if (reply.status === 401 || reply.status === 403) {
      const session = await this.#renew(id, pending);
      if (!session) return;
      reply = await this.#signOut(session);
    }
    if (!reply.ok) return;
    const { success, revoked } = await reply.json();
    if (success === true && revoked === true) this.#store.completePendingRevocation(id);
  }

  #signOut({ accessToken }: AuthSession): Promise<Response> {
    return networkFetch(
      `${this.#store.apiBaseUrl}/api/auth/signout`,
      { method: 'POST', headers: { Authorization: `Bearer ${accessToken}` } },
      { timeoutMs: REVOCATION_TIMEOUT_MS, includesBody: true },
    );
  }

  /** The access token has run out: a new one is bought for this one purpose. */
  async #renew(
    id: string,
    { userId, session }: { userId: string; session: AuthSession },
  ): Promise<AuthSession | null> {
    const body = { refresh_token: session.refreshToken };
    const reply = await postJson(`${this.#store.apiBaseUrl}/api/auth/refresh`, body, REVOCATION_TIMEOUT_MS);
    const answer = reply.ok || reply.status === 401 || reply.status === 403 ? await reply.json() : null;
    if (!reply.ok) {
      if (answer?.code === 'refresh_token_invalid') this.#store.completePendingRevocation(id);
      return null;
    }
    const renewed = readSignInReply(answer, session.email);
    if (answer?.success !== true || renewed.user?.id !== userId || !renewed.session) return null;
    this.#store.updatePendingRevocation(id, { ...renewed.session, email: session.email });
    return this.#store.getPendingRevocation(id)?.session ?? null;
  }
}

const services = new WeakMap<AccountSessionStore, SessionRevocationService>();

export function getSessionRevocationService(store: AccountSessionStore): SessionRevocationService {
  const service = services.get(store) ?? new SessionRevocationService(store);
  services.set(store, service);
  return service;
}
