import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { pipeline } from 'node:stream/promises';

/** In the usual small pieces it takes twice the time. */
const PIECE_BYTES = 1024 * 1024;

/** The SHA-256 of a file of any size, in hexadecimal digits. */
export async function hashFile(file: string, signal?: AbortSignal): Promise<string> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(file, { highWaterMark: PIECE_BYTES }), hash, { signal });
  return hash.digest('hex');
}
