/*
 * Works out which video a link means and reads the caption languages from its watch page. The
 * typed text becomes an id, the id becomes an address, and the page's HTML is searched for the
 * player's data, from which the title and tracks are taken. A bad link or a failed request throws,
 * while a page without readable data gives the fallback title and an empty list.
 */
import type { CaptionLanguage, VideoCaptions } from '#bridge/contract/media-links.ts';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { YoutubeTranscriptError } from './youtube-error.ts';

/** Which video a link means, and what its public page tells of its captions. */

const VIDEO_ID = /^[\w-]{11}$/;
const SHORT_LINK_HOST = 'youtu.be';
const HOSTS: ReadonlySet<string> = new Set([
  ...['youtube.com', 'www.youtube.com', 'm.youtube.com', 'music.youtube.com'],
  ...['youtube-nocookie.com', 'www.youtube-nocookie.com'],
  ...[SHORT_LINK_HOST, `www.${SHORT_LINK_HOST}`],
]);
const VIDEO_PATHS: ReadonlySet<string> = new Set(['shorts', 'live', 'embed', 'v']);

const PAGE_TIMEOUT_MS = 15_000;
/** Other programs get a page without the player's data. */
const BROWSER =
  'Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/150.0.0.0 Safari/537.36';
const UNTITLED = 'YouTube';

export function parseYoutubeVideoId(typed: string): string {
  const text = typed.trim();
  // A bare id is taken as it is, before anything is read as an address.
  if (VIDEO_ID.test(text)) return text;
  const address = URL.parse(text);
  const host = address?.hostname.toLowerCase() ?? '';
  if (!address || !HOSTS.has(host)) throw new YoutubeTranscriptError('invalid_url');
  const [first = '', second = ''] = address.pathname.split('/').filter(Boolean);
  // A short link has the id as its first path part. The other hosts have it in `v` or after a
  // known word, as in `/shorts/abcdefghijk`. The host has already been matched exactly, so the
  // ending serves only to include the www form.
  const candidates = host.endsWith(SHORT_LINK_HOST)
    ? [first]
    : [address.searchParams.get('v') ?? '', VIDEO_PATHS.has(first) ? second : ''];
  // The first candidate of the right form wins, so a valid `v` goes before the path and a
  // malformed one still lets the path count.
  const id = candidates.find((candidate) => VIDEO_ID.test(candidate));
  if (!id) throw new YoutubeTranscriptError('invalid_url');
  return id;
}

export function buildYoutubeWatchUrl(videoId: string): string {
  return `${serviceSetting('youtubeUrl')}/watch?v=${videoId}`;
}

export async function fetchAvailableLanguages(url: string, locale: string): Promise<VideoCaptions> {
  // Joined with & because the watch address already has its query.
  const address = `${buildYoutubeWatchUrl(parseYoutubeVideoId(url))}&hl=${encodeURIComponent(locale)}`;
  return parseCaptionLanguages(await fetchWatchPage(address, locale));
}

async function fetchWatchPage(address: string, locale: string): Promise<string> {
  const headers = { 'User-Agent': BROWSER, 'Accept-Language': `${locale},en;q=0.9` };
  let status: number;
  try {
    const patience = { timeoutMs: PAGE_TIMEOUT_MS, includesBody: true };
    const reply = await networkFetch(address, { headers }, patience);
    // Awaited here so that a break while the body is read also lands in the catch below.
    if (reply.ok) return await reply.text();
    status = reply.status;
  } catch (error) {
    console.warn('[YoutubeTranscript] watch page fetch failed:', error);
    throw new YoutubeTranscriptError('extraction_failed');
  }
  // Stands outside the try, so a refusal by status is not taken for a failed fetch and keeps its
  // own code.
  throw new YoutubeTranscriptError(status === 429 ? 'rate_limited' : 'extraction_failed');
}

/** As far as Orvo reads it; any step may be missing. */
interface PlayerResponse {
  videoDetails?: { title?: string };
  captions?: { playerCaptionsTracklistRenderer?: { captionTracks?: CaptionTrack[] } };
}

interface CaptionTrack {
  languageCode?: string;
  /** "asr": made by speech recognition. */
  kind?: string;
  name?: { simpleText?: string; runs?: { text?: string }[] };
}

/** The player's data stand in a script of the page, with other code after them. Null when there are none to read. */
export function extractPlayerResponse(html: string): PlayerResponse | null {
  const marker = html.indexOf('ytInitialPlayerResponse');
  const start = marker < 0 ? -1 : html.indexOf('{', marker);
  if (start < 0) return null;
  // Counts braces to find where the object ends, leaving out those inside strings. In
  // `{"a":"}"};x={}` the quoted brace is passed over, the next one brings the depth back to 0, and
  // `{"a":"}"}` is parsed.
  let depth = 0;
  let isInString = false;
  for (let place = start; place < html.length; place++) {
    const character = html[place];
    // Skips the character after a backslash, so an escaped quote does not end the string.
    if (character === '\\') place++;
    else if (character === '"') isInString = !isInString;
    else if (isInString) continue;
    else if (character === '{') depth++;
    else if (character === '}' && --depth === 0) return tryParse(html.slice(start, place + 1));
  }
  // The text ran out before the braces closed, as in a page that was cut off.
  return null;
}

function tryParse(json: string): PlayerResponse | null {
  try {
    return JSON.parse(json);
  } catch {
    return null;
  }
}

export function parseCaptionLanguages(html: string): VideoCaptions {
  const player = extractPlayerResponse(html);
  // Any missing step gives an empty list, so a video without captions is an answer and not an
  // error.
  const tracks = player?.captions?.playerCaptionsTracklistRenderer?.captionTracks ?? [];
  return {
    title: player?.videoDetails?.title?.trim() || UNTITLED,
    languages: tracks.flatMap((track): CaptionLanguage[] => {
      const { languageCode: code, kind } = track;
      // A track without a code could not be asked for later, so it is dropped. One without a name
      // is shown by its code.
      return code ? [{ code, name: captionTrackName(track) || code, isAuto: kind === 'asr' }] : [];
    }),
  };
}

function captionTrackName({ name }: CaptionTrack): string {
  // The name comes as one text or as pieces to be joined. An empty result is left to the caller,
  // which puts the code in its place.
  return (name?.simpleText ?? name?.runs?.map(({ text = '' }) => text).join('') ?? '').trim();
}
