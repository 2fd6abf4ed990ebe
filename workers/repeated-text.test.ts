/*
 * Pins down where repeatsItself draws the line between a text caught in a circle and one that
 * merely repeats. A row holds a name, a text and the expected verdict, and the one test body runs
 * for each row.
 */
import { expect, test } from 'vitest';
import { repeatsItself } from './repeated-text.ts';

const lines = (count: number, line: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => line(index)).join('\n');

// Sixty copies of the 34-character sentence, with line breaks, make 2099 characters, just past the
// minimum of 2000; the refrain's twenty make 699. The long paragraph repeats every 1401
// characters, still within the longest period of 1500.
test.each([
  [
    'a sentence without end',
    `# Heat\n\nIt flows.\n${lines(60, () => 'The leaf takes in water and light.')}`,
    true,
  ],
  [
    'a list that only counts',
    lines(60, (index) => `${index + 1}. **Leaf ${index}**: takes in water and light`),
    true,
  ],
  [
    'a paragraph without end',
    lines(5, () => lines(30, (index) => `Sentence ${'abcdef'.repeat(index)}`).slice(0, 1400)),
    true,
  ],
  ['blanks without end', `A table:${' '.repeat(2100)}`, true],
  ['a refrain', lines(20, () => 'The leaf takes in water and light.'), false],
  [
    'a circle that it has left',
    `${lines(60, () => 'The leaf takes in water.')}\n${lines(40, (index) => `And ${'then '.repeat(index)}`)}`,
    false,
  ],
  [
    'a table',
    lines(
      60,
      (index) =>
        `| ${index} | ${'leaf water light root'.split(' ')[(index * index) % 3]} | ${String.fromCharCode(97 + (index % 26)).repeat(index % 7)} |`,
    ),
    false,
  ],
])('%s', (_name, text, expected) => {
  expect(repeatsItself(text)).toBe(expected);
});
