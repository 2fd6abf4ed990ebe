export interface AccountsOperations {
  /** Runs an operation on account data in the named account (null: the device's own store). */
  invoke(accountId: string | null, operation: string, args: unknown[]): unknown;
}

export interface AuthEvents {
  /** The session of this account has ended on the server. */
  sessionExpired: { userId?: string | null; email?: string | null };
}

export interface WorkspacesOperations {
  /** Starts telling this window, under an id of its choice, about invitations and changed access. */
  watch(subscriptionId: string): void;
  unwatch(subscriptionId: string): void;
}

export interface WorkspacesEvents {
  changed: { accountId: string | null; subscriptionId: string };
}
