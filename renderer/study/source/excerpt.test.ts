/*
 * Checks how an excerpt is found again in paragraphs and transcript lines, and what is chosen when
 * nothing matches.
 */
import { expect, test } from 'vitest';
import { focusSegment, paragraphHolding, quotedSegments, splitStudyParagraphs } from './excerpt.ts';

test('paragraphs, and the one that an excerpt comes from', () => {
  const paragraphs = splitStudyParagraphs('Leaves\nare green.\n \n\nRoots drink.');
  expect(paragraphs).toEqual(['Leaves\nare green.', 'Roots drink.']);
  // Without a blank line between them the lines become paragraphs, and the empty piece after the
  // last break is dropped.
  expect(splitStudyParagraphs('One\nTwo\n')).toEqual(['One', 'Two']);
  // Runs of white space count as one space, so the doubled one still matches.
  expect(paragraphHolding('are  green.', paragraphs)).toBe(0);
  expect(paragraphHolding('It says: Roots drink. Often.', paragraphs)).toBe(1);
  expect(paragraphHolding(' ', paragraphs)).toBe(-1);
});

test('lines of a transcript that an excerpt was taken from, and the one to begin at', () => {
  const segments = ['Yes.', 'Leaves are green.', 'Roots drink.'].map((text, index) => ({
    start_ms: index * 5000,
    text,
  }));
  // "Yes." has four characters, just enough for MIN_CONTAINED, so it is among the quoted lines.
  const quoted = quotedSegments('Yes. Leaves are green. Roots drink.', segments);
  expect([...quoted]).toEqual([segments[0], segments[1], segments[2]]);
  // A quoted line wins over the time: 0 alone would lead to the first segment.
  expect(focusSegment(quotedSegments('Roots', segments), segments, 0)).toBe(segments[2]);
  const focusAt = (timeMs: number) => focusSegment(new Set(), segments, timeMs);
  // The segments start at 0, 5000 and 10,000 ms. From 1 the next start is 5000; 99,000 is past
  // them all, so the last one is taken.
  expect([focusAt(1), focusAt(99_000)]).toEqual([segments[1], segments[2]]);
});
