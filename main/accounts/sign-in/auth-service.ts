import type { AuthUser } from '#bridge/contract/accounts.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import type { NetworkFetchOptions } from '#main/foundation/network/network-fetch.ts';
import { CodedError } from '#shared/coded-error.ts';
import {
  AccountSession,
  AUTH_FETCH_ERROR,
  type AuthenticatedRequest,
  type AuthRefreshResult,
  type SignOutResult,
} from './account-session.ts';
import type { AuthSession } from './records.ts';
import { AccountSessionStore, type SessionsPlace } from './session-store.ts';
import {
  type SendCodeResult,
  sendOneTimeCode,
  type VerifyCodeResult,
  verifyOneTimeCode,
} from './sign-in-requests.ts';
import {
  getUserProfile,
  type ProfileFailure,
  type RefreshUserResult,
  refreshUser,
  setProfession,
  type UserProfileResult,
} from './user-profile.ts';

/** The account that a service speaks for; absent, each call is about the account whose work is running. */
export type AuthBinding = { store: AccountSessionStore; userId: string } | { device: true };

const NO_TOKEN: ProfileFailure = { success: false, error: 'no_token' };

/**
 * The core's hold on a user's cloud session. One that is bound to an account always means that account, the device's
 * has never anybody signed in, and an unbound one resolves with every call: to the account whose work is running, else
 * to the selected one.
 */
export class AuthService {
  readonly #bound: AccountSession | null;
  readonly #isDevice: boolean;

  constructor(binding?: AuthBinding) {
    this.#bound = binding && 'store' in binding ? new AccountSession(binding.store, binding.userId) : null;
    this.#isDevice = binding !== undefined && 'device' in binding;
    console.log('[AuthService] Initialized with API base URL:', this.apiUrl);
  }

