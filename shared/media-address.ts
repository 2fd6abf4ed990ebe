/**
 * Addresses of pictures, videos and recordings as notes store them ("orvo-media://…"). They stay the same wherever the
 * core happens to serve files; an element loads what `mediaAddress` answers.
 */
export const EDITOR_MEDIA_PROTOCOL = 'orvo-media';

/** Where the core serves such files to its own pages. */
export const MEDIA_PATH = '/media/';

const SCHEME = `${EDITOR_MEDIA_PROTOCOL}://`;

/** Any other address stays as it is. */
export function mediaAddress(stored: string): string {
  return stored.startsWith(SCHEME) ? MEDIA_PATH + stored.slice(SCHEME.length) : stored;
}

/** The stored form of an address that a page asked for: its path and query. */
export function storedMediaAddress(requested: string): string {
  return SCHEME + requested.slice(MEDIA_PATH.length);
}
