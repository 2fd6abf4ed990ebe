import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { DatabasePaths } from '../paths.ts';

const SQLITE_CORRUPT = 11;
const SQLITE_NOTADB = 26;
/** Without a single table there is one page. */
const EMPTY_DATABASE_BYTES = 4096;

/** Whether an error says that the file of the notes is not what was written into it. */
export function isDamage(error: unknown): boolean {
  // The lowest byte is the kind of an error, the others tell more about it.
  const code = ((error as { errcode?: number } | null)?.errcode ?? 0) & 0xff;
  return code === SQLITE_CORRUPT || code === SQLITE_NOTADB;
}

/** Without its database an Orvo that was used before looks like a new one. */
export function areNotesMissing({ dbPath, backupDir, storageDir }: DatabasePaths): boolean {
  const sizeOf = (path: string) => statSync(path, { throwIfNoEntry: false })?.size ?? 0;
  const size = sizeOf(dbPath);
  // After a crash on the first day all is still in the log beside it.
  if (size > EMPTY_DATABASE_BYTES || (size > 0 && sizeOf(`${dbPath}-wal`) > 0)) return false;
  const traces = ['note-history', 'note-trash', 'slides', 'recordings', 'files'];
  const isFilled = (folder: string) => {
    try {
      return readdirSync(folder).length > 0;
    } catch {
      return false;
    }
  };
  return [backupDir, ...traces.map((name) => join(storageDir, name))].some(isFilled);
}

/** The user would rather look for the notes first. */
export class StartRefusedError extends Error {
  override readonly name = 'StartRefusedError';
}
