import type { DatabaseSync } from 'node:sqlite';

/** All of `work` or nothing; joins the open transaction when there is one. */
export function runInTransaction<T>(database: DatabaseSync, work: () => T): T {
  if (database.isTransaction) return work();

  database.exec('BEGIN IMMEDIATE');
  try {
    const result = work();
    database.exec('COMMIT');
    return result;
  } catch (error) {
    // A full disk makes SQLite roll back by itself.
    if (database.isTransaction) database.exec('ROLLBACK');
    throw error;
  }
}

/** For work that drops and rebuilds tables. Has no effect inside a transaction, so it goes around one. */
export function runWithForeignKeysDisabled<T>(database: DatabaseSync, work: () => T): T {
  const wereOn = database.prepare('PRAGMA foreign_keys').get()?.foreign_keys === 1;
  database.exec('PRAGMA foreign_keys = OFF');
  try {
    return work();
  } finally {
    database.exec(`PRAGMA foreign_keys = ${wereOn ? 'ON' : 'OFF'}`);
  }
}
