import { realpath } from 'node:fs/promises';
import { dirname, join, sep } from 'node:path';
import { getDatabasePaths, getStoragePath } from '#main/database/paths.ts';

/**
 * Which files on disk notes may take in, and which of them are Orvo's to throw away. Paths are compared as they
 * really are, so a link out of a storage folder leads nowhere.
 */

const STORAGE_KINDS = ['files', 'slides', 'recordings', 'videos'];

const picked = new Set<string>();

/** A file that the user chose in a dialog or dropped on a window may be named by that window afterwards. */
export async function allowPickedFile(path: string): Promise<void> {
  picked.add(await realpath(path));
}

/** Fails for any file that is neither in the running account's storage nor picked by the user. */
export async function assertFileMayBeUsed(path: string): Promise<void> {
  const file = await realpath(path);
  if (picked.has(file)) return;
  for (const kind of STORAGE_KINDS) {
    if (await isInside(getStoragePath(kind), file)) return;
  }
  throw new Error(`The file is neither in Orvo's storage nor chosen by the user: ${path}`);
}

/** False for a file that a note uses where the user keeps it. */
export async function isStoredByOrvo(path: string): Promise<boolean> {
  // The folder counts, not the file: a link that lies in a storage folder is Orvo's, what it leads to isn't.
  const file = join(await realpath(dirname(path)), 'file');
  return (
    (await isInside(getDatabasePaths().userDataPath, file)) || (await isInside(getStoragePath(''), file))
  );
}

async function isInside(folder: string, realFile: string): Promise<boolean> {
  const realFolder = await realpath(folder).catch(() => null);
  return realFolder !== null && realFile.startsWith(realFolder + sep);
}
