import { constants } from 'node:fs';
import { cp, lstat, mkdir, open, rename, rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, extname, join, relative, resolve } from 'node:path';
import { syncToDisk } from '../../machine/disk.ts';

/**
 * The trash as freedesktop.org lays it down: one in the user's data folder, and one at the top of every other file
 * system. `files` holds what was thrown away, `info` where it came from.
 */

interface TrashFolder {
  folder: string;
  /** Origins are kept relative to the top folder of another file system, as it may be mounted elsewhere later. */
  top: string | null;
}

const LONGEST_NAME_BYTES = 255 - '.trashinfo'.length - '.9999'.length;

/** Rejects with the reason when the file is still in its place. */
export async function moveToTrash(path: string, environment: NodeJS.ProcessEnv = process.env): Promise<void> {
  const file = resolve(path);
  const { dev } = await lstat(file);
  const home = await homeTrash(environment);
  const near = home.device === dev ? home : await trashOfFileSystem(file, dev);
  if (near && (await moveInto(near, file, rename))) return;
  // No trash can be had over there, or the file system only looks like one: copy, and delete when the copy is whole.
  const copied = await moveInto(home, file, async (from, to) => {
    try {
      await cp(from, to, {
        recursive: true,
        preserveTimestamps: true,
        verbatimSymlinks: true,
        errorOnExist: true,
        force: false,
        mode: constants.COPYFILE_FICLONE,
      });
      await syncToDisk(to);
    } catch (error) {
      await rm(to, { recursive: true, force: true });
      throw error;
    }
  });
  if (!copied) throw new Error(`No room in the trash for ${file}`);
  await rm(file, { recursive: true });
}

async function homeTrash(environment: NodeJS.ProcessEnv): Promise<TrashFolder & { device: number }> {
  const data = environment.XDG_DATA_HOME;
  const folder = join(
    data?.startsWith('/') ? data : join(environment.HOME || homedir(), '.local/share'),
    'Trash',
  );
  await mkdir(folder, { recursive: true, mode: 0o700 });
  return { folder, top: null, device: (await lstat(folder)).dev };
}

async function trashOfFileSystem(file: string, device: number): Promise<TrashFolder | null> {
  const user = process.getuid?.() ?? 0;
  let top = dirname(file);
  for (let above = dirname(top); above !== top; above = dirname(top)) {
    if ((await lstat(above)).dev !== device) break;
    top = above;
  }
  // A shared trash counts only when nobody can have planted or can replace this user's folder in it.
  const shared = await lstat(join(top, '.Trash')).catch(() => null);
  const isSafe = shared?.isDirectory() && (shared.mode & 0o1000) !== 0;
  const candidates = [...(isSafe ? [join(top, '.Trash', `${user}`)] : []), join(top, `.Trash-${user}`)];
  for (const folder of candidates) {
    await mkdir(folder, { mode: 0o700 }).catch(() => {});
    const found = await lstat(folder).catch(() => null);
    if (found?.isDirectory() && found.uid === user) return { folder, top };
  }
  return null;
}

/** False when this trash can't take the file and another may. */
async function moveInto(
  trash: TrashFolder,
  file: string,
  move: (from: string, to: string) => Promise<void>,
): Promise<boolean> {
  try {
    await mkdir(join(trash.folder, 'files'), { recursive: true, mode: 0o700 });
    await mkdir(join(trash.folder, 'info'), { recursive: true, mode: 0o700 });
  } catch {
    return false;
  }
  const origin = trash.top ? relative(trash.top, file) : file;
  for (let attempt = 1; attempt < 10_000; attempt++) {
    const name = nameInTrash(file, attempt);
    const target = join(trash.folder, 'files', name);
    const info = join(trash.folder, 'info', `${name}.trashinfo`);
    // Writing the information first takes the name: two programs may be throwing away at once.
    if (!(await writeInfo(info, origin))) continue;
    try {
      // Left there without information by some other program; a rename would replace it.
      if (await lstat(target).catch(() => null)) {
        await rm(info);
        continue;
      }
      await move(file, target);
      return true;
    } catch (error) {
      await rm(info, { force: true });
      if ((error as NodeJS.ErrnoException).code === 'EXDEV') return false;
      throw error;
    }
  }
  return false;
}

function nameInTrash(file: string, attempt: number): string {
  const extension = extname(file);
  let stem = basename(file, extension);
  while (Buffer.byteLength(stem + extension) > LONGEST_NAME_BYTES && stem) stem = stem.slice(0, -1);
  return attempt === 1 ? stem + extension : `${stem}.${attempt}${extension}`;
}

async function writeInfo(path: string, origin: string): Promise<boolean> {
  const now = new Date();
  const local = new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString().slice(0, 19);
  const address = origin.split('/').map(encodeURIComponent).join('/');
  try {
    const file = await open(path, 'wx', 0o600);
    try {
      await file.writeFile(`[Trash Info]\nPath=${address}\nDeletionDate=${local}\n`);
    } finally {
      await file.close();
    }
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false;
    throw error;
  }
}
