import { isUtf8 } from 'node:buffer';
import { mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { promisify } from 'node:util';
import { inflateRaw } from 'node:zlib';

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
export async function extractZipToDirectory(bytes: Uint8Array, destinationDir: string): Promise<void> {
  const archive = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const end = findEndOfCentralDirectory(archive);
  await mkdir(destinationDir, { recursive: true });
  let place = archive.readUInt32LE(end + 16);
  for (let left = archive.readUInt16LE(end + 10); left > 0; left--) {
    const { entry, next } = readEntry(archive, place);
    place = next;
    // Folders come with the files in them.
    if (entry.name === '' || entry.name.endsWith('/')) continue;
    if (entry.isEncrypted) throw new Error('Encrypted plugin zips are not supported');
    if (entry.size === ZIP64_SIZE || entry.compressedSize === ZIP64_SIZE) {
      throw new Error('Zip64 plugin bundles are not supported');
    }
    const file = pathInside(destinationDir, entry.name);
    const content = await unpack(archive, entry);
    await mkdir(path.dirname(file), { recursive: true });
    await writeFile(file, content);
  }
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

async function unpack(archive: Buffer, entry: Entry): Promise<Buffer> {
  const { name, method, offset, compressedSize, size } = entry;
  if (!startsWith(archive, offset, LOCAL_SIGNATURE, LOCAL_SIZE)) {
    throw new Error(`Invalid zip: local header missing for ${name}`);
  }
  const start = offset + LOCAL_SIZE + archive.readUInt16LE(offset + 26) + archive.readUInt16LE(offset + 28);
  const packed = archive.subarray(start, start + compressedSize);
  if (method !== 0 && method !== 8) {
    throw new Error(`Unsupported zip compression method ${method} for ${name}`);
  }
  const content = method === 0 ? packed : await inflate(packed, size, name);
  if (content.length !== size) throw new Error(`Invalid zip: size mismatch for ${name}`);
  return content;
}

/** Never more than the entry says: a few bytes can hold gigabytes. */
async function inflate(packed: Buffer, size: number, name: string): Promise<Buffer> {
  try {
    return await promisify(inflateRaw)(packed, { maxOutputLength: Math.max(size, 1) });
  } catch (cause) {
    throw new Error(`Invalid zip: size mismatch for ${name}`, { cause });
  }
}
