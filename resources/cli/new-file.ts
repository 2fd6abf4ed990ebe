import { constants } from 'node:fs';
import { type FileHandle, open, readlink, realpath, unlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';

/**
 * For `--out`. Agents may run this command outside of their sandbox, so it must not write what they couldn't write
 * themselves: a shell's start file, or another program's settings.
 */

const RULES =
  '--out makes a new file below the working folder or the temporary one, in a folder that is there, and no name on the way may begin with a dot or be a link.';

export interface NewFile {
  readonly path: string;
  write(text: string): Promise<void>;
  /** Nothing came of it. */
  remove(): Promise<void>;
}

export async function createNewFile(name: string): Promise<NewFile> {
  const file = path.resolve(name);
  const folder = path.dirname(file);
  const places = [process.cwd(), await realpath(tmpdir())];
  const isBelow = places.some((place) => file.startsWith(path.join(place, path.sep)));
  if (!isBelow || file.split(path.sep).some((part) => part.startsWith('.'))) throw new Error(RULES);

  // Somebody could put a link into the place of the folder after a look at it; one that is open stays the same.
  const opened = await open(folder, constants.O_RDONLY | constants.O_DIRECTORY | constants.O_NOFOLLOW).catch(
    () => null,
  );
  if (!opened) throw new Error(RULES);
  const within = `/proc/self/fd/${opened.fd}`;
  const place = `${within}/${path.basename(file)}`;
  let handle: FileHandle;
  try {
    if ((await readlink(within)) !== folder) throw new Error(RULES);
    handle = await open(place, 'wx', 0o600);
  } catch (error) {
    await opened.close();
    const isTaken = (error as NodeJS.ErrnoException).code === 'EEXIST';
    throw isTaken ? new Error(`There is a file of that name already. ${RULES}`) : error;
  }
  const close = async () => {
    await handle.close();
    await opened.close();
  };
  return {
    path: file,
    async write(text) {
      await handle.writeFile(text);
      await close();
    },
    async remove() {
      await unlink(place);
      await close();
    },
  };
}
