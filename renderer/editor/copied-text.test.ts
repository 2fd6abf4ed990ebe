/*
 * Checks the plain text made from copied blocks, both literally and by reading it back with the
 * code that handles pasted text. The blocks are built by hand, so no editor or clipboard is
 * needed.
 */
import { expect, test } from 'vitest';
import { pastedTextPieces } from '#shared/rich-text/pasted-text.ts';
import type { RichTextElement, RichTextNode } from '#shared/rich-text/value.ts';
import { readableText } from './copied-text.ts';

const block = (type: string, children: RichTextNode[], more = {}): RichTextElement => ({
  type,
  children,
  ...more,
});
const line = (text: string, more = {}) => block('p', [{ text }], more);
const item = (text: string, listStyleType: string, more = {}) =>
  line(text, { indent: 1, listStyleType, ...more });
/**
 * Numbers come from listStart and aren't counted: 'first' has none and gets 1.
 */
const list = [
  item('bread', 'disc'),
  item('rye', 'disc', { indent: 2 }),
  item('first', 'decimal'),
  item('second', 'decimal', { listStart: 2 }),
  item('done', 'todo', { checked: true }),
  item('open', 'todo', { checked: false }),
];
/**
 * Each string becomes a paragraph of its own, so a cell can hold several lines.
 */
const cell = (...lines: string[]) =>
  block(
    'td',
    lines.map((text) => line(text)),
  );

test('text that is copied keeps its lists, its formulas, and one line for each row of a table', () => {
  const text = readableText([
    ...list,
    block('p', [{ text: 'as ' }, block('inline_equation', [{ text: '' }], { texExpression: 'x^2' })]),
    block('table', [block('tr', [cell('a', 'b'), cell('c')]), block('tr', [cell('d'), cell('e')])]),
  ]);
  expect(text.split('\n')).toEqual([
    '- bread',
    '    - rye',
    '1. first',
    '2. second',
    '- [x] done',
    '- [ ] open',
    'as $x^2$',
    'a b\tc',
    'd\te',
  ]);
});

test('it is the same list again where it is pasted, and words out of an item or a cell are only words', () => {
  const kinds = (blocks: RichTextElement[]) =>
    blocks.map(({ listStyleType, indent, checked }) => [listStyleType, indent, checked]);
  // Compares style, depth and checked state only, not the words or the start numbers.
  expect(kinds(pastedTextPieces(readableText(list)).flatMap((read) => read()))).toEqual(kinds(list));
  expect(readableText([item('bread', 'disc')])).toBe('bread');
  // Only the first line loses its sign when the copy began inside it; 'rye' keeps its dash and
  // four spaces.
  expect(readableText(list.slice(0, 2), false)).toBe('bread\n    - rye');
  // A lone cell keeps its line break, where a cell among others would give 'a b'.
  expect(readableText([block('table', [block('tr', [cell('a', 'b')])])])).toBe('a\nb');
});
