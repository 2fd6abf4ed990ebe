import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { type FileHandle, mkdir, open, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, join, parse } from 'node:path';
import { getStoragePath } from '#main/database/paths.ts';
import { disposeFile } from './file-disposal.ts';
import { FileMetadataRepository } from './file-metadata-repository.ts';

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
/** What file systems take: no more than 85 letters in Korean. */
const MAX_NAME_BYTES = 255;

/** Holds the path of each file that no row names yet, or none any more. */
const marksFolder = () => getStoragePath('unrecorded');
const unrecorded = new Set<string>();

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
  for (let number = 0; ; number++) {
    const path = join(folder, numberedName(originalFileName, number));
    if (existsSync(path)) continue;
    const stored = await whileUnrecorded(path, async () => {
      const file = await createFile(path);
      if (!file) return null;
      await writeWhole(path, file, bytes, onWritten);
      return { result: await record(path) };
    });
    if (stored) return stored.result;
  }
}

/** For `work` that makes a file and writes the rows that name it, or that removes both. */
export async function whileUnrecorded<T>(path: string, work: () => Promise<T>): Promise<T> {
  const unmark = await markUnrecorded(path);
  try {
    return await work();
  } finally {
    await unmark();
  }
}

/** The result takes the mark away. */
export async function markUnrecorded(path: string): Promise<() => Promise<void>> {
  const mark = join(marksFolder(), randomUUID());
  unrecorded.add(path);
  try {
    await mkdir(marksFolder(), { recursive: true });
    await writeFile(mark, path);
  } catch (error) {
    // Without the mark a crash may leave the file behind, which is no reason to refuse it.
    console.warn('[Notes] A new file could not be marked:', error);
  }
  return async () => {
    await rm(mark, { force: true });
    unrecorded.delete(path);
  };
}

/** The user still has what a crash kept from becoming part of a note, and will add it again. */
export async function removeUnrecordedFiles(): Promise<void> {
  const metadata = new FileMetadataRepository();
  const unused = new Map((await metadata.getUnusedFiles()).map((file) => [file.file_path, file.inode]));
  const names = await readdir(marksFolder()).catch(() => []);
  for (const mark of names.map((name) => join(marksFolder(), name))) {
    const path = await readFile(mark, 'utf8').catch(() => '');
    if (unrecorded.has(path)) continue;
    const inode = unused.get(path);
    // Without a path: the crash came while the mark was written.
    if (path && (inode || !(await metadata.getFileByPath(path)))) {
      console.log('[Notes] Removing a file that never became part of a note:', path);
      await rm(path, { force: true });
      if (inode) await metadata.deleteFile(inode);
      unused.delete(path);
    }
    await rm(mark, { force: true });
  }
  await finishDeletions(metadata, unused);
}

/** The folders whose files go with the components that they belong to. Images in texts stay. */
const COMPONENT_FILES = ['slides', 'recordings', 'videos'];

/** Where a file has a record but no use, a crash came between the end of its note and its own. */
async function finishDeletions(
  metadata: FileMetadataRepository,
  unused: ReadonlyMap<string, string>,
): Promise<void> {
  const folders = COMPONENT_FILES.map(getStoragePath);
  for (const [path, inode] of unused) {
    if (unrecorded.has(path) || !folders.includes(dirname(path))) continue;
    try {
      await disposeFile(path, 'trash');
      await metadata.deleteFile(inode);
    } catch (error) {
      console.error('[Notes] The file of a deleted note remains:', path, error);
    }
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

function numberedName(fileName: string, number: number): string {
  const { name, ext } = parse(fileName);
  return fittingName(name, number === 0 ? ext : ` (${number})${ext}`);
}

/** Null when another upload has just taken the name. */
async function createFile(path: string): Promise<FileHandle | null> {
  try {
    return await open(path, 'wx');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return null;
    throw error;
  }
}

/** A name with its ending, without its last letters where the two are too long. */
export function fittingName(name: string, ending: string): string {
  const letters = [...name];
  while (Buffer.byteLength(letters.join('') + ending) > MAX_NAME_BYTES && letters.length > 1) letters.pop();
  return letters.join('') + ending;
}
