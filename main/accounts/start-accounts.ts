import { isDeepStrictEqual } from 'node:util';
import { declarationOf, isOfProgram } from '#bridge/contract/names.ts';
import { safeBroadcast } from '#bridge/server/events.ts';
import { setAccountRunner } from '#bridge/server/registry.ts';
import { runWithoutAccount } from '#main/database/operation-context.ts';
import { setDataStore } from '#main/database/store/swappable-data-store.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { hasCode } from '#shared/coded-error.ts';
import { scopedAuthStorageKey } from './settings.ts';
import { AccountAuthServices, setAccountAuthServices } from './sign-in/auth-service.ts';
import { migrateAccountAuth } from './sign-in/legacy-sign-in.ts';
import { getSessionRevocationService } from './sign-in/session-revocation.ts';
import type { SessionsPlace } from './sign-in/session-store.ts';
import { type AccountSyncOptions, AccountSyncService } from './stores/account-sync-service.ts';

/**
 * Who is signed in. Fails only while sessions can't be unsealed, which may pass: nobody shall be signed out for that.
 */
export function initializeAccountAuth(place: SessionsPlace): AccountAuthServices {
  let publishSelectedUser = () => {};
  const services = new AccountAuthServices(usableApiUrl(), () => publishSelectedUser(), place);
  const { store } = services;
  try {
    migrateAccountAuth(store, serviceSetting('cloudIdentityUrl'));
  } catch (error) {
    console.warn('[Accounts] Legacy sign-in migration skipped:', (error as Error).message);
  }
  selectReadableSession(services);
  setAccountAuthServices(services);

  publishSelectedUser = () => {
    safeBroadcast('accounts:changed', {});
    const user = services.selected?.getUser() ?? null;
    const key = scopedAuthStorageKey('user', store.apiBaseUrl);
    // Mostly it is as before, and a write waits for the disk.
    if (isDeepStrictEqual(settingsStorage.get('auth', key) ?? null, user)) return;
    try {
      settingsStorage.set('auth', key, user);
    } catch (error) {
      // What it tells of has happened, and is stored already; the next start tells it again.
      console.error('[Accounts] Windows still have the profile of before:', error);
    }
  };
  publishSelectedUser();
  return services;
}

/** Opens the notes of the device and of everybody who is signed in. */
export async function startAccounts(
  services: AccountAuthServices,
  options: Omit<AccountSyncOptions, 'onDataStoreChanged'>,
): Promise<AccountSyncService> {
  const sync = new AccountSyncService(services, { ...options, onDataStoreChanged: setDataStore });
  await sync.initializeStore();

  // Whatever a window asks for runs in the account on screen, or in the one that the call names.
  setAccountRunner((operation, work, accountId) => {
    if (isOfProgram(operation)) return runWithoutAccount(work);
    const lastSave = declarationOf(operation)?.lastSave === true;
    return sync.run(accountId === undefined ? sync.selectedUserId : accountId, work, { lastSave });
  });
  getSessionRevocationService(services.store).start();
  return sync;
}

/** A mistyped address must not keep the notes closed. */
function usableApiUrl(): string {
  const address = serviceSetting('apiUrl');
  if (address === '' || URL.canParse(address)) return address;
  console.error('[Accounts] The address of the app API is none, so nobody can sign in:', address);
  return '';
}

/**
 * A session that belongs to another cloud, or isn't whole, is refused wherever it is used. Its entry stays, and the
 * device's own notes show in place of the account's.
 */
function selectReadableSession({ store }: AccountAuthServices): void {
  const { selectedUserId } = store;
  if (selectedUserId === null) return;
  try {
    if (store.getSession(selectedUserId) && store.getUser(selectedUserId)) return;
  } catch (error) {
    if (hasCode(error, 'credentials_unavailable')) throw error;
    console.error('[Accounts] The selected account is left signed out:', error);
  }
  store.selectAccount(null);
}
