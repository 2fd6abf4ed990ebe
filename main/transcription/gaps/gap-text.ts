import { chunkSegmentsIntoEntries } from '#main/notes/transcripts/transcript-entries.ts';
import type { TranscriptGap } from '#main/notes/transcripts/transcript-gaps.ts';
import type { TranscriptEntry, TranscriptSegment } from '#shared/transcript/entry.ts';
import type { RecordingRange } from '../files/recording-range.ts';

/** Cuts a gap into pieces, and puts what is heard in them into the transcript. */

/** Sound around a piece: its first word may begin, and its last one end, a little outside. */
const GAP_PRE_ROLL_MS = 500;
const GAP_TAIL_MS = 1000;
/** Recognisers place words this much apart from one time to the next. */
const GAP_CUT_GUARD_MS = 250;
/** No word fits in there. */
export const GAP_DONE_TOLERANCE_MS = 500;
/** A word that was heard on both sides of a seam: only so close to it, and only so long, is it the same one. */
const SEAM_REPEAT_WINDOW_MS = 300;
const SEAM_REPEAT_MAX_CHARS = 12;

export type GapSpan = Pick<TranscriptGap, 'startMs' | 'endMs'>;

export interface GapPiece {
  /** Of the recording, to be written down. */
  range: RecordingRange;
  /** Where this piece's share of the gap ends. */
  pieceEnd: number;
  isLast: boolean;
}

export function planGapPiece({ startMs, endMs }: GapSpan, pieceMs: number): GapPiece {
  const isLast = endMs - startMs <= pieceMs;
  const pieceEnd = isLast ? endMs : startMs + pieceMs;
  const range = { start: Math.max(0, startMs - GAP_PRE_ROLL_MS), end: pieceEnd + GAP_TAIL_MS };
  return { range, pieceEnd, isLast };
}

export interface AcceptedSegments {
  segments: TranscriptSegment[];
  /** What isn't written down yet starts there. */
  nextStartMs: number;
}

/** What was said in the gap, and not in the text around it. A segment that the piece cuts is left for the next one. */
export function acceptGapSegments(
  heard: readonly TranscriptSegment[],
  gap: GapSpan,
  { range, pieceEnd, isLast }: GapPiece,
): AcceptedSegments {
  const within = heard.filter(({ start, end, text }) => {
    const reachesIn = end - gap.startMs > Math.max(GAP_CUT_GUARD_MS, gap.startMs - start);
    return text.trim() !== '' && reachesIn && (!isLast || start < gap.endMs);
  });
  const isWhole = ({ end }: TranscriptSegment) => isLast || end <= range.end - GAP_CUT_GUARD_MS;
  let accepted = within.filter(isWhole);
  const [cut] = within;
  if (accepted.length === 0 && cut) {
    // Speech without a pause: the next piece begins with it, unless this one did so already.
    if (cut.start > gap.startMs + GAP_CUT_GUARD_MS)
      return { segments: [], nextStartMs: Math.min(cut.start, pieceEnd) };
    accepted = [cut];
  }
  const segments = accepted.map((segment) =>
    segment.start < gap.startMs ? { ...segment, start: gap.startMs } : segment,
  );
  if (isLast) return { segments, nextStartMs: gap.endMs };
  const nextStartMs =
    segments.length > 0 ? Math.max(gap.startMs + 1, ...segments.map(({ end }) => end)) : pieceEnd;
  return { segments, nextStartMs };
}

export function entryStartMs({ segments, relativeStart }: TranscriptEntry): number {
  return segments?.[0]?.start ?? relativeStart ?? 0;
}

/** Two letters of one word. Scripts without spaces between their words have none. */
const WITHIN_WORD =
  /^[[\p{L}\p{N}\p{M}]--[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}]]{2}$/v;
const isWithinWord = (text: string, place: number) => WITHIN_WORD.test(text.slice(place - 1, place + 1));

/** The last words before the gap may be heard again in it. */
export function dropSeamRepeat(
  existing: readonly TranscriptEntry[],
  segments: TranscriptSegment[],
): TranscriptSegment[] {
  const [first, ...others] = segments;
  if (!first) return segments;
  let previous: TranscriptSegment | undefined;
  for (const segment of existing.flatMap((entry) => entry.segments ?? [])) {
    if (segment.start < first.start && segment.start > (previous?.start ?? -1)) previous = segment;
  }
  if (!previous || first.start - previous.end > SEAM_REPEAT_WINDOW_MS) return segments;
  const before = previous.text.trimEnd();
  const text = first.text.trimStart();
  for (let length = Math.min(text.length, before.length, SEAM_REPEAT_MAX_CHARS); length > 0; length--) {
    if (!before.endsWith(text.slice(0, length))) continue;
    if (isWithinWord(before, before.length - length) || isWithinWord(text, length)) continue;
    const rest = text.slice(length).trimStart();
    return rest ? [{ ...first, text: rest }, ...others] : others;
  }
  return segments;
}

export function mergeGapEntries(
  existing: readonly TranscriptEntry[],
  filled: TranscriptSegment[],
  wallClockBaseMs: number | null,
): readonly TranscriptEntry[] {
  const entries = chunkSegmentsIntoEntries(
    dropSeamRepeat(existing, filled),
    undefined,
    wallClockBaseMs ?? undefined,
  ).map((entry) => ({ ...entry, hasSpeakerLabels: false, speaker: '' }));
  const [first] = entries;
  if (!first) return existing;
  const start = entryStartMs(first);
  const later = existing.findIndex((entry) => entryStartMs(entry) > start);
  return existing.toSpliced(later < 0 ? existing.length : later, 0, ...entries);
}
