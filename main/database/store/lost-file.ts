import { mkdirSync, renameSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { backup, type DatabaseSync } from 'node:sqlite';
import { syncToDisk } from '#platform/machine/disk.ts';
import type { NotesPlace } from '../paths.ts';
import { fileTime, removeCompanions, removeDatabaseFiles } from '../start/backups.ts';
import { connectDatabase } from './connection.ts';
import type { SqliteDataStore } from './sqlite-data-store.ts';

/**
 * The file of the notes may be deleted while they are open. SQLite still holds all of it, and lets go of it with the last
 * connection.
 */

const CHECK_MS = 5000;
const ALL_PAGES = 2 ** 31 - 1;

type FileId = { readonly dev: bigint; readonly ino: bigint };

export const fileIdOf = (path: string): FileId | undefined =>
  statSync(path, { bigint: true, throwIfNoEntry: false });

const isSame = (one: FileId, other: FileId | undefined) => one.ino === other?.ino && one.dev === other.dev;

/**
 * Writes the notes of an open connection anew when their file is gone, and answers where; null when it is there. Where
 * another file has taken its place, that one stays, and the notes lie among their copies.
 */
export async function bringBackLostFile(
  { dbPath, backupDir }: NotesPlace,
  own: FileId,
  connection: DatabaseSync,
): Promise<string | null> {
  if (isSame(own, fileIdOf(dbPath)) || isAway(dbPath, own.dev)) return null;
  console.error('[Database] The file of the notes is gone, or another one:', dbPath);
  mkdirSync(backupDir, { recursive: true });
  const copy = join(backupDir, `lecture_notes.kept.${fileTime()}.db`);
  try {
    await backup(connection, copy, { rate: ALL_PAGES });
    await syncToDisk(copy);
  } catch (error) {
    removeDatabaseFiles(copy);
    throw error;
  }
  const isTaken = fileIdOf(dbPath) !== undefined;
  if (!isTaken) {
    // Left beside the new file, the old log would be played into it.
    removeCompanions(dbPath);
    renameSync(copy, dbPath);
  }
  const path = isTaken ? copy : dbPath;
  console.log('[Database] The notes are in', path);
  return path;
}

/** With its disk: it will be there again. */
function isAway(path: string, device: bigint): boolean {
  const folder = dirname(path);
  const found = fileIdOf(folder);
  if (found) return found.dev !== device;
  return folder === path || isAway(folder, device);
}

/** Lets the notes of a store go on in a new file when theirs is lost. The answer ends this, after a last look. */
export function keepNotesFile(
  place: NotesPlace,
  store: SqliteDataStore,
  connection: { get(): DatabaseSync; set(database: DatabaseSync): void },
): () => Promise<void> {
  let path = place.dbPath;
  let own = fileIdOf(path);
  const isLost = () => {
    try {
      return own !== undefined && !isSame(own, fileIdOf(path));
    } catch {
      // A disk that doesn't answer may come back with all that is on it.
      return false;
    }
  };

  async function goOnElsewhere(): Promise<void> {
    if (!own || !isLost()) return;
    const found = await bringBackLostFile(place, own, connection.get());
    if (!found) return;
    const lost = connection.get();
    connection.set(connectDatabase(found));
    path = found;
    own = fileIdOf(found);
    lost.close();
  }

  // Nobody may write between the copy and the change to it.
  const look = () =>
    store
      .whileNobodyWrites(goOnElsewhere)
      .catch((error) => console.error('[Database] The notes can’t be written anew:', error));
  const timer = setInterval(() => {
    if (isLost()) void look();
  }, CHECK_MS).unref();
  return () => {
    clearInterval(timer);
    return look();
  };
}
