import { DatabaseSync } from 'node:sqlite';

/** How long a statement waits when another program, such as a backup, holds the file. */
const LOCK_TIMEOUT_MS = 5000;

let device: DatabaseSync | null = null;

/** Opens the device's database, and makes it when it isn't there. */
export function openDatabase(path: string): DatabaseSync {
  const database = new DatabaseSync(path, { timeout: LOCK_TIMEOUT_MS });
  try {
    database.exec('PRAGMA journal_mode = WAL; PRAGMA foreign_keys = ON');
  } catch (error) {
    database.close();
    throw error;
  }
  device = database;
  return database;
}

export function isDatabaseOpen(): boolean {
  return device !== null;
}

export function getDatabase(): DatabaseSync {
  if (!device) throw new Error('Database not initialized. Call initializeDatabase() first.');
  return device;
}

export function closeDatabase(): void {
  const closing = device;
  device = null;
  closing?.close();
}
