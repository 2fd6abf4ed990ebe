import * as v from 'valibot';
import type { AuthFailureCode } from '#shared/accounts/account-errors.ts';
import type { FailureAnswer } from '#shared/coded-error.ts';
import { named, operation, programDomain } from './operation.ts';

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

export interface SessionExpiredNotice {
  userId?: string | null;
  email?: string | null;
}

/** Errors are the service's own words; `errorCode` is there where Orvo has better ones. */
export interface SignInStepFailure {
  success: false;
  error: string;
  errorCode?: AuthFailureCode;
}

interface Failure {
  success: false;
  error: string;
}

const email = named('email', v.string());

export const auth = programDomain<AuthEvents>().operations({
  /** Mails a six-digit code. */
  sendCode: operation([email]).answers<{ success: true } | SignInStepFailure>({ insideOnly: true }),
  verifyCode: operation([email, v.string()]).answers<{ success: true; user: AuthUser } | SignInStepFailure>({
    insideOnly: true,
  }),
  /** Of the selected account unless one is named. `serverRevocationPending`: the cloud will hear of it later. */
  signOut: operation([named('accountId', v.optional(v.pipe(v.string(), v.nonEmpty())))]).answers<
    { success: true; serverRevocationPending?: true } | FailureAnswer
  >(),
  getSession: operation([]).answers<{
    isAuthenticated: boolean;
    email: string | null;
    user: AuthUser | null;
  }>(),
  /** Renews a session that is about to run out. */
  renewSessionIfNeeded: operation([]).answers<
    { success: true } | (Failure & { failureKind?: 'auth' | 'server' | 'network'; isAuthError?: boolean })
  >(),
  /** Reads the user's profile from the cloud again; a change arrives as a changed setting. */
  refreshProfile: operation([]).answers<{ success: true; user: AuthUser } | Failure>(),
  getProfile: operation([]).answers<{ success: true; profile: Omit<AuthUser, 'id' | 'email'> } | Failure>(),
  setProfession: operation([named('profession', v.string())]).answers<{ success: true } | Failure>(),
  /** In the browser. */
  openIntegrationsPage: operation([]).answers<void>({ insideOnly: true }),
  /** Handed out once, for windows that opened after the session had ended. */
  takeSessionExpiredNotice: operation([]).answers<SessionExpiredNotice | null>({ windowOnly: true }),
});

export interface AuthEvents {
  /** The session of this account has ended on the server. */
  sessionExpired: SessionExpiredNotice;
}

/** An account that has signed in on this device before. */
export interface AccountSummary {
  id: string;
  email: string;
  displayName: string | null;
  hasSession: boolean;
  /** It is signed in, but its notes could not be opened. */
  isUnopened?: true;
  /** Its notes were removed from this device after it had signed out. */
  isRemoved?: true;
}

export interface AccountList {
  accounts: AccountSummary[];
  /** Whose notes are on screen; null is the device. */
  selectedAccountId: string | null;
  /** Accounts whose session ended by itself and that still have notes here; null where nobody knows whose they are. */
  signedOutStores: { email: string | null }[];
}

const id = v.pipe(v.string(), v.nonEmpty());
/** Null is the device. */
const account = v.nullable(id);

/** A note or a folder, with all that belongs to it, on its way into another account. */
const transferSelection = v.strictObject({
  /** Chosen by the caller: the same one again means the same move. */
  requestId: id,
  sourceAccountId: account,
  targetAccountId: account,
  sourceKind: v.picklist(['note', 'folder']),
  sourceId: id,
  /** A team space of the target account, or null for its personal notes. */
  targetSpaceId: v.nullable(id),
});
export type AccountTransferSelection = v.InferOutput<typeof transferSelection>;

export type AccountTransferState =
  | 'prepared'
  | 'copying'
  | 'verifying'
  | 'removing_source'
  /** The last two are final. */
  | 'completed'
  | 'cancelled';

export interface AccountTransferStatus extends AccountTransferSelection {
  id: string;
  state: AccountTransferState;
  /** It stays where it was until the cloud has all of it. */
  requiresRemoteConfirmation: boolean;
  lastError: string | null;
  /** Those whose files aren't on this device, with the error `transfer_attachment_missing`. */
  missingAttachmentNoteIds: string[];
  cancellationRequested: boolean;
  /** The note or folder in its new place. */
  targetId: string;
}

export const accounts = programDomain<AccountsEvents>().operations({
  list: operation([]).answers<AccountList>(),
  /** Shows the notes of an account, or of the device itself. */
  select: operation([account]).answers<void>(),
  /**
   * Moves what an account that has signed out left on this device into the system's trash. Asks the user first; false is a
   * no. Refused while something of it may be nowhere else.
   */
  removeLocalData: operation([id]).answers<boolean>({ windowOnly: true }),

  /** Begins a move. The core goes on with it by itself, also after a restart. */
  transferPrepare: operation([transferSelection]).answers<AccountTransferStatus>(),
  /** The notes that keep it from beginning: their files aren't on this device yet, or never get into the cloud. */
  transferObstacles: operation([transferSelection]).answers<string[]>(),
  /** Answers once the move has ended, failed, or waits for the cloud. */
  transferResume: operation([account, id]).answers<AccountTransferStatus>(),
  /** Those out of the account that have not ended. */
  transferPending: operation([account]).answers<AccountTransferStatus[]>(),
  /** Takes back what was copied, unless it is to stay. */
  transferCancel: operation([account, id, v.optional(v.boolean())]).answers<AccountTransferStatus>(),
});

export interface AccountsEvents {
  transferChanged: AccountTransferStatus;
  /** Somebody signed in or out, a profile changed, or other notes are on screen now: then it says whose. */
  changed: { selectedAccountId?: string | null };
}
