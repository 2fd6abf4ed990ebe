import type { TextLookup } from '../texts/text-lookup.ts';

export type AuthFailureCode =
  | 'invalid_email'
  | 'server_error'
  | 'rate_limited'
  | 'invalid_otp'
  | 'network_error'
  | 'disk_full'
  | 'recording_active';

const AUTH_FAILURE_KEYS: Readonly<Record<string, string>> = {
  invalid_email: 'invalidEmailError',
  server_error: 'serverError',
  rate_limited: 'rateLimitedError',
  invalid_otp: 'otpError',
  network_error: 'networkError',
  disk_full: 'diskFullError',
  recording_active: 'recordingActiveAuthError',
} satisfies Record<AuthFailureCode, string>;

/** Why a sign-in step failed: the text of its code, else the core's own words. */
export function signInErrorText(
  step: 'send' | 'verify',
  { errorCode, error }: { errorCode?: string | undefined; error?: string | undefined },
  t: TextLookup,
): string {
  const key = AUTH_FAILURE_KEYS[errorCode ?? ''];
  if (key) return t(key);
  return error || t(step === 'send' ? 'networkError' : 'otpError');
}

/** A recording keeps its account, so neither switching nor signing out works while one runs. */
const isRecording = (message: string) => message.includes('recording_active');

export function accountSwitchErrorText(message: string, t: TextLookup): string {
  return t(isRecording(message) ? 'accounts.recordingActiveError' : 'accounts.loadError');
}

export function signOutErrorText(message: string, t: TextLookup): string {
  return t(isRecording(message) ? 'recordingActiveAuthError' : 'workspaces.failed');
}
