import { open, rm } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';
import { isLoginPage } from '#main/foundation/network/login-page.ts';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { ModelDownloadError } from './download-error.ts';

const MAXIMUM_REDIRECTS = 10;
/** Large models take hours on slow lines, but a server that falls silent would be waited for until Orvo ends. */
const SILENCE_TIMEOUT_MS = 60_000;
/** How long a transfer may stay broken off before it has failed, and how often it is tried again until then. */
const LONGEST_BREAK_MS = 5 * 60_000;
const RETRY_AFTER_MS = 2000;
const PARTIAL_CONTENT = 206;

export interface TransferProgress {
  /** 0 to 1. */
  ratio: number;
  received: number;
  total: number;
}

/**
 * Writes what is at `url` to `file`, following redirects. Where the server allows it, a transfer that breaks off is
 * continued: a train goes through tunnels, and models have gigabytes. A failed one leaves no file.
 */
export async function downloadFileWithProgress(
  url: string,
  file: string,
  options: { expectedSize?: number; onProgress: (progress: TransferProgress) => void },
): Promise<void> {
  const transfer: Transfer = { url, file, received: 0, total: 0, canContinue: false, ...options };
  for (;;) {
    try {
      return await receive(transfer);
    } catch (thrown) {
      const error = ModelDownloadError.fromUnknown(thrown, 'NETWORK_ERROR');
      const { heardAt = 0 } = transfer;
      const mayPass = error.code === 'NETWORK_ERROR' || error.code === 'SERVER_ERROR';
      if (!transfer.canContinue || !mayPass || Date.now() - heardAt > LONGEST_BREAK_MS) {
        await rm(file, { force: true }).catch(() => {});
        throw error;
      }
      console.debug(`The download goes on from ${transfer.received} bytes:`, error.message);
      await sleep(RETRY_AFTER_MS);
    }
  }
}

interface Transfer {
  readonly url: string;
  readonly file: string;
  readonly expectedSize?: number;
  readonly onProgress: (progress: TransferProgress) => void;
  received: number;
  total: number;
  /** The server has said that it sends parts of the file too. */
  canContinue: boolean;
  /** When the last of it came. */
  heardAt?: number;
}

async function receive(transfer: Transfer): Promise<void> {
  const { url, file, expectedSize = 0, onProgress } = transfer;
  const silence = new AbortController();
  const timer = setTimeout(() => silence.abort(), SILENCE_TIMEOUT_MS);
  try {
    const reply = await follow(url, silence.signal, transfer.received);
    if (reply.status !== PARTIAL_CONTENT) {
      // From the beginning, whatever was asked for.
      const header = reply.headers.get('content-length') ?? '0';
      transfer.total = /^\s*\d/.test(header) ? Number.parseInt(header, 10) : expectedSize;
      transfer.received = 0;
      transfer.canContinue = reply.headers.get('accept-ranges') === 'bytes';
    }
    transfer.heardAt ??= Date.now();
    const place = await open(file, transfer.received > 0 ? 'a' : 'w', 0o600);
    try {
      for await (const chunk of reply.body ?? []) {
        timer.refresh();
        transfer.heardAt = Date.now();
        await place.writeFile(chunk);
        transfer.received += chunk.length;
        const { received, total } = transfer;
        if (total > 0) onProgress({ ratio: received / total, received, total });
      }
      // It gets its name once it is whole; a power cut must not leave the name with half of it.
      await place.sync();
    } finally {
      await place.close();
    }
  } finally {
    clearTimeout(timer);
  }
}

async function follow(url: string, signal: AbortSignal, from: number, redirects = 0): Promise<Response> {
  if (redirects > MAXIMUM_REDIRECTS) throw new ModelDownloadError('NETWORK_ERROR', 'Too many redirects');
  let reply: Response;
  try {
    const headers: HeadersInit = from > 0 ? { range: `bytes=${from}-` } : {};
    reply = await networkFetch(url, { redirect: 'manual', signal, headers }, { timeoutMs: 0 });
  } catch (cause) {
    throw new ModelDownloadError('NETWORK_ERROR', 'Model file request failed', cause);
  }
  const { status, statusText } = reply;
  if (!status) {
    throw new ModelDownloadError('NETWORK_ERROR', 'Model file response is missing a status code');
  }
  const isPage = status === 200 && isLoginPage(reply);
  if ((status === 200 && !isPage) || (status === PARTIAL_CONTENT && from > 0)) return reply;
  // What isn't read keeps its connection.
  await reply.body?.cancel();
  if (isPage) throw new ModelDownloadError('NETWORK_ERROR', 'A login page answered');
  if (status < 300 || status > 399) throw ModelDownloadError.fromHttpStatus(status, statusText);
  const location = reply.headers.get('location');
  if (!location) throw new ModelDownloadError('NETWORK_ERROR', 'Model file redirect is missing a location');
  return follow(new URL(location, url).href, signal, from, redirects + 1);
}
