/*
 * Types text into editors built from GfmEditorKit and compares the document that comes out of it.
 * Each test makes a fresh editor, puts the caret in place with select, and then feeds insertText
 * one character at a time, so that whatever converts during typing gets its chance at each of
 * them. The read helper flattens a block into one string, in which links and formulas stay
 * recognisable.
 */
import { createPlateEditor } from 'platejs/react';
import { expect, test } from 'vitest';
import type { RichTextElement, RichTextNode } from '#shared/rich-text/value.ts';
import { GfmEditorKit } from './editable-kit.tsx';

/** Links and formulas in brackets, behind them what they hold. */
function read(node: RichTextNode): string {
  // The type is tested and not the value, so an empty text gives '' and doesn't go on to children,
  // which a leaf hasn't got.
  if (typeof node.text === 'string') return node.text;
  const children = (node.children as RichTextNode[]).map(read).join('');
  if (node.type === 'a') return `[${children}](${node.url})`;
  // An empty formula has '' as its expression and still passes the test for a string: that is how
  // '$$' comes to read '[]'.
  return typeof node.texExpression === 'string' ? `[${node.texExpression}]` : children;
}

test.each([
  ['see https://example.org/a. ', 'see [https://example.org/a](https://example.org/a). '],
  ['https://example.org/a), ', '[https://example.org/a](https://example.org/a)), '],
  ['https://example.org/a_(b), ', '[https://example.org/a_(b)](https://example.org/a_(b)), '],
  ['https://example.org x', '[https://example.org](https://example.org) x'],
  ['read heat.md or example.org now', 'read heat.md or example.org now'],
  ['see www.example.org now', 'see [www.example.org](https://www.example.org) now'],
  ['[here](https://example.org/a) x', '[here](https://example.org/a) x'],
  ['as $x^2$ grows', 'as [x^2] grows'],
  ['($f(x)$)', '([f(x)])'],
  ['$$', '[]'],
  ['from $5-$10 or US$5m/$6m', 'from $5-$10 or US$5m/$6m'],
  ['$HOME/$USER', '$HOME/$USER'],
  ['mail @max about it', 'mail @max about it'],
])('typing "%s"', (typed, expected) => {
  const editor = createPlateEditor({
    plugins: GfmEditorKit,
    value: [{ type: 'p', children: [{ text: '' }] }],
  });
  editor.tf.select([0], { edge: 'start' });
  for (const letter of typed) editor.tf.insertText(letter);
  // The list holds one string, so the case also fails when typing splits the paragraph into two
  // blocks.
  expect((editor.children as RichTextNode[]).map(read)).toEqual([expected]);
});

test.each([
  [
    '---',
    [
      ['hr', ''],
      ['p', 'text'],
    ],
  ],
  ['$$', [['p', '$$text']]],
])('typing "%s" before a text leaves the text in sight', (typed, expected) => {
  const editor = createPlateEditor({
    plugins: GfmEditorKit,
    value: [{ type: 'p', children: [{ text: 'text' }] }],
  });
  editor.tf.select([0], { edge: 'start' });
  for (const letter of typed) editor.tf.insertText(letter);
  expect((editor.children as RichTextElement[]).map((block) => [block.type, read(block)])).toEqual(expected);
});

test('Enter in code begins the next line where this one begins, blank or not', () => {
  const line = (text: string) => ({ type: 'code_line', children: [{ text }] });
  const editor = createPlateEditor({
    plugins: GfmEditorKit,
    value: [{ type: 'code_block', children: [line('    if (a)'), line('    ')] }],
  });
  // The lower line is broken first, which leaves the upper one at [0, 0]. Offset 6 then cuts '
  // if (a)' into '    if' and ' (a)', and the second part gets the four spaces in front: '
  // (a)'.
  editor.tf.select([0, 1], { edge: 'end' });
  editor.tf.insertBreak();
  editor.tf.select({ path: [0, 0, 0], offset: 6 });
  editor.tf.insertBreak();
  expect(
    (editor.children as RichTextNode[]).flatMap(({ children }) => (children as RichTextNode[]).map(read)),
  ).toEqual(['    if', '     (a)', '    ', '    ']);
});

test('nothing that is typed or pasted in code converts', () => {
  const typed = '# a `b` **c** ~~d~~ --- $$ $x$ @e [f](https://g.h) https://g.h - 1. > ';
  const editor = createPlateEditor({
    plugins: GfmEditorKit,
    value: [{ type: 'code_block', children: [{ type: 'code_line', children: [{ text: '' }] }] }],
  });
  editor.tf.select([0], { edge: 'start' });
  for (const letter of typed) editor.tf.insertText(letter);
  // toMatchObject passes over properties such as ids, but not over additional array entries: the
  // text has to be a single leaf in a single line, without marks or inline elements.
  expect(editor.children).toMatchObject([
    { type: 'code_block', children: [{ children: [{ text: typed }] }] },
  ]);
});
