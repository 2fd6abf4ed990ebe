/*
 * Answers requests under the media path with bytes from disk, either for a granted recording
 * address or for a local file that the account may see. The route picks one of the two by the path
 * prefix; both check access, open the file and hand the open handle to `send`, which deals with
 * ranges and headers. Whoever opened the handle closes it, after the body has gone out. Refusals
 * are written as plain responses, while thrown errors end up in the route's catch.
 */
import { type FileHandle, open } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { BridgeServer } from '#bridge/server/server.ts';
import { recordingPlayback } from '#main/database/recording-playback.ts';
import { MEDIA_PATH, storedMediaAddress } from '#shared/media-address.ts';
import { getMimeTypeFromExtension } from '../components/component-files.ts';
import { parseByteRange } from './byte-range.ts';
import { isLegacyEditorMediaAllowed, resolveEditorMediaPath } from './editor-media-path.ts';
import { resolveRecordingPlaybackUrl } from './recording-playback.ts';

/** Serves what windows show and play. Only Orvo's own pages get as far as here. */
export function registerEditorMediaProtocol(server: Pick<BridgeServer, 'serveFiles'>): () => void {
  recordingPlayback.resolve = resolveRecordingPlaybackUrl;
  return server.serveFiles(MEDIA_PATH, async (request, response, url) => {
    // The query stays part of the address, because the recording resolver decides by it whether
    // the address is acceptable.
    const address = storedMediaAddress(url.pathname + url.search);
    try {
      // A failure before the headers are out, such as a missing file, becomes a 404. Once they are
      // sent the status cannot change, so the connection is cut instead.
      await (url.pathname.startsWith(`${MEDIA_PATH}recording/`)
        ? answerRecording(request, response, address)
        : answerLocal(request, response, address));
    } catch (error) {
      // A player that seeks drops the request that it made before.
      if (response.headersSent) response.destroy();
      else refuse(response, 404, 'Not Found');
      if (!isGone(error)) console.error('[Media] Request failed:', error);
    }
  });
}

/**
 * A missing file, and a client that closed the connection before the body was complete; neither is
 * logged.
 */
const ORDINARY_ENDS = ['ENOENT', 'ERR_STREAM_PREMATURE_CLOSE'];

function isGone(error: unknown): boolean {
  return ORDINARY_ENDS.includes((error as NodeJS.ErrnoException).code ?? '');
}

/**
 * The length is counted in bytes, not characters, and is set last so that passed headers cannot
 * replace it. An empty text gives 0.
 */
function refuse(response: ServerResponse, status: number, text = '', headers: Headers = {}): void {
  response.writeHead(status, { ...headers, 'Content-Length': Buffer.byteLength(text) }).end(text);
}

type Headers = Record<string, string | number>;

async function answerRecording(
  request: IncomingMessage,
  response: ServerResponse,
  address: string,
): Promise<void> {
  const path = await resolveRecordingPlaybackUrl(address);
  if (!path) return refuse(response, 403, 'Forbidden');
  await serveRecording(request, response, path, address);
}

export async function serveRecording(
  request: IncomingMessage,
  response: ServerResponse,
  filePath: string,
  address: string,
): Promise<void> {
  if (request.method !== 'GET' && request.method !== 'HEAD') return refuse(response, 405);
  // The order matters: open first, then ask for the grant again. Opening takes time in which the
  // grant may end, and a check made only before it would miss that.
  const file = await open(filePath);
  try {
    if (!(await file.stat()).isFile()) return refuse(response, 404);
    // What is served from here on is the file that was open when the grant still held.
    if ((await resolveRecordingPlaybackUrl(address)) !== filePath) return refuse(response, 403);
    await send(request, response, file, { 'Content-Type': 'application/octet-stream' });
  } finally {
    await file.close();
  }
}

async function answerLocal(
  request: IncomingMessage,
  response: ServerResponse,
  address: string,
): Promise<void> {
  const path = resolveEditorMediaPath(address);
  if (!path || !(await isLegacyEditorMediaAllowed(path))) return refuse(response, 403, 'Forbidden');
  const file = await open(path);
  try {
    await send(request, response, file, {
      'Content-Type': getMimeTypeFromExtension(extname(path)),
      // Users keep pages and drawings with scripts too; opened as a page, one would speak for Orvo.
      'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'; sandbox",
      'X-Content-Type-Options': 'nosniff',
    });
  } finally {
    await file.close();
  }
}

async function send(
  request: IncomingMessage,
  response: ServerResponse,
  file: FileHandle,
  headers: Headers,
): Promise<void> {
  // The size comes from the open handle, so it belongs to the same file that is streamed even if
  // the path is replaced meanwhile.
  const { size } = await file.stat();
  const asked = request.headers.range;
  const range = asked === undefined ? null : parseByteRange(asked, size);
  if (asked !== undefined && !range) {
    return refuse(response, 416, '', { 'Content-Range': `bytes */${size}` });
  }
  // `end` is inclusive. For `bytes=0-9` of 1000 bytes the length is 9 - 0 + 1 = 10; for an empty
  // file without a range `end` is -1 and the length 0.
  const { start, end } = range ?? { start: 0, end: size - 1 };
  response.writeHead(range ? 206 : 200, {
    ...headers,
    'Accept-Ranges': 'bytes',
    'Cache-Control': 'no-store',
    'Content-Length': end - start + 1,
    ...(range && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
  });
  // An empty file has no valid last position to stream to, so it ends here like HEAD. Otherwise
  // the pipeline must be awaited: the callers close the handle as soon as this returns, and
  // `autoClose: false` leaves that to them.
  if (request.method === 'HEAD' || size === 0) response.end();
  else await pipeline(file.createReadStream({ start, end, autoClose: false }), response);
}
