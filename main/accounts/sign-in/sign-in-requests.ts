/*
 * Carries the two steps of a sign-in by mailed code: one asks the cloud for the code, the other
 * trades it for a session. Both do their work inside a shared wrapper that turns a thrown error
 * into a failure result, while a reply with an error status takes a second path that reads its
 * text and picks a code for it. Nothing is stored here: the new session goes to a callback of the
 * caller, which can still turn it down.
 */
import type { AuthUser } from '#bridge/contract/accounts.ts';
import { isDiskFull } from '#main/foundation/files/disk-full.ts';
import { isLoginPage } from '#main/foundation/network/login-page.ts';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import {
  type NetworkFailureContext,
  reportHttpResponseFailure,
  reportNetworkException,
} from '#main/telemetry/failure-reports.ts';
import type { AuthFailureCode } from '#shared/accounts/account-errors.ts';
import { isValidEmailAddress } from '#shared/email-address.ts';
import { type AuthSession, readClockLead, readSignInReply } from './records.ts';

export interface SignInFailure {
  success: false;
  error: string;
  /**
   * Absent when no known case fits, so `error` alone has to tell what happened, as with
   * `session_changed`.
   */
  errorCode?: AuthFailureCode;
}

export type SendCodeResult = { success: true } | SignInFailure;
export type VerifyCodeResult = { success: true; session: AuthSession; user: AuthUser } | SignInFailure;

type Step = 'send_otp' | 'verify_otp';

/** Asks the cloud to mail a one-time code. */
export async function sendOneTimeCode(apiUrl: string, email: string): Promise<SendCodeResult> {
  const address = email.trim();
  if (!isValidEmailAddress(address)) {
    return { success: false, error: 'invalid_email', errorCode: 'invalid_email' };
  }
  return takeStep('send_otp', async () => {
    const url = `${apiUrl}/api/auth/signin`;
    console.log('[AuthService] Sending a sign-in code:', url);
    const reply = await postJson(url, { email: address });
    if (!reply.ok) return refusal('send_otp', reply);
    // The content isn't used, but a reply that is no JSON throws here and so ends as
    // `network_error` instead of passing for a sent code.
    await reply.json();
    return { success: true };
  });
}

/** What `keep` does with the new session is part of the step: its refusal is the step's. */
export async function verifyOneTimeCode(
  apiUrl: string,
  email: string,
  code: string,
  keep: (session: AuthSession, user: AuthUser | null) => 'kept' | 'session_changed',
): Promise<VerifyCodeResult> {
  return takeStep('verify_otp', async () => {
    const url = `${apiUrl}/api/auth/verify`;
    console.log('[AuthService] Verifying a sign-in code:', url, { codeLength: code.length });
    const reply = await postJson(url, { email, token: code, platform: platformName() });
    if (!reply.ok) return refusal('verify_otp', reply);
    // With a clock 3600 seconds ahead, an `expires_at` of 10000 is kept as 13600, so it can be
    // compared with local time.
    const { session, user } = readSignInReply(await reply.json(), email, readClockLead(reply));
    if (!session) return { success: false, error: 'No session returned' };
    console.log('[AuthService] Signed in:', {
      hasEmail: session.email !== '',
      expiresAt: session.expiresAt,
      tokenLength: session.accessToken.length,
    });
    // Called inside the step, so that a full disk while storing the session comes back as
    // `disk_full` and not as an exception.
    if (keep(session, user) === 'session_changed') return { success: false, error: 'session_changed' };
    return { success: true, session, user: user as AuthUser };
  });
}

export function postJson(url: string, body: unknown, timeoutMs?: number): Promise<Response> {
  return networkFetch(
    url,
    { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) },
    { includesBody: true, ...(timeoutMs !== undefined && { timeoutMs }) },
  );
}

/** The cloud knows these two; everything that isn't Windows counts as the other. */
export const platformName = () => (process.platform === 'win32' ? 'windows' : 'macos');

/** What a refused reply says of itself. */
export async function refusalText(reply: Response): Promise<string> {
  // A body that is no JSON counts as none, and the status line stands in, such as "HTTP 502: Bad
  // Gateway".
  const body = (await reply.json().catch(() => null)) as { error?: unknown } | null;
  if (typeof body?.error === 'string' && body.error !== '') return body.error;
  return `HTTP ${reply.status}: ${reply.statusText}`;
}

/** A sign-in step never throws: whatever goes wrong on the way is its result. */
async function takeStep<Result>(
  step: Step,
  work: () => Promise<Result | SignInFailure>,
): Promise<Result | SignInFailure> {
  try {
    // Without `await` here a rejected promise would leave the function past the `catch`.
    return await work();
  } catch (error) {
    const message = error instanceof Error ? error.message : '';
    // Tested first because a full disk is no network fault and must not be reported as one;
    // everything else thrown becomes `network_error`.
    if (isDiskFull(error)) {
      console.error('[AuthService] The session could not be stored:', error);
      return { success: false, errorCode: 'disk_full', error: message };
    }
    reportNetworkException(contextOf(step), error);
    return { success: false, errorCode: 'network_error', error: message || 'Network error occurred' };
  }
}

async function refusal(step: Step, reply: Response): Promise<SignInFailure> {
  reportHttpResponseFailure(contextOf(step), reply);
  const error = await refusalText(reply);
  // A login page answers in place of the cloud, so its status says nothing about the code: a 403
  // from one would otherwise read as `invalid_otp`.
  const errorCode = isLoginPage(reply) ? 'network_error' : getAuthFailureCode(step, reply.status, error);
  return { success: false, error, ...(errorCode && { errorCode }) };
}

const contextOf = (step: Step): NetworkFailureContext => ({
  operation: `auth.${step}`,
  service: 'orvo-api',
});

/**
 * The order decides: a 503 is `server_error` whatever its text, and a 400 that speaks of "security
 * purposes" is `rate_limited` before the step can make it `invalid_otp`.
 */
function getAuthFailureCode(step: Step, status: number, error: string): AuthFailureCode | undefined {
  const text = error.toLowerCase();
  if (status >= 500) return 'server_error';
  if (status === 429 || text.includes('request this after') || text.includes('security purposes')) {
    return 'rate_limited';
  }
  if (step === 'send_otp') return text.includes('email') ? 'invalid_email' : undefined;
  return [400, 401, 403].includes(status) ? 'invalid_otp' : undefined;
}
