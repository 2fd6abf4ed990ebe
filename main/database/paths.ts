import { mkdirSync } from 'node:fs';
import { join, relative, sep } from 'node:path';
import { userDataPath } from '#main/foundation/process/user-data.ts';
import { getAccountOperationContext } from './operation-context.ts';

/** Where this device keeps its notes; every path is absolute. */
export interface DatabasePaths {
  readonly userDataPath: string;
  readonly dbDir: string;
  readonly dbPath: string;
  readonly backupDir: string;
  readonly recoveryStatePath: string;
  readonly storageDir: string;
}

/** A database of notes, and where its copies are. */
export interface NotesPlace extends Pick<DatabasePaths, 'dbPath' | 'backupDir'> {
  /** When somebody last wrote into them; absent, the times of the files tell. */
  readonly lastWriteAt?: () => number;
}

export const STORED_FILE_KINDS = ['files', 'slides', 'recordings', 'videos', 'wiki'];

export function getDatabasePaths(): DatabasePaths {
  return databasePathsIn(userDataPath());
}

export function databasePathsIn(userDataPath: string): DatabasePaths {
  const dbDir = join(userDataPath, 'data', 'database');
  return {
    userDataPath,
    dbDir,
    dbPath: join(dbDir, 'lecture_notes.db'),
    backupDir: join(dbDir, 'backups'),
    recoveryStatePath: join(dbDir, 'migration-recovery.json'),
    storageDir: join(userDataPath, 'data', 'storage'),
  };
}

export function getDatabasePath(): string {
  return getDatabasePaths().dbPath;
}

export function ensureApplicationDataDirectories(paths: DatabasePaths): void {
  const storedFiles = STORED_FILE_KINDS.map((kind) => join(paths.storageDir, kind));
  for (const folder of [paths.dbDir, paths.backupDir, ...storedFiles]) mkdirSync(folder, { recursive: true });
}

/** The folder for one kind of stored file, in the running account's own storage when there is one. */
export function getStoragePath(kind: string): string {
  const accountRoot = getAccountOperationContext()?.storageRoot;
  return join(accountRoot || getDatabasePaths().storageDir, kind);
}

/**
 * Where a stored file is that was known by this path. The folder of the user's data may have come to another place since,
 * as on a new computer, where the user has another name.
 */
export function presentStoragePath(path: string): string {
  const { userDataPath, storageDir } = getDatabasePaths();
  const placeInUserData = join(sep, relative(userDataPath, storageDir), sep);
  const at = path.startsWith(storageDir + sep) ? -1 : path.indexOf(placeInUserData);
  return at < 0 ? path : join(storageDir, path.slice(at + placeInUserData.length));
}
