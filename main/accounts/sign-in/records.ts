import * as v from 'valibot';
import type { AuthUser } from '#bridge/contract/accounts.ts';

/** What signs the requests of one account. Windows and logs never see it. */
export interface AuthSession {
  accessToken: string;
  refreshToken: string;
  /**
   * When the access token runs out by this computer's clock, in seconds since 1970. The session outlives it: a refresh
   * buys a new one.
   */
  expiresAt: number;
  email: string;
}

const token = v.pipe(v.string(), v.nonEmpty());
const seconds = v.pipe(v.number(), v.finite());

export const sessionSchema = v.object({
  accessToken: token,
  refreshToken: token,
  expiresAt: seconds,
  email: v.string(),
}) satisfies v.GenericSchema<AuthSession>;

const text = v.fallback(v.nullable(v.string()), null);
const userReply = v.object({
  id: v.pipe(v.string(), v.regex(/\S/)),
  email: v.fallback(v.string(), ''),
  display_name: v.optional(text, null),
  avatar_url: v.optional(text, null),
  profession: v.optional(text, null),
});
const sessionReply = v.object({ access_token: token, refresh_token: token, expires_at: seconds });

export interface SignInReply {
  session: AuthSession | null;
  user: AuthUser | null;
}

/** A reply takes its time, and clocks of computers that keep none are off by hours. */
const CLOCK_TOLERANCE_SECONDS = 60;

/** How far this computer's clock is ahead of the cloud's. */
export function readClockLead({ headers }: Response): number {
  const seconds = Math.round((Date.now() - Date.parse(headers.get('date') ?? '')) / 1000);
  return Math.abs(seconds) > CLOCK_TOLERANCE_SECONDS ? seconds : 0;
}

/**
 * The answer to a sign-in or a refresh. A session that lacks a token or its end is none: once stored it could neither
 * be used nor renewed. The address given stands in for one that the reply leaves out.
 */
export function readSignInReply(reply: unknown, email: string, clockLeadSeconds = 0): SignInReply {
  const { session, user } = (reply ?? {}) as { session?: unknown; user?: unknown };
  const sessionResult = v.safeParse(sessionReply, session);
  const userResult = v.safeParse(userReply, user);
  const signedIn = userResult.success
    ? { ...userResult.output, email: userResult.output.email || email }
    : null;
  if (!sessionResult.success) return { session: null, user: signedIn };
  const { access_token, refresh_token, expires_at } = sessionResult.output;
  return {
    session: {
      accessToken: access_token,
      refreshToken: refresh_token,
      expiresAt: expires_at + clockLeadSeconds,
      email: signedIn?.email ?? email,
    },
    user: signedIn,
  };
}

export function isSameSession(one: AuthSession, other: AuthSession): boolean {
  return (
    one.accessToken === other.accessToken &&
    one.refreshToken === other.refreshToken &&
    one.expiresAt === other.expiresAt &&
    one.email === other.email
  );
}
