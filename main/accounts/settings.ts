import { createHash } from 'node:crypto';
import type { AuthUser } from '#bridge/contract/accounts.ts';
import type { NamespaceOptions } from '#main/foundation/settings/store.ts';

/**
 * `user::<cloud>` mirrors the profile of the selected account for windows. The others hold the one sign-in of earlier
 * versions, first without a cloud, later one for each.
 */
interface SignIn {
  session: object | null;
  user: AuthUser | null;
  [scopedSession: `session::${string}`]: object | null;
  [scopedUser: `user::${string}`]: AuthUser | null;
}

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    auth: SignIn;
  }
}

export const AUTH_SETTINGS: NamespaceOptions<'auth'> = {
  name: 'auth',
  // Windows hear who the user is.
  isCoreOnly: (key) => key !== 'user' && !key.startsWith('user::'),
  isSecret: (key) => key === 'session' || key.startsWith('session::'),
  defaults: { session: null, user: null },
};

/** A digest stands for the address, whose dots would be taken for parts of a setting. */
export function scopedAuthStorageKey<Base extends 'session' | 'user'>(
  base: Base,
  apiBaseUrl: string,
): `${Base}::${string}` {
  const address = apiBaseUrl.replace(/\/+$/, '');
  return `${base}::${createHash('sha256').update(address).digest('hex').slice(0, 16)}`;
}
