import { createPublicKey, verify } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { mkdir, readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { hashFile } from '#main/foundation/files/hash-file.ts';
import { replaceFile } from '#main/foundation/files/replace-file.ts';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';

/** What the feed says of the latest version. */
export interface PublishedUpdate {
  version: string;
  /** Of the package, also relative to the feed's own address. */
  url: string;
  /** Of the package, in hexadecimal digits. */
  sha256: string;
  /** Base64: Ed25519 over the version, a line feed and the digest. So nobody can offer an old package as a new one. */
  signature: string;
}

export interface DownloadedUpdate extends PublishedUpdate {
  file: string;
}

/** A server that falls silent must not keep the update from being tried again. */
const SILENCE_TIMEOUT_MS = 60_000;

export async function readFeed(feedUrl: string): Promise<PublishedUpdate> {
  const reply = await networkFetch(feedUrl, { cache: 'no-cache' }, { includesBody: true });
  if (!reply.ok) throw new Error(`The update feed answered ${reply.status}`);
  const update: unknown = await reply.json();
  if (!isPublishedUpdate(update)) throw new Error('The update feed is not valid');
  return { ...update, url: new URL(update.url, feedUrl).href };
}

function isPublishedUpdate(value: unknown): value is PublishedUpdate {
  const update = (value ?? {}) as Record<string, unknown>;
  return ['version', 'url', 'sha256', 'signature'].every((name) => typeof update[name] === 'string');
}

/** `key` is the public key, as the base64 of its DER form. */
function checkSignature({ version, sha256, signature }: PublishedUpdate, key: string): void {
  const publicKey = createPublicKey({ key: Buffer.from(key, 'base64'), format: 'der', type: 'spki' });
  const statement = Buffer.from(`${version}\n${sha256}`);
  if (!verify(null, statement, publicKey, Buffer.from(signature, 'base64'))) {
    throw new Error('The signature of the update is not valid');
  }
}

/** Throws unless the file is the very package that was signed. Files can change while they wait on the disk. */
export async function verifyUpdate(update: DownloadedUpdate, key: string): Promise<void> {
  checkSignature(update, key);
  if ((await hashFile(update.file)) !== update.sha256.toLowerCase()) throw new Error('The update is damaged');
}

/** The package is in `folder` afterwards, which is this function's own, and is found there by later starts. */
export async function downloadUpdate(
  update: PublishedUpdate,
  options: { folder: string; key: string; onProgress: (percent: number) => void },
): Promise<DownloadedUpdate> {
  const { folder, key, onProgress } = options;
  checkSignature(update, key);
  await rm(folder, { recursive: true, force: true });
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const extension = /\.\w{1,10}$/.exec(new URL(update.url).pathname)?.[0] ?? '';
  const downloaded = { ...update, file: path.join(folder, `package${extension}`) };

  const silence = new AbortController();
  const timer = setTimeout(() => silence.abort(), SILENCE_TIMEOUT_MS);
  try {
    const reply = await networkFetch(update.url, { signal: silence.signal });
    if (!reply.ok || !reply.body) throw new Error(`The update’s server answered ${reply.status}`);
    const size = Number(reply.headers.get('content-length'));
    let received = 0;
    const progress = new Transform({
      transform(chunk: Buffer, _encoding, done) {
        timer.refresh();
        received += chunk.length;
        if (size > 0) onProgress(Math.min(100, Math.floor((received / size) * 100)));
        done(null, chunk);
      },
    });
    await pipeline(reply.body, progress, createWriteStream(downloaded.file, { mode: 0o700 }));
  } finally {
    clearTimeout(timer);
  }
  await verifyUpdate(downloaded, key);
  replaceFile(path.join(folder, 'update.json'), JSON.stringify(downloaded));
  return downloaded;
}

/** An update that was downloaded by an earlier start and never installed. */
export async function findDownloadedUpdate(folder: string, key: string): Promise<DownloadedUpdate | null> {
  try {
    const found: unknown = JSON.parse(await readFile(path.join(folder, 'update.json'), 'utf8'));
    if (!isPublishedUpdate(found)) return null;
    const { file } = found as DownloadedUpdate;
    if (path.dirname(file) !== folder) return null;
    await verifyUpdate(found as DownloadedUpdate, key);
    return found as DownloadedUpdate;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
      console.warn('[AppUpdate] The downloaded update can’t be used:', error);
    }
    return null;
  }
}
