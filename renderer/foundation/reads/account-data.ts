import { createContext, useContext, useMemo } from 'react';
import type { AccountClient } from '#bridge/client/api.ts';
import { api } from '#bridge/client/window.ts';
import type { AccountId } from '../navigation/location.ts';
import { NavigationContext } from '../navigation/navigation-provider.tsx';

/** The account whose screen is ready, set around the main window's screens. */
export const AccountDataScope = createContext<AccountId>(undefined);

/** The account that the core has selected when none is named, else that one; null is the device's own store. */
export function getAccountDataApi(accountId?: AccountId): AccountClient {
  return accountId === undefined ? api : api.forAccount(accountId);
}

/** The account of the current screen. */
export function useAccountId(): AccountId {
  const placeAccount = useContext(NavigationContext)?.currentLocation.accountId;
  const scopeAccount = useContext(AccountDataScope);
  return placeAccount === undefined ? scopeAccount : placeAccount;
}

/** Stays the same object while the account does, so that screens needn't subscribe anew. */
export function useAccountDataApi(accountId?: AccountId): AccountClient {
  const screenAccount = useAccountId();
  const account = accountId === undefined ? screenAccount : accountId;
  return useMemo(() => getAccountDataApi(account), [account]);
}
