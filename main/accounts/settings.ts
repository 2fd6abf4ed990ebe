import type { NamespaceOptions } from '#main/foundation/settings/store.ts';

interface SignedInUser {
  id: string;
  email?: string;
}

/** One session a server: `session::<server>`, and whose it is: `user::<server>`. */
interface SignIn {
  session: object | null;
  user: SignedInUser | null;
  [scopedSession: `session::${string}`]: object | null;
  [scopedUser: `user::${string}`]: SignedInUser | null;
}

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    auth: SignIn;
  }
}

export const AUTH_SETTINGS: NamespaceOptions<'auth'> = {
  name: 'auth',
  isSecret: (key) => key === 'session' || key.startsWith('session::'),
  defaults: { session: null, user: null },
};
