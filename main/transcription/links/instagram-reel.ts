/*
 * Turns a link to a reel into a film on disk and hands it to the shared link import. The link is
 * cut down to its shortcode, a new page address is built from that, the page gives up the media
 * address, and the media is streamed into a temporary folder. On success the folder passes to the
 * caller together with the file. On failure it is removed here, and the error leaves as an
 * InstagramReelError.
 */
import { createWriteStream } from 'node:fs';
import path from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream as NodeStream } from 'node:stream/web';
import type { LinkAudioRequest } from '#bridge/contract/media-links.ts';
import { makeTemporaryFolder } from '#main/foundation/files/temporary-folder.ts';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import type { Desktop } from '#platform/desktop/desktop.ts';
import { AUDIO_FAILED_TEXT, type DownloadedAudio, removeWorkDir, runLinkImport } from './link-import.ts';
import { InstagramReelError, isInstagramReelError } from './reel-error.ts';
import { REEL_USER_AGENT, resolveReelMedia } from './reel-page.ts';

/** Makes a note of what is said in a reel. */

const HOSTS: ReadonlySet<string> = new Set(['instagram.com', 'www.instagram.com', 'm.instagram.com']);
const REEL_PATHS: ReadonlySet<string> = new Set(['reel', 'reels', 'p', 'tv']);
const SHORTCODE = /^[\w-]+$/;
const DOWNLOAD_TIMEOUT_MS = 3 * 60_000;

export const INSTAGRAM_AUDIO_FAILURE = { error: AUDIO_FAILED_TEXT } as const;

/**
 * Takes the path part after the first one found in REEL_PATHS. `/ann/reel/C1/` splits into ann,
 * reel and C1, so the prefix is 1 and the shortcode C1.
 */
export function parseInstagramShortcode(url: string): string {
  const address = URL.parse(url.trim());
  if (!address || !HOSTS.has(address.hostname.toLowerCase())) throw new InstagramReelError('invalid_url');
  // The name of its account may come first.
  const parts = address.pathname.split('/').filter(Boolean);
  const prefix = parts.findIndex((part) => REEL_PATHS.has(part));
  const shortcode = prefix < 0 ? '' : (parts[prefix + 1] ?? '');
  // A missing prefix and a missing part both arrive here as an empty string, which the pattern
  // refuses. An escaped slash stays escaped in the path, so `a%2Fb` fails on its percent sign.
  if (!SHORTCODE.test(shortcode)) throw new InstagramReelError('invalid_url');
  return shortcode;
}

export function buildReelUrl(shortcode: string): string {
  return `${serviceSetting('instagramUrl')}/reel/${shortcode}/`;
}

export async function downloadToFile(url: string, filePath: string): Promise<void> {
  const headers = { 'User-Agent': REEL_USER_AGENT };
  const reply = await networkFetch(url, { headers, signal: AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS) });
  if (reply.status === 429) throw new InstagramReelError('rate_limited');
  if (!reply.ok || !reply.body) throw new InstagramReelError('audio_extraction_failed');
  // A break on either side rejects here and closes both streams, so a half-written film counts as
  // a failure and goes with its folder.
  await pipeline(Readable.fromWeb(reply.body as NodeStream), createWriteStream(filePath));
}

export async function downloadReelAudio(
  desktop: Pick<Desktop, 'windows'>,
  url: string,
): Promise<DownloadedAudio> {
  const reelUrl = buildReelUrl(parseInstagramShortcode(url));
  const workDir = await makeTemporaryFolder('instagram');
  try {
    const { mediaUrl, title } = await resolveReelMedia(desktop, reelUrl);
    const filePath = path.join(workDir, 'reel.mp4');
    await downloadToFile(mediaUrl, filePath);
    return { filePath, title, workDir };
  } catch (error) {
    // Only a failure removes the folder here. After a success runLinkImport still reads the file
    // and removes the folder when it is done.
    await removeWorkDir(workDir);
    if (isInstagramReelError(error)) throw error;
    console.warn('[InstagramReel] audio extraction failed:', error);
    throw new InstagramReelError('audio_extraction_failed');
  }
}

export function runInstagramReelTranscription(
  desktop: Pick<Desktop, 'windows'>,
  jobId: string,
  request: LinkAudioRequest,
): Promise<void> {
  return runLinkImport(jobId, request, {
    source: 'instagram',
    log: '[InstagramReel]',
    download: () => downloadReelAudio(desktop, request.url),
    // The job shows one text whatever the code was; the code itself still reaches the log with the
    // error.
    describeFailure: () => ({ job: INSTAGRAM_AUDIO_FAILURE }),
  });
}
