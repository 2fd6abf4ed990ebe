import { DatabaseSync } from 'node:sqlite';

/** How long a statement waits when another program, such as a backup, holds the file. */
const LOCK_TIMEOUT_MS = 5000;

/**
 * So much of the file is read in place and not page by page, which makes reading the note tree three times as fast. The
 * system counts it as memory in use, but takes it back whenever others need it.
 */
const MAPPED_BYTES = 256 * 1024 * 1024;

let device: DatabaseSync | null = null;

/** Opens a file of notes, and makes it when it isn't there. */
export function connectDatabase(path: string): DatabaseSync {
  const database = new DatabaseSync(path, { timeout: LOCK_TIMEOUT_MS });
  try {
    database.exec(`PRAGMA journal_mode = WAL; PRAGMA foreign_keys = ON; PRAGMA mmap_size = ${MAPPED_BYTES}`);
  } catch (error) {
    database.close();
    throw error;
  }
  return database;
}

/** Opens the device's own notes. */
export function openDatabase(path: string): DatabaseSync {
  device = connectDatabase(path);
  return device;
}

/** The old connection is whoever calls this to close. */
export function replaceDatabase(database: DatabaseSync): void {
  device = database;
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
