import type { TranscriptSegment } from '#shared/transcript/entry.ts';

/** Puts speakers onto text that was written down without them: `timeline` tells who spoke when. */

type Span = Pick<TranscriptSegment, 'start' | 'end'>;
type Turn = Span & { speaker?: string };

/** Milliseconds by speaker, in the order of their first overlapping turns. */
export function overlapBySpeaker(segment: Span, timeline: readonly Turn[]): Map<string, number> {
  const overlaps = new Map<string, number>();
  for (const { speaker, start, end } of timeline) {
    const overlap = Math.min(end, segment.end) - Math.max(start, segment.start);
    if (speaker && overlap > 0) overlaps.set(speaker, (overlaps.get(speaker) ?? 0) + overlap);
  }
  return overlaps;
}

/** Where nobody was heard, the nearest turn tells. */
export function pickSpeaker(segment: Span, timeline: readonly Turn[]): string | undefined {
  const [first, ...others] = overlapBySpeaker(segment, timeline);
  if (first) return others.reduce((most, one) => (one[1] > most[1] ? one : most), first)[0];
  const middle = (segment.start + segment.end) / 2;
  let nearest: { speaker: string | undefined; distance: number } | undefined;
  for (const { speaker, start, end } of timeline) {
    const distance = Math.min(Math.abs(start - middle), Math.abs(end - middle));
    if (!nearest || distance < nearest.distance) nearest = { speaker, distance };
  }
  return nearest?.speaker;
}

/** Empty where no turn has a speaker. */
export function labelSegments(
  segments: readonly TranscriptSegment[],
  timeline: readonly Turn[],
): TranscriptSegment[] {
  const turns = timeline.filter(({ speaker }) => speaker);
  if (turns.length === 0) return [];
  return segments.map((segment) => {
    const speaker = pickSpeaker(segment, turns);
    return speaker ? { ...segment, speaker } : { ...segment };
  });
}
