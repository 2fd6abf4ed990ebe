import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import type { DataStore } from '#main/database/store/data-store.ts';
import { isStoredByOrvo } from './own-files.ts';

/** What becomes of a stored file that nothing uses any more: the system's trash, or gone for good. */
export type FileDisposition = 'trash' | 'delete';

export type AlsoWrite = (transaction: DataStore) => Promise<unknown>;

export interface FileDisposalOptions {
  readonly fileDisposition?: FileDisposition;
  /** For the deletion of many notes: the caller removes unused file records itself, once, at the end. */
  readonly leavesFileRecords?: boolean;
  /** Written together with the deletion, or neither is. Only for a single component. */
  readonly alsoWrite?: AlsoWrite;
}

let moveToTrash: ((path: string) => Promise<void>) | null = null;

/** The core hands in the desktop's trash once, when it starts. */
export function connectSystemTrash(move: (path: string) => Promise<void>): void {
  moveToTrash = move;
}

/** Fails when the file is still in its place afterwards. A file that the user keeps elsewhere is left alone. */
export async function disposeFile(path: string, disposition: FileDisposition): Promise<void> {
  if (!existsSync(path) || !(await isStoredByOrvo(path))) return;
  if (disposition === 'delete') return rm(path);
  if (!moveToTrash) throw new Error('The system trash is unavailable');
  await moveToTrash(path);
}

/** Goes on after a failure; in the end fails with all of them. */
export async function disposeFiles(paths: readonly string[], disposition: FileDisposition): Promise<void> {
  const results = await Promise.allSettled(paths.map((path) => disposeFile(path, disposition)));
  const failures = results.flatMap((result) => (result.status === 'rejected' ? [result.reason] : []));
  if (failures.length > 0)
    throw new AggregateError(failures, `${failures.length} files could not be removed`);
}
