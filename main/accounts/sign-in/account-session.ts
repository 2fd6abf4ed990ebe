import type { AuthUser, SessionExpiredNotice } from '#bridge/contract/accounts.ts';
import { type NetworkFetchOptions, networkFetch } from '#main/foundation/network/network-fetch.ts';
import {
  isOrvoApiResponse,
  type NetworkFailureContext,
  reportHttpResponseFailure,
  reportNetworkException,
} from '#main/telemetry/failure-reports.ts';
import { CodedError } from '#shared/coded-error.ts';
import { Emitter } from '#shared/emitter.ts';
import { EXPIRING_SOON_SECONDS, USER_REFRESH_STALE_MS } from '../constants.ts';
import { type AuthSession, readClockLead, readSignInReply } from './records.ts';
import { getSessionRevocationService } from './session-revocation.ts';
import type { AccountSessionStore } from './session-store.ts';
import { postJson, refusalText, type VerifyCodeResult, verifyOneTimeCode } from './sign-in-requests.ts';
import { refreshUser } from './user-profile.ts';

export type AuthRefreshResult =
  | { success: true; session: AuthSession }
  | {
      success: false;
      error: string;
      /** Only "auth" asks the user to sign in again. */
      failureKind?: 'auth' | 'server' | 'network';
      isAuthError?: boolean;
    };

export interface SignOutResult {
  success: true;
  /** The cloud has not confirmed it yet and is asked again. */
  serverRevocationPending?: true;
}

/** A request that may be sent a second time, so its body can't be a stream. */
export type AuthenticatedRequest = Omit<RequestInit, 'body'> & {
  body?: Exclude<BodyInit, ReadableStream> | null;
};

/** What such a request fails with; the codes tell them apart. */
export const AUTH_FETCH_ERROR = {
  /** There is no session to send. */
  notAuthenticated: 'Not signed in',
  /** The session changed or ended while the request was out. */
  sessionExpired: 'The session ended before the request did',
} as const;

export const authSessionEvents = new Emitter<{ expired: SessionExpiredNotice }>();

const SESSION_CHANGED = { success: false, error: 'session_changed' } as const;
const REFRESH: NetworkFailureContext = { operation: 'auth.refresh', service: 'orvo-api' };

/**
 * The cloud session of one account. Its revision counts the sign-ins, sign-outs and ends of the session: whoever
 * waited for the network compares it before storing or handing out anything.
 */
export class AccountSession {
  readonly store: AccountSessionStore;
  readonly userId: string;
  #revision = 0;
  #refresh: { readonly revision: number; readonly result: Promise<AuthRefreshResult> } | null = null;
  #userRefreshedAt = 0;
  #awaitsRenewal = false;

  constructor(store: AccountSessionStore, userId: string) {
    if (userId.trim() === '') throw new Error('Account user ID is required');
    this.store = store;
    this.userId = userId;
  }

  get revision(): number {
    return this.#revision;
  }

  /**
   * The last refresh failed for a passing reason. A service that refuses the old access token meanwhile says nothing of
   * the session.
   */
  get awaitsRenewal(): boolean {
    return this.#awaitsRenewal;
  }

  getSession(): AuthSession | null {
    return this.store.getSession(this.userId);
  }

  getUser(): AuthUser | null {
    return this.getSession() && this.store.getUser(this.userId);
  }

  saveSession(session: AuthSession, user: AuthUser | null): void {
    this.store.saveSession(this.#requireOwn(user), session);
  }

  #requireOwn(user: AuthUser | null): AuthUser {
    if (user?.id === this.userId) return user;
    throw new Error('Authentication response does not match the requested account');
  }

  acceptLogin(user: AuthUser, session: AuthSession): void {
    this.saveSession(session, user);
    this.#changeSession();
  }

