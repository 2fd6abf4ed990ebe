/*
 * Reads stored transcript JSON into entries whose segments can be relied on to hold text. One
 * parser reports unreadable content as null, and the other builds on it and turns that into an
 * empty list.
 */
import type { TranscriptEntry, TranscriptSegment } from './entry.ts';

/** Null when the text isn't a stored list of entries. */
export function tryParseTranscriptEntries(contentText: string | null | undefined): TranscriptEntry[] | null {
  if (!contentText?.trim()) return null;
  try {
    const stored: unknown = JSON.parse(contentText);
    if (!Array.isArray(stored)) return null;
    // Null entries are dropped, but a number or a string rejects the whole list: [null, {}] gives
    // one entry, [1, {}] gives null.
    const entries = stored.filter((entry) => entry !== null);
    return entries.every((entry) => typeof entry === 'object') ? entries.map(withReadableSegments) : null;
  } catch {
    return null;
  }
}

/** Other programs write transcripts too: one odd segment must not make a whole transcript unreadable. */
export function withReadableSegments(entry: TranscriptEntry): TranscriptEntry {
  const segments: unknown = entry.segments ?? [];
  // An entry that needs no repair is returned as the same object.
  if (Array.isArray(segments) && segments.every(isReadable)) return entry;
  return { ...entry, segments: Array.isArray(segments) ? segments.filter(hasText).map(readable) : [] };
}

const hasText = (segment: { text?: unknown } | null) => typeof segment?.text === 'string';

function isReadable(segment: TranscriptSegment | null): boolean {
  return hasText(segment) && ['string', 'undefined'].includes(typeof segment?.translatedText);
}

/**
 * A null translation is left out and other values become strings, so 5 turns into "5".
 */
function readable({ translatedText, ...segment }: TranscriptSegment): TranscriptSegment {
  return { ...segment, ...((translatedText ?? null) !== null && { translatedText: String(translatedText) }) };
}

export function parseTranscriptEntries(contentText: string | null | undefined): TranscriptEntry[] {
  return tryParseTranscriptEntries(contentText) ?? [];
}
