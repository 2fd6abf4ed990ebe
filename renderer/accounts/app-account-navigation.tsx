import { useQuery } from '@tanstack/react-query';
import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { AccountSummary } from '#bridge/contract/accounts.ts';
import { ROOT_HOME } from '#renderer/foundation/navigation/location.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { AccountNavigationGate, useRevealScreen } from './account-navigation-gate.tsx';
import { accountAtStart, accountsRead } from './accounts-read.ts';

/** Keeps the main window with the account that the core shows. */
export function AppAccountNavigation({ children }: { children: ReactNode }) {
  const { currentLocation, navigate } = useNavigation();
  const { data, isPending } = useQuery(accountsRead);
  const shown = data ? data.selectedAccountId : accountAtStart;
  const placeAccount = currentLocation.accountId;

  // Somebody signed in, was signed out or lost the session, without this window having gone anywhere: the places until
  // now are in the notes of another account.
  const lastShown = useRef(shown);
  const hasChanged = lastShown.current !== undefined && lastShown.current !== shown;
  const wasHere = placeAccount === undefined || placeAccount === lastShown.current;
  // Reached by going back.
  const isSignedOut =
    placeAccount !== shown && data?.accounts.some(({ id, hasSession }) => id === placeAccount && !hasSession);
  const hasLeft = (hasChanged && wasHere) || isSignedOut;
  useLayoutEffect(() => {
    lastShown.current = shown;
    if (hasLeft && shown !== undefined) navigate({ ...ROOT_HOME, accountId: shown });
  }, [hasLeft, shown, navigate]);

  useUnopenedNotice(data?.accounts);

  return (
    <AccountNavigationGate
      fallbackAccountId={shown ?? null}
      isSessionLoading={isPending && shown === undefined}
      waitForContent
    >
      {children}
    </AccountNavigationGate>
  );
}

/** Its notes may have been on screen the last time. */
function useUnopenedNotice(accounts: readonly AccountSummary[] = []): void {
  const { t } = useTranslation('sidebar');
  const unopened = accounts.filter(({ isUnopened }) => isUnopened).map(({ email }) => email);
  const emails = unopened.join(', ');
  useEffect(() => {
    if (emails) showErrorToast(`${t('accounts.loadError')}: ${emails}`, { id: 'unopened-accounts' });
  }, [emails, t]);
}

/** Tells the gate that the account's notes are there and the screen is drawn. */
export function AccountContentReady() {
  const reveal = useRevealScreen();
  const { isLoading } = useSidebar();
  useEffect(() => reveal('main'), [reveal]);
  useEffect(() => {
    if (!isLoading) reveal('sidebar');
  }, [isLoading, reveal]);
  return null;
}
