/*
 * Tests that comparing two transcript texts yields a change which, applied to the old entries,
 * gives the new ones. A seeded random run covers many edits, and two smaller tests pin down an
 * appended line and rejected texts.
 */
import { expect, test } from 'vitest';
import type { TranscriptEntry } from './entry.ts';
import {
  applyTranscriptTextChange,
  compareTranscriptTexts,
  type IndexedText,
  indexTranscriptText,
} from './text-changes.ts';

const entry = (createdAt: number, text = `Line ${createdAt}`): TranscriptEntry => ({
  createdAt,
  segments: [{ start: createdAt, end: createdAt + 1, text }],
});

/** The same numbers in every run. */
function randomNumbers(seed: number) {
  let state = seed;
  return (below: number) => {
    // The shift keeps the state an unsigned 32-bit number, so the result below lies from 0 to
    // below - 1.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return Math.floor((state / 2 ** 32) * below);
  };
}

/**
 * Quotes, backslashes, brackets and commas inside a text must not be taken for the structure of
 * the list.
 */
const ODD_TEXTS = ['', '"}, {"', '\\', '\\"', 'x]', '[{', '한국어 🎓', ',', 'Line 1', '{"createdAt":1}'];

test('whatever is added, deleted, edited or moved, the change leads from one text to the next', () => {
  const random = randomNumbers(7);
  // Indent 1 puts line breaks and spaces between entries, which the index has to skip.
  for (const indent of [0, 1]) {
    let entries: TranscriptEntry[] = [];
    let indexed = indexTranscriptText('[]') as IndexedText;
    for (let round = 0; round < 3000; round++) {
      const place = random(entries.length + 1);
      const odd = ODD_TEXTS[random(ODD_TEXTS.length)];
      // With only five creation times, equal entries often lie side by side, where the place of a
      // change is ambiguous.
      const next = entries.toSpliced(
        place,
        random(3) === 0 ? random(4) : 0,
        ...Array.from({ length: random(3) }, () => entry(random(5), odd)),
      );
      const text = JSON.stringify(next, null, indent);
      const compared = compareTranscriptTexts(indexed, text);
      expect(compared && applyTranscriptTextChange(entries, compared.change)).toEqual(next);
      expect(compared?.indexed).toEqual(indexTranscriptText(text));
      entries = next.length > 40 ? [] : next;
      indexed = indexTranscriptText(JSON.stringify(entries, null, indent)) as IndexedText;
    }
  }
});

test('a new line is all that has to be sent, and what stays is not made anew', () => {
  const entries = Array.from({ length: 1000 }, (_, index) => entry(index));
  const indexed = indexTranscriptText(JSON.stringify(entries)) as IndexedText;
  const compared = compareTranscriptTexts(indexed, JSON.stringify([...entries, entry(1000)]));
  expect(compared?.change).toEqual({ from: 1000, removed: 0, added: JSON.stringify([entry(1000)]) });
  const after = compared && applyTranscriptTextChange(entries, compared.change);
  // Checks for the same object, not merely an equal one.
  expect(after?.[999]).toBe(entries[999]);
});

test('a text that is no list of records has no index', () => {
  // "[{]" has the outer brackets but leaves its record open.
  for (const text of ['', '{}', '[1]', '[{]', '["a"]', 'Hello'])
    expect(indexTranscriptText(text)).toBeUndefined();
});
