import { existsSync, readdirSync, renameSync } from 'node:fs';
import path from 'node:path';
import { accountStoreFilename, DEFAULT_ACCOUNT_STORE_FILENAME } from '#main/accounts/stores/store-files.ts';
import { flushFolder } from '#main/foundation/files/replace-file.ts';
import { DesktopSyncClaimStateStore } from '../claim/claim-state.ts';

/**
 * A device that synced before it could hold several accounts has one store, and a claim that names whose it is. Only that
 * counts: who is signed in now says nothing about it.
 */

/** The log before the database: a database that is found without its log has lost what was written last. */
const SUFFIXES = ['-wal', '-shm', ''];

const ownerOfLegacyStore = () => new DesktopSyncClaimStateStore().readLegacy().userId;

/** Gives the old store the name that its account's notes have now. Goes on where a crash has stopped it. */
export function migrateLegacyProfileStore(storePath: string, accountId: string): void {
  const claims = new DesktopSyncClaimStateStore();
  const predatesAccounts = claims.readActiveUserId() === null && !claims.hasSignedOutSentinel();
  const legacyPath = path.join(path.dirname(storePath), DEFAULT_ACCOUNT_STORE_FILENAME);
  if (!predatesAccounts || ownerOfLegacyStore() !== accountId) return;
  if (!existsSync(legacyPath) || existsSync(storePath)) return;
  for (const suffix of SUFFIXES) {
    const [source, target] = [legacyPath + suffix, storePath + suffix];
    if (!existsSync(source)) continue;
    if (existsSync(target)) {
      throw new Error(`desktop_sync_profile_migration_target_exists:${path.basename(target)}`);
    }
    renameSync(source, target);
  }
  flushFolder(path.dirname(storePath));
}

/**
 * Whether the device's own notes are copied into this account's store, which happens once on a device: for the account that
 * the old claim names, as long as no other one has notes here.
 */
export function shouldMigrateAppDb(storePath: string, accountId: string): boolean {
  if (ownerOfLegacyStore() !== accountId) return false;
  const { dir, base } = path.parse(storePath);
  if (!existsSync(dir)) return true;
  const [prefix = ''] = accountStoreFilename(DEFAULT_ACCOUNT_STORE_FILENAME, accountId).split(
    /(?<=\.account-)/,
  );
  return !readdirSync(dir).some((name) => name.startsWith(prefix) && !name.startsWith(base));
}
