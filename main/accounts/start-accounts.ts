import { declarationOf } from '#bridge/contract/contract.ts';
import { setAccountRunner } from '#bridge/server/registry.ts';
import { getDatabasePaths } from '#main/database/paths.ts';
import { deviceDataStore } from '#main/database/sqlite-data-store.ts';
import { type AccountStoreHandle, AccountStoreRegistry } from './store-registry.ts';

/**
 * Opens the store of the signed-out device; from now on whatever a window asks for runs in it, or in the account that
 * the call names.
 */
export async function startAccounts(): Promise<AccountStoreRegistry> {
  const stores = new AccountStoreRegistry(openStore);
  await stores.open(null, null);

  setAccountRunner((operation, work, accountId = null) =>
    stores.run(accountId, work, { lastSave: declarationOf(operation)?.lastSave === true }),
  );
  return stores;
}

/** Nobody can sign in yet, so the device's own store is the only one. */
async function openStore(accountId: string | null): Promise<AccountStoreHandle> {
  if (accountId !== null) throw new Error('Account data store is unavailable');
  return {
    dataStore: deviceDataStore,
    storageRoot: getDatabasePaths().storageDir,
    // The database itself stays open: it is closed last of all.
    close: () => deviceDataStore.writesSettled(),
  };
}
