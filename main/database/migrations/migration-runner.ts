/*
 * Keeps one row in `migrations` for each applied version and runs single migrations against that
 * record. `ensureMigrationsTable` has to come before the applied versions are read or written;
 * only `throwIfDatabaseIsNewer` copes without the table.
 */
import type { DatabaseSync } from 'node:sqlite';
import { tableExists } from '../schema/tables.ts';
import { DatabaseStartupHaltError } from '../start/halt-error.ts';
import { runInTransaction, runWithForeignKeysDisabled } from '../store/transaction.ts';
import { LATEST_MIGRATION_VERSION } from './latest-version.ts';
import type { Migration } from './migration.ts';

export function ensureMigrationsTable(database: DatabaseSync): void {
  database.exec(`CREATE TABLE IF NOT EXISTS migrations (
  version INTEGER PRIMARY KEY,
  applied_at DATETIME DEFAULT CURRENT_TIMESTAMP
)`);
}

export function getAppliedMigrationVersions(database: DatabaseSync): Set<number> {
  return new Set(
    database
      .prepare('SELECT version FROM migrations')
      .all()
      .map((row) => Number(row.version)),
  );
}

export function getPendingMigrations(
  migrations: readonly Migration[],
  applied: ReadonlySet<number>,
): Migration[] {
  // Compares version by version, not with the highest: with 1 and 3 applied out of 1 to 4, both 2
  // and 4 are pending.
  return migrations.filter((migration) => !applied.has(migration.version));
}

/**
 * Records the versions without running anything, and skips those that are there already.
 */
export function markAllMigrationsApplied(database: DatabaseSync, migrations: readonly Migration[]): void {
  const insert = database.prepare('INSERT OR IGNORE INTO migrations (version) VALUES (?)');
  for (const { version } of migrations) insert.run(version);
}

export function throwIfDatabaseIsNewer(database: DatabaseSync): void {
  if (!tableExists(database, 'migrations')) return;
  // On an empty table `max` gives a row with NULL, which becomes 0 and passes.
  const newest = Number(
    database.prepare('SELECT max(version) AS version FROM migrations').get()?.version ?? 0,
  );
  if (newest <= LATEST_MIGRATION_VERSION) return;
  throw new DatabaseStartupHaltError(
    'newerDatabase',
    `database_newer_than_app (database v${newest}, app v${LATEST_MIGRATION_VERSION})`,
  );
}

/** All of a migration and its version, or nothing. Whoever runs it awaits `prepare` first. */
export function runMigration(database: DatabaseSync, migration: Migration): void {
  console.log(`[Database] Running migration v${migration.version}: ${migration.name}`);
  applyMigration(database, migration, () => {
    // No OR IGNORE here: a version recorded twice breaks the primary key and rolls the step back.
    database.prepare('INSERT INTO migrations (version) VALUES (?)').run(migration.version);
  });
  console.log(`[Database] Migration v${migration.version} completed`);
}

export function applyMigration(database: DatabaseSync, migration: Migration, record = () => {}): void {
  const apply = () =>
    runInTransaction(database, () => {
      migration.apply(database);
      record();
    });
  // The switch goes around the transaction, because SQLite ignores it inside one.
  if (migration.disableForeignKeys) runWithForeignKeysDisabled(database, apply);
  else apply();
}
