import type { TranscriptEntry, TranscriptSegment } from './entry.ts';

/** Null when the text isn't a stored list of entries. */
export function tryParseTranscriptEntries(contentText: string | null | undefined): TranscriptEntry[] | null {
  if (!contentText?.trim()) return null;
  try {
    const entries: unknown = JSON.parse(contentText);
    return Array.isArray(entries) && entries.every((entry) => entry && typeof entry === 'object')
      ? entries.map(withReadableSegments)
      : null;
  } catch {
    return null;
  }
}

/** Other programs write transcripts too: one odd segment must not make a whole transcript unreadable. */
export function withReadableSegments(entry: TranscriptEntry): TranscriptEntry {
  const segments: unknown = entry.segments ?? [];
  if (Array.isArray(segments) && segments.every(isReadable)) return entry;
  return { ...entry, segments: Array.isArray(segments) ? segments.filter(isReadable) : [] };
}

function isReadable(segment: unknown): segment is TranscriptSegment {
  return typeof (segment as TranscriptSegment | null)?.text === 'string';
}

export function parseTranscriptEntries(contentText: string | null | undefined): TranscriptEntry[] {
  return tryParseTranscriptEntries(contentText) ?? [];
}
