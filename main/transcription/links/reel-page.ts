/*
 * Opens a reel's page in a hidden window and polls it until it yields a media address or time runs
 * out. A script run in the page gathers what it finds and sends it back as JSON text; the choice
 * of address and the cleaning of the title happen on this side. The window belongs to one call and
 * is destroyed however that call ends. A page that does not load, a login form and an expired
 * deadline all end as `not_accessible`.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import type { Desktop, DesktopWindow } from '#platform/desktop/desktop.ts';
import { InstagramReelError } from './reel-error.ts';

/**
 * Finds out where a reel's film is. Its page tells only a browser, so it is opened in a hidden window that shares nothing
 * with Orvo and reaches nothing but the site.
 */

export const REEL_USER_AGENT =
  'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/150.0.0.0 Safari/537.36';

/** The site's scripts and films come from these. */
const CONTENT_ORIGINS = ['https://*.cdninstagram.com', 'https://*.fbcdn.net'];
const PARTITION = 'instagram-reels';
const PAGE_SIZE = { width: 1280, height: 900 };
const PAGE_LOAD_TIMEOUT_MS = 20_000;
const MEDIA_DEADLINE_MS = 20_000;
const POLL_INTERVAL_MS = 500;
const UNTITLED = 'Instagram';

export interface ReelMedia {
  /**
   * Either a whole film or, when taken from a manifest, the sound alone.
   */
  readonly mediaUrl: string;
  readonly title: string;
}

/**
 * The shape of the JSON that MEDIA_SCRIPT returns. Nothing checks it on arrival, so the script and
 * this type must change together.
 */
interface PageFindings {
  progressiveUrls: string[];
  dashManifests: string[];
  ogTitle: string | null;
  loginWall: boolean;
}

/** Runs in the page. Its data stand in scripts, somewhere deep within. */
const MEDIA_SCRIPT = `(() => {
  const progressiveUrls = new Set();
  const dashManifests = new Set();
  const search = (value) => {
    if (typeof value !== 'object' || value === null) return;
    for (const [key, inner] of Object.entries(value)) {
      if (inner && key === 'video_versions' && Array.isArray(inner)) {
        for (const version of inner) if (version?.url) progressiveUrls.add(version.url);
      }
      if (inner && key === 'video_dash_manifest') dashManifests.add(inner);
      search(inner);
    }
  };
  for (const script of document.querySelectorAll('script[type="application/json"]')) {
    try {
      search(JSON.parse(script.textContent));
    } catch {}
  }
  return JSON.stringify({
    progressiveUrls: [...progressiveUrls],
    dashManifests: [...dashManifests],
    ogTitle: document.querySelector('meta[property="og:title"]')?.getAttribute('content') ?? null,
    loginWall: document.querySelector('input[name="username"]') !== null,
  });
})()`;

export async function resolveReelMedia(
  { windows }: Pick<Desktop, 'windows'>,
  reelUrl: string,
): Promise<ReelMedia> {
  // The site's origin comes from the same setting as the reel's address, so a changed setting
  // moves both and the page stays among the allowed origins.
  const window = await windows.create({
    url: reelUrl,
    bounds: PAGE_SIZE,
    hidden: true,
    skipTaskbar: true,
    isolation: {
      partition: PARTITION,
      allowedOrigins: [new URL(serviceSetting('instagramUrl')).origin, ...CONTENT_ORIGINS],
      userAgent: REEL_USER_AGENT,
    },
  });
  try {
    await hasLoaded(window);
    // Counted from the end of loading, so loading and polling together may take about 40 seconds.
    const deadline = Date.now() + MEDIA_DEADLINE_MS;
    while (Date.now() < deadline) {
      // It fails while the site leads to another page.
      const text = await window.run<string>(MEDIA_SCRIPT, { userGesture: true }).catch(() => null);
      // A failed run gives null, which passes through the two checks below and leads to another
      // try after the pause.
      const findings: PageFindings | null = text && JSON.parse(text);
      // Waiting does not help against a login form, so the loop ends at once instead of using up
      // the deadline.
      if (findings?.loginWall) break;
      const mediaUrl = findings && findMedia(findings);
      if (mediaUrl) return { mediaUrl, title: titleFromOgTitle(findings.ogTitle) };
      await sleep(POLL_INTERVAL_MS);
    }
    throw new InstagramReelError('not_accessible');
  } finally {
    await window.destroy();
  }
}

/**
 * Whichever comes first decides: the load, its failure or the timer. A promise settles once, so
 * later calls change nothing.
 */
async function hasLoaded(window: DesktopWindow): Promise<void> {
  const { promise, resolve, reject } = Promise.withResolvers<unknown>();
  const timer = setTimeout(() => reject('It takes too long'), PAGE_LOAD_TIMEOUT_MS);
  window.on('loaded', resolve);
  window.on('loadFailed', ({ reason }) => reject(reason));
  try {
    await promise;
  } catch (reason) {
    console.warn('[InstagramReel] The page does not load:', reason);
    throw new InstagramReelError('not_accessible');
  } finally {
    clearTimeout(timer);
  }
}

/**
 * The first progressive address wins, and then no manifest is parsed. Otherwise the manifests are
 * tried in order until one names an audio address.
 */
function findMedia({ progressiveUrls, dashManifests }: PageFindings): string | undefined {
  return progressiveUrls[0] ?? dashManifests.map(parseDashAudioUrl).find((url) => url !== null) ?? undefined;
}

export function parseDashAudioUrl(manifest: string): string | null {
  // The type may stand anywhere among the attributes, but it must be on a Representation tag; the
  // same type on an enclosing set does not count.
  const audio = /<Representation\b[^>]*\smimeType="audio\/mp4"[^>]*>/.exec(manifest);
  if (!audio) return null;
  // The search starts at the audio tag, which passes over the addresses of representations listed
  // before it.
  const url = /<BaseURL[^>]*>([^<]*)<\/BaseURL>/.exec(manifest.slice(audio.index))?.[1]?.trim();
  // XML writes & as an entity, so `?a=1&amp;b=2` has to become `?a=1&b=2` before it can be
  // requested. An empty address counts as none.
  return url ? url.replaceAll('&amp;', '&') : null;
}

/** Of `Name on Instagram: "Caption"`, the caption. */
export function titleFromOgTitle(ogTitle: string | null): string {
  if (ogTitle === null) return UNTITLED;
  // Only the first colon followed by a space divides, so `Ann on Instagram: "Leaves: why they
  // fall"` keeps the second one in its caption.
  const colon = ogTitle.indexOf(': ');
  const caption = colon < 0 ? ogTitle : ogTitle.slice(colon + 2);
  // Trimmed first so that the quotes stand at the ends, and again for spaces inside them: `“
  // Leaves ” ` becomes `Leaves`. A caption of nothing but two quotes ends up empty and takes the
  // fallback.
  return caption.trim().replace(/^["“]/, '').replace(/["”]$/, '').trim() || UNTITLED;
}
