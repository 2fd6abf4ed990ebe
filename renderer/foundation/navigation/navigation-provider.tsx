/*
 * Holds the navigation history in React state and shares it, with the actions that change it,
 * through a context. The actions hand updater functions to the state setter, so several calls in a
 * row build on each other and the callbacks stay the same between renders. The current place and
 * the two flags are derived from that one history. In the web build, navigate can turn a request
 * away before it reaches the history.
 */
import { createContext, type ReactNode, useCallback, useContext, useMemo, useState } from 'react';
import { requestAppDownload, webBootstrap, webStartLocation } from '../web-build.ts';
import {
  currentEntry,
  type NavigationHistory,
  pruneNoteEntries,
  replaceCurrent,
  step,
  visit,
} from './history.ts';
import { type AccountId, type NavigationLocation, ROOT_HOME, WEB_SECTIONS } from './location.ts';

export interface Navigation {
  currentLocation: NavigationLocation;
  canGoBack: boolean;
  canGoForward: boolean;
  navigate(place: NavigationLocation): void;
  goBack(): void;
  goForward(): void;
  /** Corrects the current place without adding a step. */
  replace(place: NavigationLocation): void;
  /**
   * Without an account, that of the current place is meant.
   */
  removeNoteFromHistory(noteId: string, accountId?: AccountId): void;
}

/** The gate between accounts provides it again, with the place of the account whose screen is ready. */
export const NavigationContext = createContext<Navigation | undefined>(undefined);

export function useNavigation(): Navigation {
  const navigation = useContext(NavigationContext);
  if (!navigation) throw new Error('useNavigation must be used within a NavigationProvider');
  return navigation;
}

const startPlace = (): NavigationLocation => webStartLocation() ?? ROOT_HOME;

export function NavigationProvider({ children, start }: { children: ReactNode; start?: NavigationLocation }) {
  // The start place is read on the first render only; a later change of the prop doesn't move the
  // user.
  const [history, setHistory] = useState<NavigationHistory>(() => ({
    entries: [start ?? startPlace()],
    index: 0,
  }));

  const navigate = useCallback((place: NavigationLocation) => {
    const isWeb = webBootstrap() !== null;
    // On the web, home is swapped for the start place before the section is checked. Any section
    // outside WEB_SECTIONS then asks for the app download and leaves the history as it was.
    const wanted = isWeb && place.section === 'home' ? startPlace() : place;
    if (isWeb && !WEB_SECTIONS.has(wanted.section)) {
      requestAppDownload();
      return;
    }
    setHistory((current) => visit(current, wanted));
  }, []);
  const goBack = useCallback(() => setHistory((current) => step(current, -1)), []);
  const goForward = useCallback(() => setHistory((current) => step(current, 1)), []);
  const replace = useCallback(
    (place: NavigationLocation) => setHistory((current) => replaceCurrent(current, place)),
    [],
  );
  // The fallback account is read inside the updater, so it belongs to the history being changed
  // and not to an older render. Null passes through as an account of its own.
  const removeNoteFromHistory = useCallback(
    (noteId: string, accountId?: AccountId) =>
      setHistory((current) =>
        pruneNoteEntries(
          current,
          noteId,
          accountId === undefined ? currentEntry(current).accountId : accountId,
        ),
      ),
    [],
  );

  // The value stays the same object until the history changes, so a render of the parent alone
  // doesn't redraw those who use the context.
  const navigation = useMemo<Navigation>(
    () => ({
      currentLocation: currentEntry(history),
      canGoBack: history.index > 0,
      canGoForward: history.index < history.entries.length - 1,
      navigate,
      goBack,
      goForward,
      replace,
      removeNoteFromHistory,
    }),
    [history, navigate, goBack, goForward, replace, removeNoteFromHistory],
  );
  return <NavigationContext.Provider value={navigation}>{children}</NavigationContext.Provider>;
}
