/*
 * Plays the cloud's accounts in memory: a mailed code buys a session, whose access token opens the
 * routes wrapped in `asUser` and whose refresh token buys the next pair. The routes and the
 * returned `CloudAccounts` share the same users, codes and sessions, so a test sees at once what
 * the program did and can age or end a session under it. Sessions hold the user objects
 * themselves, which are changed in place and not replaced.
 */
import { randomInt, randomUUID } from 'node:crypto';
import type { ServiceServer } from './server.ts';

/**
 * The names are those of the JSON, since `GET /api/user/me` sends the object as it stands.
 */
export interface CloudUser {
  id: string;
  email: string;
  display_name: string | null;
  avatar_url: string | null;
  profession: string | null;
  is_edu_email: boolean;
}

type UserRoute = (
  user: CloudUser,
  request: Request,
  parameters: Readonly<Record<string, string | undefined>>,
) => Response | Promise<Response>;

export interface CloudAccounts {
  /** By address. Whoever asks for a code has an account from then on. */
  readonly users: ReadonlyMap<string, CloudUser>;
  /** Adds or changes an account. */
  addUser(email: string, details?: Partial<CloudUser>): CloudUser;
  /** The code in the latest mail to this address. */
  codeFor(email: string): string | undefined;
  /**
   * Called once the code is stored and before the sign-in request is answered. It is looked up at
   * each mail, so a test can set it late.
   */
  onMail: ((email: string, code: string) => void) | undefined;
  /** Signs a user in without the mail, for tests that are about something else. */
  signIn(email: string): SignInAnswer;
  /** `server.on('GET', '/api/notes/:id', accounts.asUser((user, request, { id }) => …))`; others get a 401. */
  asUser(
    route: UserRoute,
  ): (
    request: Request,
    parameters: Readonly<Record<string, string | undefined>>,
  ) => Response | Promise<Response>;
  /** Whose access token a request carries, if it is still good. */
  userOf(request: Request): CloudUser | undefined;
  /** The access tokens of the user have run out; a refresh still buys new ones. */
  expireTokens(email: string): void;
  /** The cloud ends every session of the user. */
  endSessions(email: string): void;
  /** How many sessions of the user the cloud still accepts. */
  sessionsOf(email: string): number;
  /** How long new access tokens last; an hour at first. */
  tokenSeconds: number;
  readonly milestones: Record<string, unknown>[];
}

export interface SignInAnswer {
  success: true;
  session: { access_token: string; refresh_token: string; expires_at: number };
  user: Omit<CloudUser, 'is_edu_email'>;
}

/**
 * One sign-in. A user may have several at once, each with a pair of tokens of its own, of which
 * only the latest counts.
 */
interface Session {
  readonly user: CloudUser;
  accessToken: string;
  refreshToken: string;
}

