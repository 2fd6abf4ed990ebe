import type { DatabaseSync } from 'node:sqlite';
import { isDiskFull } from '#main/foundation/files/disk-full.ts';
import { DESKTOP_SYNC_TABLE_NAMES } from '#main/foundation/records/table-definitions.ts';
import { MIGRATIONS } from '../migrations/catalogue.ts';
import { LATEST_MIGRATION_VERSION } from '../migrations/latest-version.ts';
import type { Migration } from '../migrations/migration.ts';
import {
  applyMigration,
  ensureMigrationsTable,
  getAppliedMigrationVersions,
  getPendingMigrations,
  markAllMigrationsApplied,
  runMigration,
  throwIfDatabaseIsNewer,
} from '../migrations/migration-runner.ts';
import type { DatabasePaths } from '../paths.ts';
import { ensureChannelSchema, needsChannelSchemaMigration } from '../schema/channel-schema.ts';
import { createLatestSchema, refreshSchemaTriggers } from '../schema/schema.ts';
import { markUpToDate } from '../schema/schema-stamp.ts';
import { tableColumns, tableExists } from '../schema/tables.ts';
import { closeDatabase } from '../store/connection.ts';
import { runInTransaction } from '../store/transaction.ts';
import {
  createPreMigrationBackup,
  pruneDatabaseBackups,
  removeDatabaseFiles,
  restoreDatabase,
  settleBackups,
} from './backups.ts';
import { DatabaseStartupHaltError, isOlderVersionConflict } from './halt-error.ts';
import { writeRecoveryState } from './recovery-state.ts';
import type { DatabaseStartOptions } from './start.ts';

export function initializeFreshDatabase(database: DatabaseSync): void {
  runInTransaction(database, () => {
    ensureMigrationsTable(database);
    createLatestSchema(database);
    markAllMigrationsApplied(database, MIGRATIONS);
    markUpToDate(database);
  });
}

/** Makes a new database, or brings an older one to the latest schema behind a copy. */
export async function updateDatabase(
  database: DatabaseSync,
  paths: DatabasePaths,
  options: DatabaseStartOptions,
): Promise<void> {
  // A first start that was cut short leaves a file without tables.
  if (hasNoTables(database)) return initializeFreshDatabase(database);

  ensureMigrationsTable(database);
  throwIfDatabaseIsNewer(database);
  const applied = getAppliedMigrationVersions(database);
  const pending = getPendingMigrations(MIGRATIONS, applied);
  if (pending.length === 0 && needsChannelSchemaMigration(database)) {
    // An older build wrote here again after the change; it gets a copy and a window like any migration.
    pending.push({ version: 39, name: 'channel storage revision', apply: ensureChannelSchema });
  }
  if (pending.length === 0) return touchUp(database);

  const state = {
    currentVersion: Math.max(0, ...applied),
    pendingCount: pending.length,
    targetVersion: LATEST_MIGRATION_VERSION,
  };
  try {
    await options.onMigrationStateChange?.({ phase: 'starting', ...state });
    await migrate(database, paths, options, pending, applied);
  } finally {
    await options.onMigrationStateChange?.({ phase: 'finished', ...state });
  }
}

/**
 * The same for the notes of a signed-in account. They get no copy first: each migration is one transaction, and one that
 * fails keeps only this account from opening.
 */
export async function updateAccountDatabase(database: DatabaseSync): Promise<void> {
  if (hasNoTables(database)) return initializeFreshDatabase(database);
  ensureMigrationsTable(database);
  throwIfDatabaseIsNewer(database);
  for (const migration of getPendingMigrations(MIGRATIONS, getAppliedMigrationVersions(database))) {
    await migration.prepare?.();
    runMigration(database, migration);
  }
  await touchUp(database);
}

