/*
 * Fetches one file in a single attempt and streams it to disk, reporting progress as the chunks
 * pass. One abort signal spans the redirects and the body, and its timer starts anew with each
 * chunk. Redirects are resolved first, so the target file is opened only once a 200 has come, and
 * a failure before that leaves whatever lay there untouched.
 */
import { createWriteStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { ModelDownloadError } from './download-error.ts';

const MAXIMUM_REDIRECTS = 10;
/** Large models take hours on slow lines, but a server that falls silent would be waited for until Orvo ends. */
const SILENCE_TIMEOUT_MS = 60_000;

export interface TransferProgress {
  /** 0 to 1. */
  ratio: number;
  received: number;
  total: number;
}

/** Writes what is at `url` to `file`, following redirects; a failed transfer leaves no file. */
export async function downloadFileWithProgress(
  url: string,
  file: string,
  {
    expectedSize = 0,
    onProgress,
  }: { expectedSize?: number; onProgress: (progress: TransferProgress) => void },
): Promise<void> {
  const silence = new AbortController();
  const timer = setTimeout(() => silence.abort(), SILENCE_TIMEOUT_MS);
  try {
    const reply = await follow(url, silence.signal);
    const header = reply.headers.get('content-length') ?? '0';
    const total = /^\s*\d/.test(header) ? Number.parseInt(header, 10) : expectedSize;
    let received = 0;
    const counter = new Transform({
      transform(chunk: Buffer, _encoding, done) {
        // Limits the gap between chunks, not the whole transfer: a download of hours goes on as
        // long as no gap reaches 60 seconds.
        timer.refresh();
        received += chunk.length;
        // Without a known total there is no ratio to give, and dividing by 0 would yield Infinity.
        if (total > 0) onProgress({ ratio: received / total, received, total });
        done(null, chunk);
      },
    });
    try {
      // The pipeline waits for the disk when it is slower than the network, and rejects if any
      // stage fails, an abort included. A reply without a body makes an empty file.
      await pipeline(reply.body ?? [], counter, createWriteStream(file, { mode: 0o600 }));
    } catch (error) {
      // A failure to remove the file is swallowed so that the caller hears why the transfer broke.
      await rm(file, { force: true }).catch(() => {});
      throw ModelDownloadError.fromUnknown(error, 'NETWORK_ERROR');
    }
  } finally {
    clearTimeout(timer);
  }
}

async function follow(url: string, signal: AbortSignal, redirects = 0): Promise<Response> {
  // Ten redirects are followed, which makes eleven requests at most.
  if (redirects > MAXIMUM_REDIRECTS) throw new ModelDownloadError('NETWORK_ERROR', 'Too many redirects');
  let reply: Response;
  try {
    reply = await networkFetch(url, { redirect: 'manual', signal }, { timeoutMs: 0 });
  } catch (cause) {
    throw new ModelDownloadError('NETWORK_ERROR', 'Model file request failed', cause);
  }
  const { status, statusText } = reply;
  if (!status) {
    throw new ModelDownloadError('NETWORK_ERROR', 'Model file response is missing a status code');
  }
  if (status === 200) return reply;
  // What isn't read keeps its connection.
  await reply.body?.cancel();
  // Other successes, such as 204 or 206, are refused too, as they don't bring the whole file.
  if (status < 300 || status > 399) throw ModelDownloadError.fromHttpStatus(status, statusText);
  const location = reply.headers.get('location');
  if (!location) throw new ModelDownloadError('NETWORK_ERROR', 'Model file redirect is missing a location');
  // A relative location is resolved against the address that sent it, not against the first one.
  return follow(new URL(location, url).href, signal, redirects + 1);
}