  /** Without a slash at the end. */
  get apiUrl(): string {
    return (this.#bound?.store ?? getAccountAuthServices()?.store)?.apiBaseUrl ?? '';
  }

  /** For work that must keep to its account after the call has returned. */
  currentAccount(): AuthService | null {
    if (this.#bound) return this;
    if (this.#isDevice) return null;
    const context = getAccountOperationContext();
    if (!context) return getAccountAuthServices()?.selected ?? null;
    return context.auth instanceof AuthService ? context.auth : null;
  }

  forAccount(userId: string): AuthService {
    if (this.#bound?.userId === userId) return this;
    if (this.#bound) throw new Error('Account user ID mismatch');
    if (this.#isDevice) throw new Error('Device storage has no account credentials');
    return requireAccountAuthServices().get(userId);
  }

  getSession(): AuthSession | null {
    return this.#account()?.getSession() ?? null;
  }

  isAuthenticated(): boolean {
    return this.getSession() !== null;
  }

  getEmail(): string | null {
    return this.getSession()?.email || null;
  }

  getUser(): AuthUser | null {
    return this.#account()?.getUser() ?? null;
  }

  getCurrentUserId(): string | null {
    return this.getUser()?.id ?? null;
  }

  sendOTP(email: string): Promise<SendCodeResult> {
    return sendOneTimeCode(this.apiUrl, email);
  }

  /** Unbound, it signs in whoever the code belongs to and selects that account. */
  verifyOTP(email: string, code: string): Promise<VerifyCodeResult> {
    if (this.#bound) return this.#bound.verifyOTP(email, code);
    const services = requireAccountAuthServices();
    const revision = services.beginLogin();
    return verifyOneTimeCode(this.apiUrl, email, code, (session, user) => {
      if (!services.isCurrentLogin(revision)) return 'session_changed';
      this.saveSession(session, user);
      return 'kept';
    });
  }

  acceptLogin(user: AuthUser, session: AuthSession): void {
    if (!this.#bound) throw new Error('Login requires an account-bound service');
    this.#bound.acceptLogin(user, session);
  }

  saveSession(session: AuthSession, user: AuthUser | null): void {
    if (this.#bound) this.#bound.saveSession(session, user);
    else if (user) requireAccountAuthServices().acceptLogin(user, session);
    else throw new Error('Authentication response has no user');
  }

  isTokenExpiringSoon(): boolean {
    return this.#account()?.isTokenExpiringSoon() ?? false;
  }

  /** The session is good, but could not be renewed the last time. */
  awaitsRenewal(): boolean {
    return this.#account()?.awaitsRenewal ?? false;
  }

  async refreshSession(): Promise<AuthRefreshResult> {
    const account = this.#account();
    return account
      ? account.refreshSession()
      : { success: false, error: 'no_refresh_token', failureKind: 'auth' };
  }

  clearSession(): void {
    if (!this.#bound) throw new Error('Session removal requires an account-bound service');
    this.#bound.clearSession();
  }

  async signOut(): Promise<SignOutResult> {
    const isAmbient = !this.#bound && !this.#isDevice;
    if (isAmbient && !getAccountOperationContext()) return requireAccountAuthServices().signOutSelected();
    return this.#account()?.signOut() ?? { success: true };
  }

  /** The only way to the cloud as the signed-in user; see `AccountSession`. */
  async authenticatedFetch(
    address: string | URL,
    request?: AuthenticatedRequest,
    options?: NetworkFetchOptions,
  ): Promise<Response> {
    const account = this.#account();
    if (!account) throw new CodedError('not_authenticated', AUTH_FETCH_ERROR.notAuthenticated);
    return account.authenticatedFetch(address, request, options);
  }

  async getUserProfile(): Promise<UserProfileResult> {
    const account = this.#account();
    return account ? getUserProfile(account) : NO_TOKEN;
  }

  async setProfession(profession: string): Promise<{ success: true } | ProfileFailure> {
    const account = this.#account();
    return account ? setProfession(account, profession) : NO_TOKEN;
  }

  async refreshUser(): Promise<RefreshUserResult> {
    const account = this.#account();
    return account ? refreshUser(account) : { success: false, error: 'No local user data found' };
  }

  async refreshUserIfStale(): Promise<void> {
    await this.#account()?.refreshUserIfStale();
  }

  #account(): AccountSession | null {
    const service = this.currentAccount();
    return service ? service.#bound : null;
  }
}

/** One service for every account that signed in since the start, and who is selected. */
export class AccountAuthServices {
  readonly store: AccountSessionStore;
  readonly #services = new Map<string, AuthService>();
  #loginRevision = 0;

  constructor(apiBaseUrl: string, onChange: () => void, place: SessionsPlace) {
    this.store = new AccountSessionStore(apiBaseUrl, onChange, place);
  }

  get(userId: string): AuthService {
    const service = this.#services.get(userId) ?? new AuthService({ store: this.store, userId });
    this.#services.set(userId, service);
    return service;
  }

  get selected(): AuthService | null {
    const { selectedUserId } = this.store;
    return selectedUserId === null ? null : this.get(selectedUserId);
  }

  /** Of several sign-ins under way only the latest is kept. */
  beginLogin(): number {
    this.#loginRevision += 1;
    return this.#loginRevision;
  }

  isCurrentLogin(revision: number): boolean {
    return revision === this.#loginRevision;
  }

  acceptLogin(user: AuthUser, session: AuthSession): void {
    this.get(user.id).acceptLogin(user, session);
    this.store.selectAccount(user.id);
  }

  async signOutSelected(): Promise<SignOutResult> {
    this.beginLogin();
    return this.selected?.signOut() ?? { success: true };
  }
}

let accountAuthServices: AccountAuthServices | null = null;

/** Null until the accounts have started. */
export function getAccountAuthServices(): AccountAuthServices | null {
  return accountAuthServices;
}

export function setAccountAuthServices(services: AccountAuthServices | null): void {
  accountAuthServices = services;
}

function requireAccountAuthServices(): AccountAuthServices {
  if (!accountAuthServices) throw new Error('The accounts have not started yet');
  return accountAuthServices;
}
