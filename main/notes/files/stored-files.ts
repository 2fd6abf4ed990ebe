import { type FileHandle, open, rm } from 'node:fs/promises';
import { join, parse } from 'node:path';

/** Files that come from windows get their own names in the storage folders, with a number where a name is taken. */

/** The last part of a path that may come from any system. */
export function lastPathPart(fileName: string): string {
  return fileName.split(/[\\/]/).at(-1) ?? '';
}

/** What stands after the last dot, in lower case; empty without one. */
export function extensionOf(fileName: string): string {
  return parse(`_${fileName}`).ext.slice(1).toLowerCase();
}

export function titleOf(fileName: string): string {
  return extensionOf(fileName) ? fileName.slice(0, fileName.lastIndexOf('.')) : fileName;
}

const CHUNK_BYTES = 1024 * 1024;

/**
 * Writes a file under the first free name: "a.pdf", "a (1).pdf", … Two uploads at once never get the same one.
 * `onWritten` hears the bytes written so far, 0 once the name is chosen. A file that can't be finished goes again.
 */
export async function writeUniqueFile(
  folder: string,
  originalFileName: string,
  bytes: Uint8Array,
  onWritten: (written: number) => void = () => {},
): Promise<string> {
  const { path, file } = await createUniqueFile(folder, originalFileName);
  onWritten(0);
  try {
    for (let written = 0; written < bytes.length; ) {
      const chunk = bytes.subarray(written, written + CHUNK_BYTES);
      await file.writeFile(chunk);
      written += chunk.length;
      onWritten(written);
    }
    await file.sync();
  } catch (error) {
    await rm(path, { force: true });
    throw error;
  } finally {
    await file.close();
  }
  return path;
}

async function createUniqueFile(
  folder: string,
  originalFileName: string,
): Promise<{ path: string; file: FileHandle }> {
  const { name, ext } = parse(originalFileName);
  for (let number = 0; ; number++) {
    const path = join(folder, number === 0 ? originalFileName : `${name} (${number})${ext}`);
    try {
      return { path, file: await open(path, 'wx') };
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}
