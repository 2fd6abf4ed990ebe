import { randomUUID } from 'node:crypto';
import { type FileHandle, mkdir, open, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import type { DataStore } from '#main/database/data-store.ts';
import { getStoragePath } from '#main/database/paths.ts';
import { readFirst, sql } from '#main/database/sql.ts';
import { getDataStore } from '#main/database/swappable-data-store.ts';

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

/** Holds the path of each new file that no row names yet. */
const marksFolder = () => getStoragePath('unrecorded');
const beingRecorded = new Set<string>();

export interface NewFile {
  folder: string;
  originalFileName: string;
  bytes: Uint8Array;
  /** Hears the bytes written so far, 0 once the name is chosen. */
  onWritten?: (written: number) => void;
}

/**
 * Writes a file under the first free name: "a.pdf", "a (1).pdf", … Two uploads at once never get the same one. `record`
 * then writes the rows that name it. A crash before its end leaves a file that `removeUnrecordedFiles` finds.
 */
export async function storeNewFile<T>(
  { folder, originalFileName, bytes, onWritten = () => {} }: NewFile,
  record: (path: string) => Promise<T>,
): Promise<T> {
  const { path, file } = await createUniqueFile(folder, originalFileName);
  return untilRecorded(path, async () => {
    await writeWhole(path, file, bytes, onWritten);
    return record(path);
  });
}

/** For `work` that makes a file and writes the rows that name it. */
export async function untilRecorded<T>(path: string, work: () => Promise<T>): Promise<T> {
  const mark = join(marksFolder(), randomUUID());
  beingRecorded.add(path);
  try {
    await mkdir(marksFolder(), { recursive: true });
    await writeFile(mark, path);
  } catch (error) {
    // Without the mark a crash may leave the file behind, which is no reason to refuse it.
    console.warn('[Notes] A new file could not be marked:', error);
  }
  try {
    return await work();
  } finally {
    await rm(mark, { force: true });
    beingRecorded.delete(path);
  }
}

/** The user still has what a crash kept from becoming part of a note, and will add it again. */
export async function removeUnrecordedFiles(store: DataStore = getDataStore()): Promise<void> {
  const names = await readdir(marksFolder()).catch(() => []);
  for (const mark of names.map((name) => join(marksFolder(), name))) {
    const path = await readFile(mark, 'utf8').catch(() => '');
    if (beingRecorded.has(path)) continue;
    const isRecorded = await readFirst(store, sql`SELECT 1 FROM file_metadata WHERE file_path = ${path}`);
    // Without a path: the crash came while the mark was written.
    if (path && !isRecorded) {
      console.log('[Notes] Removing a file that never became part of a note:', path);
      await rm(path, { force: true });
    }
    await rm(mark, { force: true });
  }
}

/** A file that can't be finished goes again. */
async function writeWhole(
  path: string,
  file: FileHandle,
  bytes: Uint8Array,
  onWritten: (written: number) => void,
): Promise<void> {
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