  /** Signs in to this very account. */
  verifyOTP(email: string, code: string): Promise<VerifyCodeResult> {
    const revision = this.#changeSession();
    return verifyOneTimeCode(this.store.apiBaseUrl, email, code, (session, user) => {
      if (revision !== this.#revision) return 'session_changed';
      this.saveSession(session, user);
      return 'kept';
    });
  }

  isTokenExpiringSoon(): boolean {
    const expiresAt = this.getSession()?.expiresAt ?? 0;
    return expiresAt !== 0 && expiresAt - Date.now() / 1000 < EXPIRING_SOON_SECONDS;
  }

  /** One request at a time; whoever asks meanwhile shares its result. */
  async refreshSession(): Promise<AuthRefreshResult> {
    if (this.#refresh?.revision === this.#revision) {
      console.log('[AuthService] Token refresh already in progress, waiting...');
      return this.#refresh.result;
    }
    const refreshToken = this.getSession()?.refreshToken;
    if (!refreshToken) return { success: false, error: 'no_refresh_token', failureKind: 'auth' };
    const refresh = { revision: this.#revision, result: this.#requestRefresh(refreshToken) };
    this.#refresh = refresh;
    try {
      const result = await refresh.result;
      const { failureKind } = result.success ? {} : result;
      this.#awaitsRenewal = failureKind === 'server' || failureKind === 'network';
      return result;
    } finally {
      if (this.#refresh === refresh) this.#refresh = null;
    }
  }

  async #requestRefresh(refreshToken: string): Promise<AuthRefreshResult> {
    const revision = this.#revision;
    const isCurrent = () => revision === this.#revision && this.getSession()?.refreshToken === refreshToken;
    try {
      const reply = await postJson(`${this.store.apiBaseUrl}/api/auth/refresh`, {
        refresh_token: refreshToken,
      });
      if (!reply.ok) {
        const error = await refusalText(reply);
        return isCurrent() ? this.#refuseRefresh(reply, error) : SESSION_CHANGED;
      }
      const email = this.getSession()?.email ?? '';
      const { session, user } = readSignInReply(await reply.json(), email, readClockLead(reply));
      if (!isCurrent()) return SESSION_CHANGED;
      if (!session) {
        return { success: false, error: 'No session returned from refresh', failureKind: 'server' };
      }
      this.store.renewSession(this.#requireOwn(user ?? this.getUser()), session);
      return { success: true, session };
    } catch (error) {
      reportNetworkException(REFRESH, error);
      const message = error instanceof Error ? error.message : '';
      return {
        success: false,
        error: message || 'Network error during refresh',
        failureKind: 'network',
        isAuthError: false,
      };
    }
  }

  #refuseRefresh(reply: Response, error: string): AuthRefreshResult {
    const { status } = reply;
    // A proxy or a hotel's login page says 401 and 403 too, and knows nothing of the session.
    const isAuthError = (status === 401 || status === 403) && isOrvoApiResponse(reply);
    reportHttpResponseFailure(REFRESH, reply);
    console.warn('[AuthService] Token refresh failed:', { status, isAuthError });
    if (isAuthError) this.clearSession();
    const isServerError = status === 404 || status >= 500;
    return {
      success: false,
      error: status === 404 ? 'refresh_not_supported' : error,
      failureKind: isAuthError ? 'auth' : isServerError ? 'server' : 'network',
      isAuthError,
    };
  }

  /** Because the cloud has refused the session. */
  clearSession(): void {
    this.#changeSession();
    const email = this.getSession()?.email ?? null;
    this.store.clearSession(this.userId);
    authSessionEvents.emit('expired', { userId: this.userId, email });
  }

  /** Takes effect here at once; the cloud confirms it now or later. */
  async signOut(): Promise<SignOutResult> {
    const revocation = this.store.queueSignOut(this.userId);
    this.#changeSession();
    if (revocation === null) return { success: true };
    await getSessionRevocationService(this.store).retryPending();
    const isPending = this.store.listPendingRevocationIds().includes(revocation);
    return { success: true, ...(isPending && { serverRevocationPending: true }) };
  }

  /**
   * A request to the cloud as this user. It throws one of `AUTH_FETCH_ERROR` or what the network throws, and never
   * because of a status: that is the caller's.
   */
  async authenticatedFetch(
    address: string | URL,
    request: AuthenticatedRequest = {},
    options: NetworkFetchOptions = {},
  ): Promise<Response> {
    if (!this.getSession()) throw new CodedError('not_authenticated', AUTH_FETCH_ERROR.notAuthenticated);
    const revision = this.#revision;
    /** An answer to one session is never handed to another. */
    const requireSession = (): AuthSession => {
      const session = revision === this.#revision ? this.getSession() : null;
      if (!session) throw new CodedError('session_expired', AUTH_FETCH_ERROR.sessionExpired);
      return session;
    };

    if (this.isTokenExpiringSoon()) {
      console.log('[AuthService] Token expiring soon, refreshing proactively...');
      await this.refreshSession();
    }
    const headers = new Headers(request.headers);
    if (!(request.body instanceof FormData) && !headers.has('Content-Type')) {
      headers.set('Content-Type', 'application/json');
    }
    const send = ({ accessToken }: AuthSession) => {
      headers.set('Authorization', `Bearer ${accessToken}`);
      return networkFetch(address, { ...request, headers }, options);
    };

    let reply = await send(requireSession());
    requireSession();
    if (reply.status === 401) {
      console.log('[AuthService] Got 401, attempting token refresh...');
      const refresh = await this.refreshSession();
      requireSession();
      if (refresh.success) {
        await reply.body?.cancel();
        reply = await send(refresh.session);
      } else {
        console.log('[AuthService] Token refresh failed, user needs to re-login');
      }
    }
    requireSession();
    return reply;
  }

  /** For moments that come often, such as a window getting the focus. */
  async refreshUserIfStale(): Promise<void> {
    if (!this.getSession() || Date.now() - this.#userRefreshedAt < USER_REFRESH_STALE_MS) return;
    this.#userRefreshedAt = Date.now();
    await refreshUser(this);
  }

  #changeSession(): number {
    this.#userRefreshedAt = 0;
    this.#awaitsRenewal = false;
    this.#revision += 1;
    return this.#revision;
  }
}
