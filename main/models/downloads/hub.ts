/*
 * Lists the files of a model repository on the hub and builds the addresses to download them from.
 * Both start from the configured hub address and encode names the same way. A listing is checked
 * for its shape before it is handed on, and its failures leave as ModelDownloadError.
 */
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { ModelDownloadError } from './download-error.ts';

const LISTING_TIMEOUT_MS = 30_000;

/** An element of the hub's listing of a repository. */
export interface HubTreeEntry {
  /** From the root of the repository, with "/" between folders. */
  path: string;
  type: 'file' | 'directory';
  size?: number;
  /** Large files: their own size, and their SHA-256. */
  lfs?: { size?: number; oid?: string };
}

const hub = () => serviceSetting('modelHubUrl').replace(/\/$/, '');
/**
 * Encodes each part by itself so that the slashes stay: "a b/c#1.bin" becomes "a%20b/c%231.bin". A
 * revision is encoded whole instead, so a slash in it becomes %2F.
 */
const encoded = (path: string) => path.split('/').map(encodeURIComponent).join('/');

export async function fetchHuggingFaceTree(repoId: string, revision: string): Promise<HubTreeEntry[]> {
  try {
    const reply = await networkFetch(
      `${hub()}/api/models/${encoded(repoId)}/tree/${encodeURIComponent(revision)}?recursive=1`,
      {},
      { timeoutMs: LISTING_TIMEOUT_MS, includesBody: true },
    );
    if (!reply.ok) throw ModelDownloadError.fromHttpStatus(reply.status, reply.statusText);
    const listing: unknown = await reply.json();
    if (isHuggingFaceTreeEntryArray(listing)) return listing;
    throw new ModelDownloadError('DOWNLOAD_FAILED', 'Unexpected Hugging Face tree response format');
  } catch (error) {
    // Errors thrown above pass unchanged. A body that isn't JSON becomes DOWNLOAD_FAILED despite
    // the fallback, since a SyntaxError is recognised first.
    throw ModelDownloadError.fromUnknown(error, 'NETWORK_ERROR');
  }
}

export function hubFileAddress(repoId: string, revision: string, path: string): string {
  return `${hub()}/${encoded(repoId)}/resolve/${encodeURIComponent(revision)}/${encoded(path)}`;
}

/**
 * An empty listing passes. A null entry is read as {} and fails on its path instead of throwing.
 */
export function isHuggingFaceTreeEntryArray(value: unknown): value is HubTreeEntry[] {
  if (!Array.isArray(value)) return false;
  return value.every((entry) => {
    const { path, type, size, lfs } = (entry ?? {}) as Record<string, unknown>;
    return (
      typeof path === 'string' &&
      (type === 'file' || type === 'directory') &&
      (size === undefined || typeof size === 'number') &&
      (lfs === undefined || (typeof lfs === 'object' && lfs !== null))
    );
  });
}

/**
 * A positive `size` wins; with 0 or none, an `lfs.size` of 500 gives 500, and neither gives 0.
 */
export function sizeOf({ size = 0, lfs }: HubTreeEntry): number {
  return size > 0 ? size : Math.max(0, Number(lfs?.size ?? 0));
}
