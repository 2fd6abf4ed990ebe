/** What analytics learns of a changed transcript: how much changed, never what it says. */
import type { TranscriptSegment } from './entry.ts';

/** Longer texts would take too long to compare. */
const EDIT_DISTANCE_MAX_CHARS = 2000;

export function segmentsText(segments: readonly Pick<TranscriptSegment, 'text'>[] = []): string {
  return segments
    .map((segment) => segment.text)
    .join(' ')
    .replace(/\s+/g, ' ')
    .trim();
}

/** Letters and digits; what a speech engine has to hear. */
export function countSttChars(text: string): number {
  return text.match(/[\p{L}\p{N}]/gu)?.length ?? 0;
}

/** How many characters were added, removed or replaced; nothing for long texts. */
export function cappedEditDistance(before: string, after: string): number | undefined {
  if (Math.max(countSttChars(before), countSttChars(after)) > EDIT_DISTANCE_MAX_CHARS) return undefined;
  const to = [...after];
  let above = Array.from({ length: to.length + 1 }, (_, column) => column);
  [...before].forEach((character, row) => {
    const line = [row + 1];
    to.forEach((other, column) => {
      const replaced = (above[column] as number) + (character === other ? 0 : 1);
      line.push(Math.min(replaced, (above[column + 1] as number) + 1, (line[column] as number) + 1));
    });
    above = line;
  });
  return above.at(-1);
}

export function transcriptOperationMetrics(engine: string, before: string, after: string) {
  const distance = cappedEditDistance(before, after);
  return {
    engine,
    chars_before: countSttChars(before),
    chars_after: countSttChars(after),
    ...(distance === undefined ? {} : { edit_distance: distance }),
  };
}
