import { isUtf8 } from 'node:buffer';
import { createWriteStream } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import path from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { createInflateRaw } from 'node:zlib';

/**
 * Unpacks the ZIP archives that come into Orvo: extensions, and exports of other note takers. They come from anywhere, so
 * nothing of them gets outside of the given folder.
 */

const END_SIGNATURE = 0x06054b50;
const END_SIZE = 22;
const LONGEST_COMMENT = 0xffff;
const ENTRY_SIGNATURE = 0x02014b50;
const ENTRY_SIZE = 46;
const LOCAL_SIGNATURE = 0x04034b50;
const LOCAL_SIZE = 30;
/** The real size stands in a record of the larger format. */
const ZIP64_SIZE = 0xffffffff;
/** A few bytes can hold gigabytes. Extensions bring some hundred megabytes of programs with them. */
const MOST_UNPACKED_BYTES = 1 << 30;

interface Entry {
  readonly name: string;
  readonly isEncrypted: boolean;
  readonly method: number;
  readonly compressedSize: number;
  readonly size: number;
  /** Where the file's own header is. */
  readonly offset: number;
}

/** What was written before a failure stays: callers unpack into a fresh folder and remove it then. */
export async function extractZipToDirectory(
  bytes: Uint8Array,
  destinationDir: string,
  mostBytes = MOST_UNPACKED_BYTES,
): Promise<void> {
  const archive = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const entries = readEntries(archive);
  // No file may become larger than its entry says, so this holds for what is written too.
  const total = entries.reduce((sum, { size }) => sum + size, 0);
  if (total > mostBytes) throw new Error(`The zip would unpack to ${total} bytes, more than ${mostBytes}`);
  await mkdir(destinationDir, { recursive: true });
  for (const entry of entries) {
    const file = pathInside(destinationDir, entry.name);
    const packed = packedBytes(archive, entry);
    await mkdir(path.dirname(file), { recursive: true });
    await unpack(packed, entry, file);
  }
}

/** All files; folders come with the files in them. */
function readEntries(archive: Buffer): Entry[] {
  const end = findEndOfCentralDirectory(archive);
  const entries: Entry[] = [];
  let place = archive.readUInt32LE(end + 16);
  for (let left = archive.readUInt16LE(end + 10); left > 0; left--) {
    const { entry, next } = readEntry(archive, place);
    place = next;
    if (entry.name === '' || entry.name.endsWith('/')) continue;
    if (entry.isEncrypted) throw new Error('Encrypted plugin zips are not supported');
    if (entry.size === ZIP64_SIZE || entry.compressedSize === ZIP64_SIZE) {
      throw new Error('Zip64 plugin bundles are not supported');
    }
    entries.push(entry);
  }
  return entries;
}

function findEndOfCentralDirectory(archive: Buffer): number {
  const last = archive.length - END_SIZE;
  for (let place = last; place >= Math.max(0, last - LONGEST_COMMENT); place--) {
    if (archive.readUInt32LE(place) === END_SIGNATURE) return place;
  }
  throw new Error('Invalid zip: end of central directory not found');
}

const startsWith = (archive: Buffer, place: number, signature: number, size: number) =>
  place + size <= archive.length && archive.readUInt32LE(place) === signature;

function readEntry(archive: Buffer, place: number): { entry: Entry; next: number } {
  if (!startsWith(archive, place, ENTRY_SIGNATURE, ENTRY_SIZE)) {
    throw new Error('Invalid zip: central directory entry is corrupt');
  }
  const nameEnd = place + ENTRY_SIZE + archive.readUInt16LE(place + 28);
  const name = archive.subarray(place + ENTRY_SIZE, nameEnd);
  return {
    entry: {
      // In the code page of some old computer different names stay different; as UTF-8 one file would replace the other.
      name: name.toString(isUtf8(name) ? 'utf8' : 'latin1'),
      isEncrypted: (archive.readUInt16LE(place + 8) & 1) === 1,
      method: archive.readUInt16LE(place + 10),
      compressedSize: archive.readUInt32LE(place + 20),
      size: archive.readUInt32LE(place + 24),
      offset: archive.readUInt32LE(place + 42),
    },
    next: nameEnd + archive.readUInt16LE(place + 30) + archive.readUInt16LE(place + 32),
  };
}

function pathInside(folder: string, name: string): string {
  const file = path.resolve(folder, name);
  const inside = path.relative(folder, file);
  if (inside === '' || inside.startsWith('..') || path.isAbsolute(inside)) {
    throw new Error(`Invalid zip entry path: ${name}`);
  }
  return file;
}

function packedBytes(archive: Buffer, { name, method, offset, compressedSize }: Entry): Buffer {
  if (!startsWith(archive, offset, LOCAL_SIGNATURE, LOCAL_SIZE)) {
    throw new Error(`Invalid zip: local header missing for ${name}`);
  }
  if (method !== 0 && method !== 8) {
    throw new Error(`Unsupported zip compression method ${method} for ${name}`);
  }
  const start = offset + LOCAL_SIZE + archive.readUInt16LE(offset + 26) + archive.readUInt16LE(offset + 28);
  return archive.subarray(start, start + compressedSize);
}

/** Piece by piece, so that a large file needs no memory; one that isn't as long as its entry says doesn't stay. */
async function unpack(packed: Buffer, { name, method, size }: Entry, file: string): Promise<void> {
  let length = 0;
  async function* counted(pieces: AsyncIterable<Buffer>) {
    for await (const piece of pieces) {
      length += piece.length;
      if (length > size) break;
      yield piece;
    }
  }
  let cause: unknown;
  try {
    const content = Readable.from([packed]);
    await pipeline(
      method === 0 ? content : content.pipe(createInflateRaw()),
      counted,
      createWriteStream(file),
    );
  } catch (error) {
    if ((error as NodeJS.ErrnoException).syscall) throw error;
    cause = error;
  }
  if (cause === undefined && length === size) return;
  await rm(file, { force: true });
  throw new Error(`Invalid zip: size mismatch for ${name}`, { cause });
}
