import type { TranscriptEntry } from './entry.ts';

/** Null when the text isn't a stored list of entries. */
export function tryParseTranscriptEntries(contentText: string | null | undefined): TranscriptEntry[] | null {
  if (!contentText?.trim()) return null;
  try {
    const entries: unknown = JSON.parse(contentText);
    return Array.isArray(entries) && entries.every((entry) => entry && typeof entry === 'object')
      ? entries
      : null;
  } catch {
    return null;
  }
}

export function parseTranscriptEntries(contentText: string | null | undefined): TranscriptEntry[] {
  return tryParseTranscriptEntries(contentText) ?? [];
}
