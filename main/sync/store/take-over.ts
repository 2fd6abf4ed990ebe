import { existsSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { accountNotesPlace, openAccountDatabase, openCaredFor } from '#main/database/account-database.ts';
import type { CareOptions } from '#main/database/copies/care.ts';
import { copyNotesFirst } from '#main/database/copies/copies.ts';
import { isDamage } from '#main/database/copies/damage.ts';
import { tableExists } from '#main/database/schema/tables.ts';
import { connectDatabase } from '#main/database/store/connection.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { captureError } from '#main/telemetry/error-reports.ts';
import { DesktopSyncBackendMismatchError } from './backend-mismatch.ts';
import { migrateAppDbIntoStore } from './device-copy.ts';
import { type DesktopSyncStore, openDesktopSyncStore, type StoreOptions } from './open-store.ts';
import { KEEP_META, readStoreMeta } from './store-meta.ts';
import { dropRawTableCrudTriggers } from './store-preparation.ts';

/** The notes of an account, open. */
export interface AccountNotes {
  readonly dataStore: DataStore;
  /** Null: the notes could not be taken into the sync engine. They work as ever, and the next start tries again. */
  readonly synced: DesktopSyncStore | null;
  /** The engine has never seen them before: it knows neither what it sent nor what it got. */
  readonly isNewToEngine: boolean;
  close(): Promise<void>;
}

export interface AccountNotesOptions extends StoreOptions {
  readonly care?: CareOptions;
  /** The device's own notes, where this account takes them along. */
  readonly copiedDatabase?: string;
}

/**
 * Opens the notes of an account in the sync engine. Those that were written before there was sync are taken over where
 * they lie, behind a copy; the engine changes none of them. Whatever goes wrong with that, nobody misses a note for it.
 */
export async function openAccountNotes(options: AccountNotesOptions): Promise<AccountNotes> {
  const { storePath, owner, care, copiedDatabase } = options;
  let isFirstTime = false;
  try {
    const { opened: synced, stopCare } = await openCaredFor(
      storePath,
      async () => {
        isFirstTime = !isTakenOver(storePath);
        if (isFirstTime && holdsNotes(storePath)) {
          await copyNotesFirst(accountNotesPlace(storePath), 'before-sync');
        }
        const store = await openDesktopSyncStore(options);
        if (!isFirstTime) return store;
        try {
          if (copiedDatabase) await migrateAppDbIntoStore(store, copiedDatabase);
          else await store.dataStore.execute(KEEP_META, ['app_db_migrated_at', new Date().toISOString()]);
        } catch (error) {
          await store.close();
          throw error;
        }
        return store;
      },
      care,
      ({ dataStore }) => dataStore.lastWriteAt,
    );
    return {
      dataStore: synced.dataStore,
      synced,
      isNewToEngine: isFirstTime,
      close() {
        stopCare();
        return synced.close();
      },
    };
  } catch (error) {
    if (!isFirstTime || isDamage(error) || error instanceof DesktopSyncBackendMismatchError) throw error;
    captureError(error, { failed_to_open: 'synced_store' });
    console.error('[DesktopSync] Notes stay outside of sync until the next start:', error);
    releaseStore(storePath);
    const { dataStore, close } = await openAccountDatabase(storePath, owner.accountId as string, care);
    return { dataStore, synced: null, isNewToEngine: true, close };
  }
}

function isTakenOver(storePath: string): boolean {
  if (!existsSync(storePath)) return false;
  using database = new DatabaseSync(storePath, { readOnly: true });
  return readStoreMeta(database, 'app_db_migrated_at') !== null;
}

/** Nothing is worth a copy in a file that was just made, or emptied on purpose. */
function holdsNotes(storePath: string): boolean {
  if (!existsSync(storePath)) return false;
  using database = new DatabaseSync(storePath, { readOnly: true });
  return tableExists(database, 'lecture_notes');
}

/** With the engine's triggers no other connection could write. */
function releaseStore(storePath: string): void {
  if (!existsSync(storePath)) return;
  using database = connectDatabase(storePath);
  dropRawTableCrudTriggers(database);
}
