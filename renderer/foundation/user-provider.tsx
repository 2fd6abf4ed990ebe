/*
 * Holds who is signed in and whether the sign-in form is asked for, and shares both through a
 * context. At mount the session is read, then the profile is refreshed; from then on changes of
 * the stored user and notices of an expired session keep the state current. An expired session
 * clears the user and asks for the form with a notice. The form's success callback waits in a ref
 * until the sign-in succeeds or the form is closed.
 */
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { api } from '#bridge/client/window.ts';
import type { AuthUser, SessionExpiredNotice } from '#bridge/contract/accounts.ts';

/** Why the sign-in form opens. */
export type LoginNotice = { kind: 'sessionExpired'; email: string | null } | { kind: 'signedOutStores' };

export interface UserContext {
  user: AuthUser | null;
  /** Until the first answer about the session. */
  isLoading: boolean;
  setUser(user: AuthUser | null): void;
  refreshUser(): Promise<void>;
  clearUser(): void;
  requestLoginForm: boolean;
  loginNotice: LoginNotice | null;
  /** `onSuccess` runs once after a sign-in; closing the form drops it. */
  openLoginForm(onSuccess?: () => void, notice?: LoginNotice): void;
  closeLoginForm(): void;
  onLoginFormSuccess(): void;
}

const Context = createContext<UserContext | undefined>(undefined);

export function useUser(): UserContext {
  const context = useContext(Context);
  if (!context) throw new Error('useUser must be used within a UserProvider');
  return context;
}

const SCOPE_SEPARATOR = '::';

export function matchesAuthStorageKey(key: string, baseKey: string): boolean {
  // For 'user' both 'user' and 'user::x' match, but 'username' doesn't, since the separator has to
  // follow.
  return key === baseKey || key.startsWith(baseKey + SCOPE_SEPARATOR);
}

export function UserProvider({ children }: { children: ReactNode }) {
  const [user, setUser] = useState<AuthUser | null>(null);
  const [isLoading, setIsLoading] = useState(true);
  const [requestLoginForm, setRequestLoginForm] = useState(false);
  const [loginNotice, setLoginNotice] = useState<LoginNotice | null>(null);
  const onSuccess = useRef<(() => void) | undefined>(undefined);
  const heldUser = useRef(user);
  // The listeners below are added once, so they would otherwise see only the user of the first
  // drawing.
  heldUser.current = user;

  const readSession = useCallback(async () => {
    try {
      const session = await api.auth.getSession();
      setUser(session.isAuthenticated ? session.user : null);
    } catch (error) {
      console.error('[UserContext] Could not read the session:', error);
      // A session that can't be read counts as signed out, and loading ends all the same.
      setUser(null);
    } finally {
      setIsLoading(false);
    }
  }, []);

  const refreshUser = useCallback(async () => {
    await api.auth
      .refreshProfile()
      .catch((error) => console.error('[UserContext] Failed to refresh user from server:', error));
    // Runs also when the refresh has failed, since that is caught above; the user is then what the
    // session still says.
    await readSession();
  }, [readSession]);

  useEffect(() => {
    const expire = ({ userId, email }: SessionExpiredNotice) => {
      const held = heldUser.current;
      // A notice about another account leaves the present user alone. One without a userId is
      // taken to be about whoever is signed in.
      if (userId && held && held.id !== userId) return;
      console.info('[UserContext] Session expired, clearing user state');
      // Without an address in the notice the held user's is used, so this is worked out from held,
      // not from the cleared state.
      setLoginNotice({ kind: 'sessionExpired', email: email ?? held?.email ?? null });
      setRequestLoginForm(true);
      setUser(null);
    };
    // The core keeps the notice for a window that opened too late to hear it, until one has taken it.
    const takePendingNotice = () =>
      api.auth
        .takeSessionExpiredNotice()
        .then((notice) => notice && expire(notice))
        .catch(() => {});

    // The session comes first, so the user is shown without waiting for the profile; a failed
    // refresh is only logged.
    void readSession().then(() =>
      api.auth
        .refreshProfile()
        .catch((error) => console.error('[UserContext] Startup profile revalidation failed:', error)),
    );
    const stops = [
      api.storage.onChanged(({ namespace, key, value }) => {
        // A removed key comes without a value, which becomes null: signed out.
        if (namespace === 'auth' && matchesAuthStorageKey(key, 'user')) {
          setUser((value as AuthUser | undefined) ?? null);
        }
      }),
      api.auth.onSessionExpired((notice) => {
        // While the device's own notes are on screen it may be about any account; the core keeps what concerns them.
        if (heldUser.current || !notice.userId) expire(notice);
        // What this brings goes to expire without the check on heldUser above; an empty answer
        // does nothing.
        void takePendingNotice();
      }),
    ];
    // Asked once the listener is in place, so that no notice can slip through between the two.
    void takePendingNotice();
    return () => {
      for (const stop of stops) stop();
    };
  }, [readSession]);

  const openLoginForm = useCallback((success?: () => void, notice?: LoginNotice) => {
    // Replaces the callback of an earlier opening, also when none is given.
    onSuccess.current = success;
    setLoginNotice(notice ?? null);
    setRequestLoginForm(true);
  }, []);
  const closeLoginForm = useCallback(() => {
    onSuccess.current = undefined;
    setLoginNotice(null);
    setRequestLoginForm(false);
  }, []);
  const onLoginFormSuccess = useCallback(() => {
    // Taken out first, because closeLoginForm empties the ref. It runs after the closing, so a
    // callback that opens the form again isn't undone.
    const success = onSuccess.current;
    closeLoginForm();
    success?.();
  }, [closeLoginForm]);
  const clearUser = useCallback(() => setUser(null), []);

  // The same object is kept while nothing in it changes, so consumers aren't drawn again for
  // nothing. setUser isn't in the list because React keeps a state setter the same.
  const context = useMemo<UserContext>(
    () => ({
      user,
      isLoading,
      setUser,
      refreshUser,
      clearUser,
      requestLoginForm,
      loginNotice,
      openLoginForm,
      closeLoginForm,
      onLoginFormSuccess,
    }),
    [
      user,
      isLoading,
      refreshUser,
      clearUser,
      requestLoginForm,
      loginNotice,
      openLoginForm,
      closeLoginForm,
      onLoginFormSuccess,
    ],
  );
  return <Context.Provider value={context}>{children}</Context.Provider>;
}
