import { constants } from 'node:fs';
import { chmod, mkdir, readdir, rm, writeFile } from 'node:fs/promises';
import { dirname, extname, join, parse } from 'node:path';
import { activeRowSql } from '#main/database/access-filters.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, sql } from '#main/database/store/sql.ts';
import { copyToDisk } from '#platform/machine/disk.ts';

/**
 * Notes hold images in a size made for syncing. The user's own file stays on this device, in a folder beside the
 * synced one, named after the file reference.
 */
const ORIGINALS_FOLDER = 'originals';
const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;

const originalsFolder = (syncedPath: string) => join(dirname(syncedPath), ORIGINALS_FOLDER);

/** Fails when there is one already. `extension` comes with its dot. */
export async function writeImageOriginal(
  syncedPath: string,
  fileRefId: string,
  { bytes, extension }: { bytes: Uint8Array; extension: string },
): Promise<void> {
  const folder = originalsFolder(syncedPath);
  await mkdir(folder, { recursive: true });
  await writeFile(join(folder, fileRefId + extension), bytes, { flag: 'wx', mode: 0o600, flush: true });
}

/** Keeps a copy of `sourcePath` as the original of the image at `syncedPath`. */
export async function copyImageOriginal(
  sourcePath: string,
  syncedPath: string,
  fileRefId: string,
): Promise<void> {
  const folder = originalsFolder(syncedPath);
  await mkdir(folder, { recursive: true });
  const target = join(folder, fileRefId + extname(sourcePath));
  await copyToDisk(sourcePath, target, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
  // A copy has the rights of the user's own file.
  await chmod(target, 0o600);
}

export async function findImageOriginal(syncedPath: string, fileRefId: string): Promise<string | null> {
  const folder = originalsFolder(syncedPath);
  const name = (await namesIn(folder)).find((candidate) => parse(candidate).name === fileRefId);
  return name ? join(folder, name) : null;
}

/** Deletes the originals of images that no longer exist, and answers how many. Other files are left alone. */
export async function removeUnreferencedImageOriginals(
  store: DataStore,
  filesDirectory: string,
): Promise<number> {
  const folder = join(filesDirectory, ORIGINALS_FOLDER);
  // Listed before the references are read, so that an image added meanwhile is never taken for an old one.
  const names = (await namesIn(folder)).filter((name) => UUID.test(parse(name).name));
  if (names.length === 0) return 0;

  const images = await readAll<{ id: string }>(
    store,
    sql`SELECT id FROM file_refs WHERE kind = 'image' AND ${activeRowSql()}`,
  );
  const live = new Set(images.map(({ id }) => id));
  const unreferenced = names.filter((name) => !live.has(parse(name).name));
  for (const name of unreferenced) await rm(join(folder, name), { force: true });
  return unreferenced.length;
}

async function namesIn(folder: string): Promise<string[]> {
  try {
    return await readdir(folder);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return [];
    throw error;
  }
}
