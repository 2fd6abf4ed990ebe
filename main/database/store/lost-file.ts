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
/** Times as long as the last one took. */
const BETWEEN_COPIES = 20;

type FileId = { readonly dev: bigint; readonly ino: bigint; readonly mtimeNs: bigint };

const fileIdOf = (path: string): FileId | undefined =>
  statSync(path, { bigint: true, throwIfNoEntry: false });

const isSame = (one: FileId, other: FileId | undefined) => one.ino === other?.ino && one.dev === other.dev;

/**
 * Writes the notes of an open connection anew when their file is gone, and answers where; null when it is there. Where
 * another file has taken its place, that one stays, and the notes lie among their copies. An earlier answer is no such file.
 */
async function bringBackLostFile(
  { dbPath, backupDir }: NotesPlace,
  own: FileId,
  connection: DatabaseSync,
  earlier?: FileId,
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
  const inPlace = fileIdOf(dbPath);
  // A file that was deleted leaves its number to the next one, and another one may be written into it.
  const isEarlier = earlier && isSame(earlier, inPlace) && earlier.mtimeNs === inPlace?.mtimeNs;
  const isTaken = inPlace !== undefined && !isEarlier;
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

function isLost(path: string, own: FileId | undefined): own is FileId {
  try {
    return own !== undefined && !isSame(own, fileIdOf(path));
  } catch {
    // A disk that doesn't answer may come back with all that is on it.
    return false;
  }
}

/** Lets the notes of a store go on in a new file when theirs is lost. The answer ends this, after a last look. */
export function keepNotesFile(
  place: NotesPlace,
  store: SqliteDataStore,
  connection: { get(): DatabaseSync; set(database: DatabaseSync): void },
): () => Promise<void> {
  let path = place.dbPath;
  let own = fileIdOf(path);

  async function goOnElsewhere(): Promise<void> {
    if (!isLost(path, own)) return;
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
    if (isLost(path, own)) void look();
  }, CHECK_MS).unref();
  return () => {
    clearInterval(timer);
    return look();
  };
}

/**
 * The same for connections that can't change to another file: a lost one is written anew, and again after each change, so
 * that a crash takes no more than the last moments. Never fails.
 */
export function copyLostNotes(
  place: NotesPlace,
  connection: DatabaseSync,
  lastWriteAt: () => number,
): () => Promise<void> {
  const { dbPath } = place;
  const own = fileIdOf(dbPath);
  let copy: { path: string; id: FileId | undefined; startedAt: number } | undefined;
  /** Also one that failed: a full disk would else be filled again every few seconds. */
  let lastTry = { endedAt: 0, tookMs: 0 };
  let isCopying = false;
  let copying = Promise.resolve();

  async function copyNotes(): Promise<void> {
    if (!isLost(dbPath, own)) return;
    const startedAt = Date.now();
    try {
      const path = await bringBackLostFile(place, own, connection, copy?.id);
      if (!path) return;
      // Where another file lies in its place there would soon be hundreds of them.
      if (copy && copy.path !== dbPath && copy.path !== path) removeDatabaseFiles(copy.path);
      copy = { path, id: fileIdOf(path), startedAt };
    } finally {
      lastTry = { endedAt: Date.now(), tookMs: Date.now() - startedAt };
    }
  }
  const look = () => {
    copying = copying
      .then(copyNotes)
      .catch((error) => console.error('[Database] The notes can’t be written anew:', error));
    return copying;
  };
  const isDue = () => {
    // Reading stands still meanwhile.
    if (Date.now() - lastTry.endedAt < BETWEEN_COPIES * lastTry.tookMs) return false;
    return !copy || isLost(copy.path, copy.id) || lastWriteAt() >= copy.startedAt;
  };
  const timer = setInterval(async () => {
    if (isCopying || !isLost(dbPath, own) || !isDue()) return;
    isCopying = true;
    await look();
    isCopying = false;
  }, CHECK_MS).unref();
  return () => {
    clearInterval(timer);
    return look();
  };
}
