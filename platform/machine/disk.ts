import { copyFile, lstat, open, readdir } from 'node:fs/promises';
import path from 'node:path';

/**
 * Completes when a file, or a folder with all that lies in it, has reached the disk: the system keeps it in memory for half
 * a minute, and a power cut would leave the name with nothing.
 */
export async function syncToDisk(place: string): Promise<void> {
  const about = await lstat(place);
  if (about.isDirectory()) {
    for (const name of await readdir(place)) await syncToDisk(path.join(place, name));
  } else if (!about.isFile()) return;
  const handle = await open(place, 'r');
  try {
    await handle.sync();
  } finally {
    await handle.close();
  }
}

/** For copies whose source may go. `mode` is that of `copyFile`. */
export async function copyToDisk(from: string, to: string, mode?: number): Promise<void> {
  await copyFile(from, to, mode);
  await syncToDisk(to);
}