/** Sign-in by mailed code, sessions with refresh tokens that count once, the user's profile, marketing milestones. */
export function addAccountRoutes(server: ServiceServer): CloudAccounts {
  const users = new Map<string, CloudUser>();
  const codes = new Map<string, string>();
  const sessions = new Set<Session>();
  const milestones: Record<string, unknown>[] = [];

  function addUser(email: string, details: Partial<CloudUser> = {}): CloudUser {
    const known = users.get(email);
    const fresh = { display_name: null, avatar_url: null, profession: null, is_edu_email: false };
    // A known user keeps the id and the very object, so open sessions see the change. The empty
    // defaults go only to a new one.
    const user = Object.assign(known ?? { id: randomUUID(), email, ...fresh }, details);
    users.set(email, user);
    return user;
  }

  // Replaces both tokens of the session, so the pair given out before is refused from here on.
  // `tokenSeconds` is read at each call: with 3600, a token made at second 1000 names 4600 as its
  // end.
  function answer(session: Session): SignInAnswer {
    const { is_edu_email: _, ...user } = session.user;
    const expiresAt = Math.floor(Date.now() / 1000) + accounts.tokenSeconds;
    const claims = { sub: user.id, iss: `${server.url}/auth/v1`, exp: expiresAt, jti: randomUUID() };
    // Shaped like a JWT, three base64url parts with dots between, so a client can read `exp` from
    // it. `sessionOf` compares the whole text and reads no claim; the random `jti` keeps two
    // tokens of the same second apart.
    session.accessToken = [{ alg: 'none' }, claims, 'signature']
      .map((part) => Buffer.from(JSON.stringify(part)).toString('base64url'))
      .join('.');
    session.refreshToken = randomUUID();
    const { accessToken: access_token, refreshToken: refresh_token } = session;
    return { success: true, session: { access_token, refresh_token, expires_at: expiresAt }, user };
  }

  function signIn(email: string): SignInAnswer {
    const session = { user: addUser(email), accessToken: '', refreshToken: '' };
    sessions.add(session);
    return answer(session);
  }

  function sessionOf(request: Request): Session | undefined {
    // Without the header this is undefined, which equals no session's token, so the request counts
    // as nobody's.
    const token = request.headers.get('authorization')?.replace(/^Bearer /, '');
    return [...sessions].find(({ accessToken }) => accessToken === token);
  }

  const sessionsOf = (email: string) => [...sessions].filter(({ user }) => user.email === email);

  const accounts: CloudAccounts = {
    users,
    addUser,
    codeFor: (email) => codes.get(email),
    onMail: undefined,
    signIn,
    asUser: (route) => (request, parameters) => {
      const session = sessionOf(request);
      return session ? route(session.user, request, parameters) : refuse(401, 'Unauthorized');
    },
    userOf: (request) => sessionOf(request)?.user,
    expireTokens(email) {
      // Nobody holds the new value, so the old token gets a 401, while the untouched refresh token
      // still finds the session.
      for (const session of sessionsOf(email)) session.accessToken = randomUUID();
    },
    endSessions(email) {
      for (const session of sessionsOf(email)) sessions.delete(session);
    },
    sessionsOf: (email) => sessionsOf(email).length,
    tokenSeconds: 3600,
    milestones,
  };

  server.on('POST', '/api/auth/signin', async (request) => {
    const { email } = await request.json();
    if (typeof email !== 'string' || !email.includes('@')) return refuse(400, 'Invalid email address');
    addUser(email);
    // `randomInt` leaves out its upper bound, so 999999 is the highest code; 42 becomes "000042".
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    codes.set(email, code);
    accounts.onMail?.(email, code);
    return Response.json({ success: true });
  });

  server.on('POST', '/api/auth/verify', async (request) => {
    const { email, token, platform } = await request.json();
    // Comes before the look at the code, so a request refused here doesn't use the code up.
    if (platform !== 'macos' && platform !== 'windows') return refuse(422, 'Unknown platform');
    if (codes.get(email) !== token) return refuse(401, 'Token has expired or is invalid');
    codes.delete(email);
    return Response.json(signIn(email));
  });

  server.on('POST', '/api/auth/refresh', async (request) => {
    const { refresh_token } = await request.json();
    // A refresh keeps the session and changes its tokens, so `sessionsOf` counts the same as
    // before.
    const session = [...sessions].find(({ refreshToken }) => refreshToken === refresh_token);
    return session
      ? Response.json(answer(session))
      : refuse(401, 'Invalid refresh token', 'refresh_token_invalid');
  });

  server.on('POST', '/api/auth/signout', (request) => {
    const session = sessionOf(request);
    if (!session) return refuse(401, 'Unauthorized');
    // Ends this session alone; others of the same user go on.
    sessions.delete(session);
    return Response.json({ success: true, revoked: true });
  });

  server.on(
    'GET',
    '/api/user/me',
    accounts.asUser((user) => Response.json(user)),
  );
  server.on(
    'PATCH',
    '/api/user/me',
    accounts.asUser(async (user, request) => {
      const { profession } = await request.json();
      return Response.json(Object.assign(user, { profession }));
    }),
  );
  server.on(
    'POST',
    '/api/analytics/milestones',
    accounts.asUser(async (user, request) => {
      const milestone = await request.json();
      if (milestone.user_id !== user.id) return refuse(403, 'Forbidden');
      milestones.push(milestone);
      return Response.json({ ok: true });
    }),
  );
  return accounts;
}

/**
 * JSON leaves out an undefined `code`, so the field is there only when the caller names one.
 */
const refuse = (status: number, error: string, code?: string) =>
  Response.json({ success: false, error, code }, { status });
