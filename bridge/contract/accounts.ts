import { accountData, operation, unchecked } from './operation.ts';

/** The signed-in user. */
export interface AuthUser {
  id: string;
  email: string;
  display_name: string | null;
  avatar_url: string | null;
  profession: string | null;
  /** Known once the profile was read again after the sign-in. */
  is_edu_email?: boolean;
}

/** Why a step of the sign-in failed, where there is something to tell the user. */
export type AuthFailureCode =
  'invalid_email' | 'server_error' | 'rate_limited' | 'invalid_otp' | 'network_error' | 'recording_active';

export interface SessionExpiredNotice {
  userId?: string | null;
  email?: string | null;
}

export const authOperations = {
  getSession: operation([]).answers<{
    isAuthenticated: boolean;
    email: string | null;
    user: AuthUser | null;
  }>(),
  /** Reads the user's profile from the cloud again; a change arrives as a changed setting. */
  refreshProfile: operation([]).answers<void>(),
  /** Handed out once, for windows that opened after the session had ended. */
  takeSessionExpiredNotice: operation([]).answers<SessionExpiredNotice | null>(),
};

export interface AuthEvents {
  /** The session of this account has ended on the server. */
  sessionExpired: SessionExpiredNotice;
}

const subscriptionId = unchecked<string>();

export const workspacesOperations = accountData({
  /** Starts telling this window, under an id of its choice, about invitations and changed access. */
  watch: operation([subscriptionId]).answers<void>({ windowOnly: true }),
  unwatch: operation([subscriptionId]).answers<void>({ windowOnly: true }),
});

export interface WorkspacesEvents {
  changed: { accountId: string | null; subscriptionId: string };
}
