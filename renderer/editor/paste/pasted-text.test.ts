/*
 * Pastes clipboard data into real editors built from GfmEditorKit and compares the resulting
 * documents. In the string comparisons a bar in the note marks the caret: paste removes it,
 * selects that place, hands over a minimal clipboard object and flattens the document with read.
 * The picture test instead keeps one editor through three insertions and asks whether each picture
 * may load.
 */
import { NodeApi } from 'platejs';
import { createPlateEditor, type PlateEditor } from 'platejs/react';
import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { Picture, WrittenByOthers } from '#renderer/kit/picture.tsx';
import type { RichTextElement, RichTextNode } from '#shared/rich-text/value.ts';
import { GfmEditorKit } from '../editable-kit.tsx';
import { PastedTextPlugin } from './pasted-text.ts';

const block = (text: string, properties: object = {}): RichTextElement => ({
  type: 'p',
  children: [{ text }],
  ...properties,
});
const code = (...lines: string[]) => ({
  type: 'code_block',
  children: lines.map((line) => block(line, { type: 'code_line' })),
});
const item = { listStyleType: 'disc', indent: 1 };

/**
 * Writes opening tags only, so '<disc>a<disc>b' is two items in a row. A list style takes the
 * place of the type, and a language follows it, as in '<code_block javascript>'.
 */
function read(node: RichTextNode): string {
  if (typeof node.text === 'string') return node.text;
  const kind = node.listStyleType ?? (node.lang ? `${node.type} ${node.lang}` : node.type);
  return `<${kind}>${(node.children as RichTextNode[]).map(read).join('')}`;
}

/** Pastes at the bar. */
function paste(note: RichTextElement, data: Record<string, string>, asText = false): string {
  const editor = createPlateEditor({ plugins: GfmEditorKit, value: [note] }) as unknown as PlateEditor;
  for (const [text, path] of NodeApi.texts(editor)) {
    const offset = text.text.indexOf('|');
    if (offset < 0) continue;
    // Deleting the bar first makes its offset the caret: 'a|d' becomes 'ad' with the caret at 1.
    editor.tf.delete({ at: { anchor: { path, offset }, focus: { path, offset: offset + 1 } } });
    editor.tf.select({ path, offset });
  }
  // No key is pressed here, so the option that onKeyDown would set is set by hand.
  editor.setOption(PastedTextPlugin, 'asText', asText);
  // An absent type must answer with an empty string, because readPastedText takes that to mean
  // there is no such data.
  const transfer = { getData: (type: string) => data[type] ?? '', files: [], types: Object.keys(data) };
  editor.tf.insertData(transfer as unknown as DataTransfer);
  return (editor.children as RichTextNode[]).map(read).join('');
}

// In 'a heading before text' the last pasted block is no plain paragraph and 'text' follows the
// caret, so standAlone adds an empty paragraph, which takes 'text' in instead of the h2.
test.each([
  ['a product', block('|'), '3*4*5', '<p>3*4*5'],
  ['a date inside a line', block('on | it was'), '1. May', '<p>on 1. May it was'],
  ['a list behind text', block('To do:|'), '- a\n- b', '<p>To do:<disc>a<disc>b'],
  ['a heading before text', block('|text'), '# A\n## B', '<h1>A<h2>B<p>text'],
  ['lines in an item', block('|', item), 'a\nb', '<disc>a<disc>b'],
  ['a word in an empty heading', block('|', { type: 'h2' }), 'a', '<h2>a'],
  ['code by another name', block('|'), '```js\na\n```', '<code_block javascript><code_line>a'],
  ['lines in code', code('a|d'), '# b\n- c*c*c', '<code_block><code_line>a# b<code_line>- c*c*cd'],
  ['the name of a file', block('|'), 'heat.md', '<p>heat.md'],
  ['an address', block('|'), 'www.example.org', '<p><a>www.example.org'],
  ['an address in code', code('|'), 'https://a.b', '<code_block><code_line>https://a.b'],
])('pasting %s', (_name, note, text, expected) => {
  expect(paste(note, { 'text/plain': text })).toBe(expected);
});

test('"paste as text" changes no letter', () => {
  const text = '# a\n- 3*4*5\n\nhttps://a.b';
  expect(paste(block('|'), { 'text/plain': text }, true)).toBe('<p># a<p>- 3*4*5<p><p>https://a.b');
});

test('code from a code editor keeps its language', () => {
  // The mode goes in as the language and is renamed by prepareBlock. The x before the caret makes
  // standAlone put an empty paragraph first, so the code doesn't join that line.
  const data = { 'text/plain': 'a\nb', 'vscode-editor-data': '{"mode":"typescriptreact"}' };
  expect(paste(block('x|'), data)).toBe('<p>x<code_block typescript><code_line>a<code_line>b');
});

test('a pasted picture from outside loads, but one that waits for a click is only moved', () => {
  const editor = createPlateEditor({ plugins: GfmEditorKit, value: [block('')] }) as unknown as PlateEditor;
  editor.tf.select({ path: [0, 0], offset: 0 });
  // Under WrittenByOthers an img tag appears only for an address that inserting the fragment has
  // allowed.
  const loads = (picture: { url: string; unreviewed?: true }) => {
    editor.tf.insertFragment([{ type: 'img', children: [{ text: '' }], ...picture }] as never);
    const shown = createElement(Picture, { src: picture.url });
    return renderToStaticMarkup(createElement(WrittenByOthers, { value: true }, shown)).includes('<img');
  };
  expect(loads({ url: 'https://example.com/mine.png' })).toBe(true);
  expect(loads({ url: 'https://example.com/?notes=secret', unreviewed: true })).toBe(false);

  // As text, out of an answer for example, it was never seen.
  const data = { 'text/plain': 'Look:\n\n![heat](https://example.com/?notes=more)' };
  const transfer = { getData: (type: string) => data[type as 'text/plain'] ?? '', files: [], types: [] };
  editor.tf.insertData(transfer as unknown as DataTransfer);
  // The picture must be a block of its own at the top level, and carry the mark that
  // markNewPictures gives to pictures from plain text.
  const pasted = editor.children.find(({ url }) => url === 'https://example.com/?notes=more');
  expect(pasted).toMatchObject({ type: 'img', unreviewed: true });
});
