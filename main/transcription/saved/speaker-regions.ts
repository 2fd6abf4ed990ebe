import type { TranscriptEntry, TranscriptSegment } from '#shared/transcript/entry.ts';
import { getOriginalText, getTranslatedText } from '#shared/transcript/text.ts';
import { overlapBySpeaker } from '../files/speaker-labels.ts';

/**
 * Text that was written down without speakers may run from one speaker into the next. Finds such text, and the stretches
 * of sound to write down anew, cut where the speakers change.
 */

/** Milliseconds on the note's audio timeline. */
export interface Span {
  start: number;
  end: number;
}

/** A second speaker is heard in a segment from this length on, and from this share of it. */
const MIXED_MIN_MS = 2000;
const MIXED_MIN_SHARE = 0.2;
/** Recognisers place words and voices this much apart. */
const OVERLAP_NOISE_MS = 400;
/** Sound around a stretch, so that no word is cut: less where another speaker is near. */
const EDGE_PAD_MAX_MS = 1000;
const EDGE_PAD_OPEN_MS = 500;

const lengthOf = ({ start, end }: Span) => end - start;
const overlapOf = (one: Span, other: Span) => Math.min(one.end, other.end) - Math.max(one.start, other.start);

/** The very segments of an entry; an old one that holds only text becomes one that lasts until the next. */
export function segmentsOf(entry: TranscriptEntry, next?: TranscriptEntry): readonly TranscriptSegment[] {
  if (entry.segments?.length) return entry.segments;
  const text = getOriginalText(entry);
  if (!text) return [];
  const start = entry.relativeStart ?? 0;
  const nextStart = next?.relativeStart ?? 0;
  // The last one still overlaps the turn that it starts in.
  const end = nextStart > start ? nextStart : start + 1;
  const translatedText = getTranslatedText(entry);
  return [{ start, end, text, ...(translatedText && { translatedText }) }];
}

export function flattenTranscriptSegments(entries: readonly TranscriptEntry[]): TranscriptSegment[] {
  return entries.flatMap((entry, index) => segmentsOf(entry, entries[index + 1]));
}

export function isMixedSpeakerSegment(segment: Span, timeline: readonly TranscriptSegment[]): boolean {
  const [, second] = [...overlapBySpeaker(segment, timeline).values()].sort((one, other) => other - one);
  return second !== undefined && second >= Math.max(MIXED_MIN_MS, MIXED_MIN_SHARE * lengthOf(segment));
}

export function sharesSpeech(span: Span, regions: readonly Span[]): boolean {
  return regions.some((region) => {
    const overlap = overlapOf(span, region);
    const shorter = Math.min(lengthOf(span), lengthOf(region));
    return overlap > 0 && overlap >= Math.min(OVERLAP_NOISE_MS, shorter / 2);
  });
}

/** Touching spans join. */
export function mergeIntervals(spans: readonly Span[]): Span[] {
  const merged: Span[] = [];
  for (const { start, end } of spans.toSorted((one, other) => one.start - other.start)) {
    const last = merged.at(-1);
    if (last && start <= last.end) last.end = Math.max(last.end, end);
    else merged.push({ start, end });
  }
  return merged;
}

export interface RetranscriptionPlan {
  /** To be written down anew, in order. */
  chunks: Span[];
  /** What their text takes the place of: the very segments that were given. */
  replaced: TranscriptSegment[];
}

export function planRetranscriptionRegions(
  segments: readonly TranscriptSegment[],
  timeline: readonly TranscriptSegment[],
): RetranscriptionPlan {
  const turns = timeline.filter(({ speaker }) => speaker).toSorted((one, other) => one.start - other.start);
  const replaced = new Set(segments.filter((segment) => isMixedSpeakerSegment(segment, turns)));
  const regionTurns = new Set<TranscriptSegment>();
  const merge = () => mergeIntervals([...replaced, ...regionTurns]);
  const addSharing = (from: readonly TranscriptSegment[], to: Set<TranscriptSegment>, regions: Span[]) => {
    for (const one of from) if (!to.has(one) && sharesSpeech(one, regions)) to.add(one);
  };
  let regions = merge();
  for (let size = 0; replaced.size + regionTurns.size > size; ) {
    size = replaced.size + regionTurns.size;
    addSharing(turns, regionTurns, regions);
    addSharing(segments, replaced, merge());
    regions = merge();
  }
  return {
    chunks: regions.map((region) => cutChunk(region, turns, [...regionTurns])),
    replaced: segments.filter((segment) => replaced.has(segment)),
  };
}

/** The region's own speech, and as much around it as doesn't belong to the speakers before and after. */
function cutChunk(
  region: Span,
  turns: readonly TranscriptSegment[],
  regionTurns: readonly TranscriptSegment[],
): Span {
  const own = regionTurns.filter(({ start, end }) => start >= region.start && end <= region.end);
  const before = Math.max(...turns.filter(({ start }) => start < region.start).map(({ end }) => end));
  const after = Math.min(...turns.filter(({ end }) => end > region.end).map(({ start }) => start));
  const hasBefore = Number.isFinite(before);
  const hasAfter = Number.isFinite(after);
  const speechStart =
    hasBefore && before > region.start && own.length > 0
      ? Math.min(...own.map(({ start }) => start))
      : region.start;
  const speechEnd =
    hasAfter && after < region.end && own.length > 0 ? Math.max(...own.map(({ end }) => end)) : region.end;
  const start = hasBefore
    ? Math.max((before + speechStart) / 2, speechStart - EDGE_PAD_MAX_MS)
    : speechStart - EDGE_PAD_OPEN_MS;
  const end = hasAfter
    ? Math.min((speechEnd + after) / 2, speechEnd + EDGE_PAD_MAX_MS)
    : speechEnd + EDGE_PAD_OPEN_MS;
  return { start: Math.max(0, start), end };
}
