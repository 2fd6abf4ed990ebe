/*
 * Reads the index of release notes, keeps its valid entries and caches them in memory for the
 * whole process. `readIndex` turns each kind of failure into null, on which `fetchReleaseNotes`
 * falls back to the entries read last, or to an empty list.
 */
import type { ReleaseNotesEntry } from '#bridge/contract/update.ts';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import { RELEASE_NOTES_CACHE_MS } from '../constants.ts';

let known: { entries: ReleaseNotesEntry[]; readAt: number } | null = null;

/** What is new in the published versions; what was read last when it can't be read now. */
export async function fetchReleaseNotes(): Promise<ReleaseNotesEntry[]> {
  if (known && Date.now() - known.readAt < RELEASE_NOTES_CACHE_MS) return known.entries;
  const address = serviceSetting('releaseNotesUrl');
  const entries = address === '' ? null : await readIndex(address);
  // A failed read leaves `readAt` as it was, so the next call tries again at once. An empty index
  // is no failure and replaces the earlier entries.
  if (entries) known = { entries, readAt: Date.now() };
  return known?.entries ?? [];
}

async function readIndex(address: string): Promise<ReleaseNotesEntry[] | null> {
  try {
    const reply = await networkFetch(address, { cache: 'no-cache' }, { includesBody: true });
    if (!reply.ok) {
      console.debug(`[ReleaseNotes] index.json fetch returned ${reply.status}`);
      return null;
    }
    const index: unknown = await reply.json();
    // One malformed entry is dropped by itself and doesn't cost the others.
    if (Array.isArray(index)) return index.filter(isEntry);
    console.warn('[ReleaseNotes] index.json is not an array');
  } catch (error) {
    console.debug('[ReleaseNotes] Fetch failed (expected if offline):', error);
  }
  return null;
}

function isEntry(value: unknown): value is ReleaseNotesEntry {
  // null needs its own test, as its `typeof` is 'object' too and destructuring it would throw.
  if (typeof value !== 'object' || value === null) return false;
  const { version, date, body, localizedBodies } = value as Record<string, unknown>;
  return (
    [version, date, body].every(isText) && (localizedBodies === undefined || isTextRecord(localizedBodies))
  );
}

const isText = (value: unknown) => typeof value === 'string';

const isTextRecord = (value: unknown) => isPlainObject(value) && Object.values(value).every(isText);
