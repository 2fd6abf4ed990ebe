/*
 * Reads and changes the profile of an account through one cloud endpoint and carries the outcome
 * into the stored user. Requests run through requestProfile, which turns a missing session, a
 * refusal or an exception into a failure result, so callers check success instead of catching.
 * Whoever writes to the store notes account.revision first and compares it after the reply,
 * because the session may change in the meantime.
 */
import * as v from 'valibot';
import type { AuthUser } from '#bridge/contract/accounts.ts';
import {
  type NetworkFailureContext,
  reportHttpResponseFailure,
  reportNetworkException,
} from '#main/telemetry/failure-reports.ts';
import type { AccountSession } from './account-session.ts';
import { refusalText } from './sign-in-requests.ts';

export interface ProfileFailure {
  success: false;
  error: string;
}

/**
 * A missing, null or non-string value becomes null, so one odd field doesn't fail the whole
 * profile.
 */
const text = v.fallback(v.nullish(v.string(), null), null);
const profileSchema = v.object({
  display_name: text,
  avatar_url: text,
  profession: text,
  is_edu_email: v.pipe(
    v.unknown(),
    v.transform((value) => value === true),
  ),
});

export type UserProfile = v.InferOutput<typeof profileSchema>;

export type UserProfileResult = { success: true; profile: UserProfile } | ProfileFailure;
export type RefreshUserResult = { success: true; user: AuthUser } | ProfileFailure;

const PROFILE_PATH = '/api/user/me';

export function getUserProfile(account: AccountSession): Promise<UserProfileResult> {
  return requestProfile(account, 'user.profile', {}, async (reply) => ({
    success: true,
    profile: v.parse(profileSchema, await reply.json()),
  }));
}

export function setProfession(
  account: AccountSession,
  profession: string,
): Promise<{ success: true } | ProfileFailure> {
  const { revision } = account;
  const request = { method: 'PATCH', body: JSON.stringify({ profession }) };
  return requestProfile(account, 'user.set_profession', request, async () => {
    // The cloud has accepted the change by now; only the local write is dropped, and the caller
    // still gets a failure.
    if (account.revision !== revision) return { success: false, error: 'session_changed' };
    const user = account.getUser();
    if (user) account.store.updateUser({ ...user, profession });
    return { success: true };
  });
}

/** Reads the profile from the cloud into the stored one. */
export async function refreshUser(account: AccountSession): Promise<RefreshUserResult> {
  if (!account.getUser()) {
    console.log('[AuthService] refreshUser: No local user found to update');
    return { success: false, error: 'No local user data found' };
  }
  const { revision } = account;
  const read = await getUserProfile(account);
  const user = account.getUser();
  // Comes before the outcome of the read, so a request that failed while the session changed
  // reports session_changed and not its own error.
  if (account.revision !== revision || !user) return { success: false, error: 'session_changed' };
  if (!read.success) return { success: false, error: read.error || 'Failed to fetch user profile' };
  // A null from the cloud overwrites a stored value too.
  const merged = { ...user, ...read.profile };
  account.store.updateUser(merged);
  return { success: true, user: merged };
}

async function requestProfile<Result>(
  account: AccountSession,
  operation: string,
  request: { method?: string; body?: string },
  read: (reply: Response) => Promise<Result | ProfileFailure>,
): Promise<Result | ProfileFailure> {
  if (!account.getSession()) return { success: false, error: 'no_token' };
  const context: NetworkFailureContext = { operation, service: 'orvo-api' };
  try {
    const address = account.store.apiBaseUrl + PROFILE_PATH;
    const reply = await account.authenticatedFetch(address, request, { includesBody: true });
    // The await keeps a rejection of read, such as invalid JSON, inside this try; without it the
    // caller would get a rejected promise.
    if (reply.ok) return await read(reply);
    reportHttpResponseFailure(context, reply);
    return { success: false, error: await refusalText(reply) };
  } catch (error) {
    reportNetworkException(context, error);
    const message = error instanceof Error ? error.message : '';
    return { success: false, error: message || 'Network error occurred' };
  }
}
