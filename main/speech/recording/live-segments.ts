import type { TranscriptEntry, TranscriptSegment } from '#shared/transcript/entry.ts';
import { matchSpeakers, parseSpeakerIndex, speakerIdFromIndex } from '#shared/transcript/speakers.ts';

/** Nothing else of a recording has the same times: they name a segment for as long as it lasts. */
export function segmentKey({ start, end }: Pick<TranscriptSegment, 'start' | 'end'>): string {
  return `${start}|${end}`;
}

type Written = ReadonlyMap<string, TranscriptSegment>;

/**
 * Brings what a recording knows now into the stored transcript. The recording corrects its own lines, but what others
 * did to them since it last wrote them stays: a changed text, a deleted line. `written` holds the segments as the
 * recording wrote them last.
 */
export function mergeLiveEntries(
  stored: readonly TranscriptEntry[],
  segments: readonly TranscriptSegment[],
  written: Written,
  buildEntries: (segments: TranscriptSegment[]) => TranscriptEntry[],
): TranscriptEntry[] {
  const isOurs = ({ segments: own = [] }: TranscriptEntry) =>
    own.some((segment) => written.has(segmentKey(segment)));
  const standing = stored.filter(isOurs).flatMap((entry) => entry.segments ?? []);
  const standingByKey = new Map(standing.map((segment) => [segmentKey(segment), segment]));

  const merged = segments.flatMap((segment) => {
    const before = written.get(segmentKey(segment));
    if (!before) return [segment];
    const now = standingByKey.get(segmentKey(segment));
    return now ? [withChanges(segment, before, now)] : [];
  });
  const addedByOthers = standing.filter((segment) => !written.has(segmentKey(segment)));
  const all = [...merged, ...addedByOthers].sort((one, other) => one.start - other.start);

  const place = stored.findIndex(isOurs);
  const entries = all.length > 0 ? buildEntries(all) : [];
  if (place < 0) return [...stored, ...entries];
  return [...stored.slice(0, place), ...entries, ...stored.slice(place).filter((entry) => !isOurs(entry))];
}

/** `segment` with whatever others changed between `before` and `now`. */
function withChanges(
  segment: TranscriptSegment,
  before: TranscriptSegment,
  now: TranscriptSegment,
): TranscriptSegment {
  const changes = Object.fromEntries(
    Object.entries({ ...before, ...now }).flatMap(([field]) => {
      const value = now[field as keyof TranscriptSegment];
      return value === before[field as keyof TranscriptSegment] ? [] : [[field, value]];
    }),
  );
  return { ...segment, ...changes };
}

/** Adds translations by segment key; a line that was changed meanwhile keeps none, as it says something else now. */
export function addTranslations(
  stored: readonly TranscriptEntry[],
  translations: ReadonlyMap<string, string>,
  written: Written,
): TranscriptEntry[] {
  return stored.map((entry) => {
    const { segments } = entry;
    if (!segments) return entry;
    return {
      ...entry,
      segments: segments.map((segment) => {
        const key = segmentKey(segment);
        const translatedText = translations.get(key);
        if (!translatedText || segment.translatedText || written.get(key)?.text !== segment.text)
          return segment;
        return { ...segment, translatedText };
      }),
    };
  });
}

/** The number in the note under which most of each speaker's speech was known while it was recorded. */
export function findLiveSpeakers(
  final: readonly TranscriptSegment[],
  live: readonly TranscriptSegment[],
): Map<string, string> {
  const liveSpeakers = new Map(live.map((segment) => [segmentKey(segment), segment.speaker]));
  return matchSpeakers(
    final.flatMap((segment) => {
      const to = liveSpeakers.get(segmentKey(segment));
      return segment.speaker && to
        ? [{ from: segment.speaker, to, length: segment.end - segment.start }]
        : [];
    }),
  );
}

/** Adds a number of their own for all speakers who have none yet, from `firstIndex` on. */
export function numberOtherSpeakers(
  final: readonly TranscriptSegment[],
  numbers: ReadonlyMap<string, string>,
  firstIndex: number,
): Map<string, string> {
  const all = new Map(numbers);
  let next = Math.max(firstIndex, ...[...numbers.values()].map((id) => parseSpeakerIndex(id) + 1));
  const speakers = new Set(final.flatMap(({ speaker }) => speaker ?? []));
  for (const speaker of [...speakers].sort()) {
    if (!all.has(speaker)) all.set(speaker, speakerIdFromIndex(next++));
  }
  return all;
}
