import type { DatabaseSync } from 'node:sqlite';
import { connectDatabase } from './connection.ts';
import { isUpToDate } from './schema-stamp.ts';
import { SqliteDataStore } from './sqlite-data-store.ts';

export interface AccountDatabase {
  readonly dataStore: SqliteDataStore;
  /** After the writes asked for until then. */
  close(): Promise<void>;
}

/** Opens the notes of one account, and makes the file when it isn't there. */
export async function openAccountDatabase(file: string, accountId: string): Promise<AccountDatabase> {
  const database: DatabaseSync = connectDatabase(file);
  try {
    // Loading the migrations takes longer than all the rest.
    if (!isUpToDate(database)) {
      const { updateAccountDatabase } = await import('./update.ts');
      await updateAccountDatabase(database);
    }
  } catch (error) {
    database.close();
    throw error;
  }
  const dataStore = new SqliteDataStore(() => database, accountId);
  return {
    dataStore,
    async close() {
      await dataStore.writesSettled();
      database.close();
    },
  };
}
