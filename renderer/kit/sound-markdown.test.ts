/*
 * Checks on which side of its limits `isTooMuchToDraw` puts a text, with cases that are long but
 * cheap beside ones that are costly.
 */
import { expect, test } from 'vitest';
import { isTooMuchToDraw } from './sound-markdown.ts';

/**
 * Each row has a single cell, however many columns the heading has.
 */
const table = (columns: number, rows: number) =>
  [`|${'a|'.repeat(columns)}`, `|${'-|'.repeat(columns)}`, ...Array(rows).fill('|a|')].join('\n');

// Lines times the widest heading decide for tables, where 30 columns split into 32 parts: 3,002 ×
// 32 = 96,064 passes, while 302 × 402 = 121,404 exceeds 100,000.
test.each<[string, string, boolean]>([
  ['a long answer', 'A line\n\n'.repeat(4000), false],
  ['long code', `\`\`\`ts\n${'a();\n'.repeat(20_000)}\`\`\``, false],
  ['a sheet', table(30, 3000), false],
  ['lines without end', 'A line\n'.repeat(6000), true],
  ['lines behind code within a line', `\`\`\`a\`\`\`\n${'A line\n'.repeat(6000)}`, true],
  ['short rows below a wide heading', table(400, 300), true],
])('%s: too much to draw?', (_, markdown, expected) => {
  expect(isTooMuchToDraw(markdown)).toBe(expected);
});
