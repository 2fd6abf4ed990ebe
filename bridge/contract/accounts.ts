export interface AccountsOperations {
  /** Runs an operation on account data in the named account (null: the device's own store). */
  invoke(accountId: string | null, operation: string, args: unknown[]): unknown;
}

/** The signed-in user. */
export interface AuthUser {
  id: string;
  email: string;
  display_name: string | null;
}

export interface SessionExpiredNotice {
  userId?: string | null;
  email?: string | null;
}

export interface AuthOperations {
  getSession(): { isAuthenticated: boolean; email: string | null; user: AuthUser | null };
  /** Reads the user's profile from the cloud again; a change arrives as a changed setting. */
  refreshProfile(): void;
  /** Handed out once, for windows that opened after the session had ended. */
  takeSessionExpiredNotice(): SessionExpiredNotice | null;
}

export interface AuthEvents {
  /** The session of this account has ended on the server. */
  sessionExpired: SessionExpiredNotice;
}

export interface WorkspacesOperations {
  /** Starts telling this window, under an id of its choice, about invitations and changed access. */
  watch(subscriptionId: string): void;
  unwatch(subscriptionId: string): void;
}

export interface WorkspacesEvents {
  changed: { accountId: string | null; subscriptionId: string };
}
