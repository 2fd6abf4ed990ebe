import type { AlignedSegment } from '#platform/speech/speech.ts';
import type { TranscriptSegment } from '#shared/transcript/entry.ts';
import { parseSpeakerIndex, speakerIdFromIndex } from '#shared/transcript/speakers.ts';

/** From the recogniser's seconds to the whole milliseconds of notes; start and end are rounded on their own. */
export function convertAlignedSegments(segments: readonly AlignedSegment[]): TranscriptSegment[] {
  return segments.map(({ start, duration, text, speaker }) => ({
    start: Math.round(start * 1000),
    end: Math.round((start + duration) * 1000),
    text: cleanTokenizedText(text),
    ...(speaker !== undefined && { speaker }),
  }));
}

/** Recognisers put spaces around punctuation. */
export function cleanTokenizedText(text: string): string {
  return text
    .replace(/(?<!\s)\s+(?=[.,!?;:'")\]}])/g, '')
    .replace(/(?<=[[({])\s+/g, '')
    .replace(/\s{2,}/g, ' ')
    .trim();
}

/** Puts the text of a second recording after that of the first. */
export function applyTimestampOffset(
  segments: readonly TranscriptSegment[],
  offsetMs: number,
): TranscriptSegment[] {
  return segments.map((segment) => ({
    ...segment,
    start: segment.start + offsetMs,
    end: segment.end + offsetMs,
  }));
}

/** Numbers the speakers of a second recording after those of the first. */
export function applySpeakerOffset<Spoken extends { speaker?: string }>(
  spoken: Spoken[],
  offset: number,
): Spoken[] {
  if (offset === 0) return spoken;
  return spoken.map((one) =>
    one.speaker ? { ...one, speaker: speakerIdFromIndex(parseSpeakerIndex(one.speaker) + offset) } : one,
  );
}

/** A recogniser whose numbers went bad writes nothing else. */
export function isExclamationOnly(text: string): boolean {
  return /^\s*![\s!]*$/.test(text);
}
