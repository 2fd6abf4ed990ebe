import { createSearchQueryRegex } from '#shared/search-query.ts';
import type { TranscriptEntry, TranscriptSegment } from '#shared/transcript/entry.ts';
import { getOriginalText, getTranslatedText } from '#shared/transcript/text.ts';
import { getSegmentDisplayText, paragraphsOf } from '../view/rows.ts';

export interface TranscriptMatchLocation {
  /** The entry's place in the transcript. */
  sectionIndex: number;
  /** Null in an entry without segments. */
  segmentIndex: number | null;
}

/** Numbers the matches over the whole transcript, so that a row knows its own without looking at others. */
export interface TranscriptSearchIndex {
  totalMatchCount: number;
  /** How many matches come before a segment, by `offsetKey`. */
  segmentOffsets: ReadonlyMap<string, number>;
  /** The same for entries without segments, by their place. */
  fallbackOffsets: ReadonlyMap<number, number>;
  /** Every text with matches; `end` counts them up to and with its own. */
  matchSpans: readonly (TranscriptMatchLocation & { end: number })[];
}

const EMPTY: TranscriptSearchIndex = {
  totalMatchCount: 0,
  segmentOffsets: new Map(),
  fallbackOffsets: new Map(),
  matchSpans: [],
};

export const offsetKey = (sectionIndex: number, segmentIndex: number) => `${sectionIndex}:${segmentIndex}`;

// Both as the rows show them: marks and matches have to be the same ones.

export function getSegmentSearchText(segment: TranscriptSegment, isTranslated: boolean): string {
  return getSegmentDisplayText(segment, !isTranslated);
}

export function getSectionSearchText(entry: TranscriptEntry, isTranslated: boolean): string {
  return paragraphsOf((isTranslated && getTranslatedText(entry)) || getOriginalText(entry)).join('\n');
}

export function buildTranscriptSearchIndex(
  entries: readonly TranscriptEntry[],
  query: string,
  isTranslated: boolean,
): TranscriptSearchIndex {
  if (query === '') return EMPTY;
  const pattern = createSearchQueryRegex(query);
  const segmentOffsets = new Map<string, number>();
  const fallbackOffsets = new Map<number, number>();
  const matchSpans: (TranscriptMatchLocation & { end: number })[] = [];
  let totalMatchCount = 0;
  const count = (text: string, sectionIndex: number, segmentIndex: number | null) => {
    const matches = text.match(pattern)?.length ?? 0;
    if (matches === 0) return;
    totalMatchCount += matches;
    matchSpans.push({ end: totalMatchCount, sectionIndex, segmentIndex });
  };
  for (const [sectionIndex, entry] of entries.entries()) {
    if (!entry.segments?.length) {
      fallbackOffsets.set(sectionIndex, totalMatchCount);
      count(getSectionSearchText(entry, isTranslated), sectionIndex, null);
      continue;
    }
    for (const [segmentIndex, segment] of entry.segments.entries()) {
      segmentOffsets.set(offsetKey(sectionIndex, segmentIndex), totalMatchCount);
      count(getSegmentSearchText(segment, isTranslated), sectionIndex, segmentIndex);
    }
  }
  return { totalMatchCount, segmentOffsets, fallbackOffsets, matchSpans };
}

export function findMatchLocation(
  { matchSpans }: TranscriptSearchIndex,
  matchIndex: number,
): TranscriptMatchLocation | null {
  if (matchIndex < 0) return null;
  const span = matchSpans.find(({ end }) => end > matchIndex);
  return span ? { sectionIndex: span.sectionIndex, segmentIndex: span.segmentIndex } : null;
}
