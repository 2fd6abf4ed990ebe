import * as v from 'valibot';
import type { AuthUser } from '#bridge/contract/accounts.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { scopedAuthStorageKey } from '../settings.ts';
import { type AuthSession, isSameSession, sessionSchema } from './records.ts';
import type { AccountSessionStore } from './session-store.ts';

/** Earlier versions kept one sign-in in the settings. */

type SessionKey = 'session' | `session::${string}`;
type UserKey = 'user' | `user::${string}`;

interface LegacySignIn {
  readonly session: AuthSession;
  readonly user: AuthUser;
}

/**
 * Moves such a sign-in to the sessions of the accounts. When anything about it is in doubt it fails, and what isn't
 * moved yet stays for the next start.
 */
export function migrateAccountAuth(store: AccountSessionStore, backendId: string): void {
  const sources: [SessionKey, UserKey][] = [
    [scopedAuthStorageKey('session', store.apiBaseUrl), scopedAuthStorageKey('user', store.apiBaseUrl)],
    ['session', 'user'],
  ];
  const found: (LegacySignIn & { keys: [SessionKey, UserKey] })[] = [];
  for (const keys of sources) {
    const [sessionKey, userKey] = keys;
    const session = settingsStorage.get('auth', sessionKey);
    if (!session) continue;
    const profile = settingsStorage.get('auth', userKey);
    if (!profile) throw new Error('Legacy authentication profile is missing');
    const signIn = readLegacyAccount(session, profile, backendId);
    const stored = store.getSession(signIn.user.id);
    if (stored && !isSameSession(stored, signIn.session)) {
      throw new Error('Legacy and encrypted sessions conflict');
    }
    const [first] = found;
    if (first && !(first.user.id === signIn.user.id && isSameSession(first.session, signIn.session))) {
      throw new Error('Legacy authentication sources conflict');
    }
    found.push({ ...signIn, keys });
  }

  for (const {
    session,
    user,
    keys: [sessionKey, userKey],
  } of found) {
    if (!store.getSession(user.id)) store.saveSession(user, session);
    const stored = store.getSession(user.id);
    if (!stored || !isSameSession(stored, session)) {
      throw new Error('Encrypted authentication verification failed');
    }
    if (store.selectedUserId === null) store.selectAccount(user.id);
    if (!settingsStorage.delete('auth', sessionKey)) throw new Error('Legacy session removal failed');
    if (!settingsStorage.delete('auth', userKey)) throw new Error('Legacy profile removal failed');
  }
}

/** Checks that session and profile belong together and to this cloud; the token's signature is the cloud's matter. */
export function readLegacyAccount(session: unknown, profile: unknown, backendId: string): LegacySignIn {
  try {
    const readSession = v.parse(sessionSchema, session);
    const user = publicUser(profile);
    const [, middle = '', ...rest] = readSession.accessToken.split('.');
    const claims = JSON.parse(Buffer.from(middle, 'base64url').toString('utf8'));
    const isOurs =
      rest.length === 1 &&
      user.id !== '' &&
      claims.sub === user.id &&
      claims.iss === `${new URL(backendId).origin}/auth/v1` &&
      user.email === readSession.email;
    if (isOurs) return { session: readSession, user };
  } catch {
    // Told below: whatever is wrong with it, the sign-in can't be trusted.
  }
  throw new Error('Legacy authentication identity or server cannot be confirmed');
}

const text = v.fallback(v.nullish(v.string(), null), null);
const profileSchema = v.object({
  id: v.string(),
  email: v.string(),
  display_name: text,
  avatar_url: text,
  profession: text,
});

/** Nothing else of an old record is kept. */
export function publicUser(profile: unknown): AuthUser {
  return v.parse(profileSchema, profile);
}
