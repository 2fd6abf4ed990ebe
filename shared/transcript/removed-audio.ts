import type { TranscriptEntry } from './entry.ts';

/** Fields that say where in older recordings an entry came from; a cut before it makes them wrong. */
interface SourcePosition {
  endedAt?: unknown;
  sourceStartMs?: unknown;
  sourceEndMs?: unknown;
  trimmedOffsetStartMs?: unknown;
  trimmedOffsetEndMs?: unknown;
}

/** Where a moment of a recording lies after the stretch from `cutStart` to `cutEnd` (ms) was taken out of it. */
export function timeAfterRemovedAudio(time: number, cutStart: number, cutEnd: number): number {
  return time <= cutStart ? time : Math.max(cutStart, time - (cutEnd - cutStart));
}

/** Moves entries with their sound after the stretch from `cutStart` to `cutEnd` (ms) was taken out of a recording. */
export function shiftEntriesForRemovedAudioRange(
  entries: readonly TranscriptEntry[],
  cutStart: number,
  cutEnd: number,
): readonly TranscriptEntry[] {
  if (cutEnd <= cutStart) return entries;
  const move = (time: number) => timeAfterRemovedAudio(time, cutStart, cutEnd);
  return entries.map((entry) => {
    const { relativeStart, segments } = entry;
    const moved: TranscriptEntry & SourcePosition = {
      ...entry,
      ...(relativeStart !== undefined && { relativeStart: move(relativeStart) }),
      ...(segments && {
        segments: segments.map((segment) => ({
          ...segment,
          start: move(segment.start),
          end: move(segment.end),
        })),
      }),
    };
    const liesBefore =
      (relativeStart ?? 0) <= cutStart &&
      !segments?.some(({ start, end }) => start > cutStart || end > cutStart);
    if (liesBefore) return moved;
    const { endedAt, sourceStartMs, sourceEndMs, trimmedOffsetStartMs, trimmedOffsetEndMs, ...rest } = moved;
    return rest;
  });
}
