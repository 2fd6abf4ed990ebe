/** Finds the words of an excerpt again in the text that they come from. */

type Segment = { start_ms: number; text: string };

/** Shorter ones, such as "Yes.", stand in many texts. */
const MIN_CONTAINED = 4;

const collapse = (text: string) => text.split(/\s+/).filter(Boolean).join(' ');

const isPartOf = (text: string, excerpt: string) => text.length >= MIN_CONTAINED && excerpt.includes(text);

/** At blank lines or, where there are none, at each line. */
export function splitStudyParagraphs(text: string): string[] {
  const split = (at: RegExp) =>
    text
      .split(at)
      .map((piece) => piece.trim())
      .filter(Boolean);
  const blocks = split(/\n\s*\n/);
  return blocks.length > 1 ? blocks : split(/\n/);
}

/** The place of the paragraph that holds the excerpt; -1 for none. */
export function paragraphHolding(excerpt: string, paragraphs: readonly string[]): number {
  const wanted = collapse(excerpt);
  if (!wanted) return -1;
  const texts = paragraphs.map(collapse);
  const whole = texts.findIndex((text) => text.includes(wanted));
  return whole >= 0 ? whole : texts.findIndex((text) => isPartOf(text, wanted));
}

/** The segments that the excerpt was taken from. */
export function quotedSegments(excerpt: string, segments: readonly Segment[]): Set<Segment> {
  const wanted = collapse(excerpt);
  if (!wanted) return new Set();
  return new Set(
    segments.filter((segment) => {
      const text = collapse(segment.text);
      return text.includes(wanted) || isPartOf(text, wanted);
    }),
  );
}

/** The one to look at first. */
export function focusSegment(
  quoted: ReadonlySet<Segment>,
  segments: readonly Segment[],
  timeMs: number,
): Segment | undefined {
  const [first] = quoted;
  return first ?? segments.find(({ start_ms }) => start_ms >= timeMs) ?? segments.at(-1);
}