async function migrate(
  database: DatabaseSync,
  paths: DatabasePaths,
  options: DatabaseStartOptions,
  pending: readonly Migration[],
  applied: ReadonlySet<number>,
): Promise<void> {
  const fromVersion = Math.max(0, ...applied);
  const versions = { from: fromVersion, to: LATEST_MIGRATION_VERSION };
  const backupPath = await createPreMigrationBackup(database, paths, versions);
  let running = pending.at(-1);
  try {
    for (const migration of pending) {
      running = migration;
      await migration.prepare?.();
      if (applied.has(migration.version)) applyMigration(database, migration);
      else runMigration(database, migration);
    }
    await reconcileSyncedTables(database);
    createLatestSchema(database);
    markUpToDate(database);
  } catch (error) {
    if (isDiskFull(error)) {
      // Each migration is whole or undone, so the next try goes on from here. Until something has changed, the copy only
      // takes the room that is missing.
      if (getAppliedMigrationVersions(database).size === applied.size) removeDatabaseFiles(backupPath);
      throw error;
    }
    pruneDatabaseBackups(paths.backupDir, backupPath);
    throw undoMigration(error, paths, options, {
      backupPath,
      fromVersion,
      failedMigrationVersion: running?.version ?? 0,
    });
  }
  settleBackups(paths, backupPath, versions);
}

/** Puts the copy back, and answers the error that stops the start. */
function undoMigration(
  error: unknown,
  paths: DatabasePaths,
  options: DatabaseStartOptions,
  failure: { backupPath: string; fromVersion: number; failedMigrationVersion: number },
): DatabaseStartupHaltError {
  console.error(`[Database] Migration v${failure.failedMigrationVersion} failed:`, error);
  const migrationError = messageOf(error);
  let errorMessage = migrationError;
  try {
    closeDatabase();
    restoreDatabase(paths.dbPath, failure.backupPath);
  } catch (restoreError) {
    console.error('[Database] Failed to restore pre-migration backup:', restoreError);
    errorMessage = `${migrationError} (backup restore failed: ${messageOf(restoreError)})`;
  }

  const createdAt = new Date().toISOString();
  writeRecoveryState(paths.recoveryStatePath, {
    appVersion: options.appVersion,
    backupPath: failure.backupPath,
    fromVersion: failure.fromVersion,
    toVersion: LATEST_MIGRATION_VERSION,
    failedMigrationVersion: failure.failedMigrationVersion,
    errorMessage,
    createdAt,
  });
  options.reportFatal?.(error, {
    severity: 'fatal',
    db_path: paths.dbPath,
    backup_path: failure.backupPath,
    app_version: options.appVersion,
    from_version: failure.fromVersion,
    to_version: LATEST_MIGRATION_VERSION,
    failed_migration_version: failure.failedMigrationVersion,
    migration_error_message: migrationError,
    recovery_state_created_at: createdAt,
  });
  const kind = isOlderVersionConflict(error) ? 'olderVersionConflict' : 'recovery';
  return new DatabaseStartupHaltError(kind, errorMessage);
}

/** Every version is recorded; adds what other builds may have left out all the same. */
async function touchUp(database: DatabaseSync): Promise<void> {
  await reconcileSyncedTables(database);
  ensureChannelSchema(database);
  createLatestSchema(database);
  // The second completes chat messages that some client wrote without their record.
  for (const migration of MIGRATIONS) {
    if (migration.version === 16 || migration.version === 17) applyMigration(database, migration);
  }
  markUpToDate(database);
}

const SYNC_COLUMNS = ['user_id', 'updated_hlc', 'deleted_at', 'schema_version'];

function needsDesktopSyncSchemaReconcile(database: DatabaseSync): boolean {
  if (!tableExists(database, 'file_refs') || !tableExists(database, 'file_ref_local_files')) return true;
  return DESKTOP_SYNC_TABLE_NAMES.some((table) => {
    const columns = new Set(tableColumns(database, table).map((column) => column.name));
    if (columns.size === 0) return false;
    if (table === 'note_components' && !columns.has('file_ref_id')) return true;
    return SYNC_COLUMNS.some((column) => !columns.has(column));
  });
}

/**
 * Completes synced tables that another build left without some of their columns. The migration that gave them those
 * rebuilds them, keeping their rows, and the later ones follow.
 */
async function reconcileSyncedTables(database: DatabaseSync): Promise<void> {
  if (!needsDesktopSyncSchemaReconcile(database)) return;
  for (const migration of MIGRATIONS.filter(({ version }) => version >= 28)) {
    await migration.prepare?.();
    applyMigration(database, migration);
  }
  refreshSchemaTriggers(database);
}

function hasNoTables(database: DatabaseSync): boolean {
  return database.prepare("SELECT 1 FROM sqlite_schema WHERE type = 'table' LIMIT 1").get() === undefined;
}

function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
