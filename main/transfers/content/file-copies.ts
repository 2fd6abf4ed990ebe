import { createHash, randomUUID } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { mkdir, rename, rm, stat, statfs } from 'node:fs/promises';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { flushFolder } from '#main/foundation/files/replace-file.ts';
import { inodeOf } from '#main/notes/files/file-metadata-repository.ts';
import { findImageOriginal } from '#main/notes/files/image-originals.ts';
import { fittingName } from '#main/notes/files/stored-files.ts';
import { CodedError } from '#shared/coded-error.ts';
import { FILES_AT_ONCE, ROOM_BESIDE_COPIES_BYTES } from '../constants.ts';
import type { TransferFile } from '../journal/journal.ts';
import type { MovedFiles } from './moved-files.ts';

const PIECE_BYTES = 1024 * 1024;
const UNFINISHED = '.partial';

interface Digest {
  readonly hash: string;
  readonly size: number;
}

/** Reads the file; with `copy`, writes it there, too, down to the disk. */
async function digestFile(file: string, signal?: AbortSignal, copy?: string): Promise<Digest> {
  const digest = createHash('sha256');
  let size = 0;
  const read = async function* (pieces: AsyncIterable<Buffer>) {
    for await (const piece of pieces) {
      digest.update(piece);
      size += piece.length;
      if (copy) yield piece;
    }
  };
  const source = createReadStream(file, { highWaterMark: PIECE_BYTES });
  const options = signal ? { signal } : {};
  if (copy) {
    const target = createWriteStream(copy, { mode: 0o600, flush: true, highWaterMark: 4 * PIECE_BYTES });
    await pipeline(source, read, target, options);
  } else {
    await pipeline(
      source,
      read,
      async (pieces: AsyncIterable<Buffer>) => {
        for await (const _ of pieces);
      },
      options,
    );
  }
  return { hash: digest.digest('hex'), size };
}

/** A few at a time: most of them wait for the disk. The first failure ends all. */
export async function forEachFile<File>(
  files: Iterable<File>,
  work: (file: File) => Promise<unknown>,
): Promise<void> {
  const left = files[Symbol.iterator]();
  let hasFailed = false;
  const workThrough = async () => {
    for (let next = left.next(); !next.done && !hasFailed; next = left.next()) {
      await work(next.value).catch((error) => {
        hasFailed = true;
        throw error;
      });
    }
  };
  const results = await Promise.allSettled(Array.from({ length: FILES_AT_ONCE }, workThrough));
  const failure = results.find((result) => result.status === 'rejected');
  if (failure) throw failure.reason;
}

/** Says once and for all what is copied and where to: a move that goes on finds its copies again. */
export async function planCopies(
  { files, references }: MovedFiles,
  /** The new ids of file references. */
  newIds: ReadonlyMap<string, string>,
  signal?: AbortSignal,
): Promise<TransferFile[]> {
  const plan: TransferFile[] = [];
  await forEachFile(files.values(), async ({ path: source, folder }) => {
    const { name, ext } = path.parse(source);
    const target = path.join(folder, fittingName(name, `-${randomUUID().slice(0, 8)}${ext}`));
    plan.push({ source, target, ...(await digestFile(source, signal)) });
  });
  // Notes show reduced pictures; the user's own lie beside them under the names of their references.
  for (const [reference, file] of references) {
    const original = file && (await findImageOriginal(file, reference));
    if (!original) continue;
    const target = path.join('files', 'originals', newIds.get(reference) + path.extname(original));
    plan.push({ source: original, target, ...(await digestFile(original, signal)) });
  }
  return plan;
}

/** A full disk would keep every note from being saved. */
async function assertRoom(wanted: number, folder: string): Promise<void> {
  const { bavail, bsize } = await statfs(folder);
  if (wanted > 0 && bavail * bsize < wanted + ROOM_BESIDE_COPIES_BYTES)
    throw new CodedError('transfer_no_room');
}

/** Before anything is held: notes would wait for room, and nobody could write in them. */
export async function assertRoomForAll({ files }: MovedFiles, folder: string): Promise<void> {
  let wanted = 0;
  for (const file of files.keys()) wanted += (await stat(file)).size;
  await assertRoom(wanted, folder);
}

export async function assertRoomFor(plan: readonly TransferFile[], folder: string): Promise<void> {
  let wanted = 0;
  for (const { target, size } of plan) {
    const copy = await stat(path.join(folder, target)).catch(() => null);
    if (copy?.size !== size) wanted += size;
  }
  await assertRoom(wanted, folder);
}

/**
 * Copies what isn't there yet. File systems give the number of a deleted file to a new one: `isTaken` says of a number
 * whether the account still has a record under it.
 */
export async function copyFile(
  { source, target, hash, size }: TransferFile,
  folder: string,
  isTaken: (inode: string) => Promise<boolean>,
  signal?: AbortSignal,
): Promise<void> {
  const copy = path.join(folder, target);
  // It has its name only once all of it is on the disk.
  if ((await stat(copy).catch(() => null))?.size === size) return;
  await mkdir(path.dirname(copy), { recursive: true });
  const attempts: string[] = [];
  try {
    for (;;) {
      const attempt = copy + UNFINISHED + (attempts.length || '');
      attempts.push(attempt);
      const written = await digestFile(source, signal, attempt);
      if (written.hash !== hash || written.size !== size) throw new CodedError('transfer_attachment_changed');
      // While the first one holds the number, the second gets another.
      if (await isTaken(inodeOf(await stat(attempt, { bigint: true })))) continue;
      await rename(attempt, copy);
      flushFolder(path.dirname(copy));
      return;
    }
  } finally {
    for (const attempt of attempts) await rm(attempt, { force: true });
  }
}

/** Whether both sides of a copy are what they were when the move looked at its files. */
export async function assertSameFiles(
  plan: readonly TransferFile[],
  folder: string,
  signal?: AbortSignal,
): Promise<void> {
  await forEachFile(plan, async ({ source, target, hash, size }) => {
    for (const file of [source, path.join(folder, target)]) {
      const now = await digestFile(file, signal);
      if (now.hash !== hash || now.size !== size) throw new CodedError('transfer_attachment_changed');
    }
  });
}

export async function removeCopies(plan: readonly TransferFile[], folder: string): Promise<void> {
  for (const { target } of plan) {
    const copy = path.join(folder, target);
    await rm(copy, { force: true });
    await rm(copy + UNFINISHED, { force: true });
  }
}
