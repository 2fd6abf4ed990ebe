/*
 * Checks that normalizeRichTextValue makes damaged or odd values sound and keeps their words. Most
 * expectations use `toBe`, as a value that is already sound must come back as the same object and
 * not as an equal copy. The hostile samples come from a shared fixture and enter through the
 * stored form or through markdown, while tables, links and unknown kinds are built here by hand.
 */
import { expect, test } from 'vitest';
import { HOSTILE_MARKDOWN, HOSTILE_TEXTS, KEPT_WORD } from '#tests/hostile-texts.ts';
import { markdownToRichTextValue, richTextValueToMarkdown } from './markdown.ts';
import { normalizeRichTextValue } from './normalize.ts';
import { extractPlainTextFromRichText } from './plain-text.ts';
import { parseStoredRichText } from './stored.ts';

/**
 * Arrays and objects both count, so each nested node adds two: `[{ children: [{ text: 'a' }] }]`
 * has 4 levels.
 */
const levelsOf = (value: unknown): number =>
  value && typeof value === 'object' ? 1 + Math.max(0, ...Object.values(value).map(levelsOf)) : 0;

test.each(Object.entries(HOSTILE_TEXTS))('%s become sound, once and for all', (_name, stored) => {
  const text = parseStoredRichText(stored);
  expect(normalizeRichTextValue(text)).toBe(text);
  expect(levelsOf(text)).toBeLessThanOrEqual(100);
  expect(extractPlainTextFromRichText(text)).toContain(KEPT_WORD);
  expect(richTextValueToMarkdown(text)).toContain(KEPT_WORD);
});

test.each(Object.entries(HOSTILE_MARKDOWN))('%s in markdown keep their words', (_name, markdown) => {
  const text = markdownToRichTextValue(markdown);
  expect(normalizeRichTextValue(text)).toBe(text);
  expect(extractPlainTextFromRichText(text)).toContain(KEPT_WORD);
});

test('merged cells end where their table does, and stay as they are within it', () => {
  const cell = (text: string, spans = {}) => ({
    type: 'td',
    ...spans,
    children: [{ type: 'p', children: [{ text }] }],
  });
  const table = (...rows: object[][]) => [
    { type: 'table', children: rows.map((children) => ({ type: 'tr', children })) },
  ];
  const sound = table([cell('a', { colSpan: 3 })], [cell('b', { colSpan: 3 })], [cell('c'), cell('d')]);
  expect(normalizeRichTextValue(sound)).toBe(sound);
  // Wide cells in many rows: 300 times 20 places must not be taken for too much.
  const long = table(...Array.from({ length: 300 }, () => [cell('a', { colSpan: 20 })]));
  expect(normalizeRichTextValue(long)).toBe(long);
  const high = { attributes: { rowspan: '9' } };
  // Two rows leave room for a `rowSpan` of 2 from the first and 1 from the second. The one among
  // the attributes is cut as well and stays a string.
  expect(normalizeRichTextValue(table([cell('a', { rowSpan: 7 })], [cell('b', high)]))).toEqual(
    table([cell('a', { rowSpan: 2 })], [cell('b', { attributes: { rowspan: '1' } })]),
  );
});

test('a picture in a link stands before it, and kinds of a newer version keep what they hold', () => {
  const picture = { type: 'img', url: 'https://a.example/b.png', children: [{ text: '' }] };
  const link = (...children: object[]) => ({ type: 'a', url: 'https://c.example', children });
  // The picture is a block, so the link left beside it gets a paragraph of its own within the
  // outer one.
  expect(normalizeRichTextValue([{ type: 'p', children: [link(picture)] }])).toEqual([
    { type: 'p', children: [picture, { type: 'p', children: [link({ text: 'https://c.example' })] }] },
  ]);
  const newer = [{ type: 'chart', value: { a: 1 }, caption: { b: 2 }, children: [{ text: '' }] }];
  expect(normalizeRichTextValue(newer)).toBe(newer);
  const place = { type: 'place', where: 'Rome', children: [{ text: 'here' }] };
  const [line] = normalizeRichTextValue([
    { type: 'p', children: [{ text: 'Meet ' }, place, { text: ' at noon' }] },
  ]);
  // The mark `inline` keeps the unknown element between the words of its line.
  expect(line?.children).toEqual([{ text: 'Meet ' }, { ...place, inline: true }, { text: ' at noon' }]);
});
