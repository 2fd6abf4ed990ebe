import type { DatabaseSync } from 'node:sqlite';
import { ensureApplicationDataDirectories, getDatabasePaths } from '../paths.ts';
import { isUpToDate } from '../schema/schema-stamp.ts';
import { closeDatabase, getDatabase, isDatabaseOpen, openDatabase } from '../store/connection.ts';
import { finishRestore } from './backups.ts';
import { passRecoveryGate, removeRecoveryState } from './recovery-state.ts';

export interface MigrationStateChange {
  readonly phase: 'starting' | 'finished';
  readonly currentVersion: number;
  readonly pendingCount: number;
  readonly targetVersion: number;
}

export interface DatabaseStartOptions {
  readonly appVersion: string;
  /** Awaited, so that a window is there before the migrations keep the core busy. */
  readonly onMigrationStateChange?: (change: MigrationStateChange) => void | Promise<void>;
  readonly reportFatal?: (error: unknown, details: Record<string, string | number>) => void;
}

/** Opens the device's database and brings it to the latest schema, before anything else touches it. */
export async function initializeDatabase(options: DatabaseStartOptions): Promise<DatabaseSync> {
  if (isDatabaseOpen()) return getDatabase();

  const paths = getDatabasePaths();
  console.log('User Data Path:', paths.userDataPath);
  ensureApplicationDataDirectories(paths);
  finishRestore(paths.dbPath);
  passRecoveryGate(paths.recoveryStatePath, options.appVersion);

  const database = openDatabase(paths.dbPath);
  try {
    // Most starts need no migration, and loading them would take longer than all the rest here.
    if (!isUpToDate(database)) {
      const { updateDatabase } = await import('./update.ts');
      await updateDatabase(database, paths, options);
    }
    removeRecoveryState(paths.recoveryStatePath);
    return database;
  } catch (error) {
    closeDatabase();
    throw error;
  }
}
