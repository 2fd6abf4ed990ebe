/*
 * Checks how pasted text becomes blocks: each row pairs a raw string with one compact string per
 * expected top-level block. The pieces run in order, their blocks are flattened into one list, and
 * a recursive helper renders each block, so kinds, marked text and wording are compared without
 * full node trees.
 */
import { expect, test } from 'vitest';
import { pastedTextPieces } from './pasted-text.ts';
import type { RichTextNode } from './value.ts';

/** Blocks by their kind, marks in braces. */
function read(node: RichTextNode): string {
  // A leaf with any key besides `text` counts as marked; which mark it is doesn't show, so bold
  // and code both read as `{b}`.
  if (typeof node.text === 'string') return Object.keys(node).length > 1 ? `{${node.text}}` : node.text;
  const children = (node.children as RichTextNode[]).map(read).join('');
  // `listStyleType` goes before `type`, so a list item reads `<disc>one` while a plain paragraph
  // shows only its content.
  const kind = node.listStyleType ?? node.type;
  return kind === 'p' ? children : `<${kind}>${children}`;
}

test.each([
  ['3*4*5 is $60$, not _60_ or `60`', ['3*4*5 is $60$, not _60_ or `60`']],
  ['a\r\n\r\n  b\r\n', ['a', '', '  b']],
  ['#1 of 2\n#hash\n---\n> quoted', ['#1 of 2', '#hash', '---', '> quoted']],
  ['see https://a.b/c_d_e. ', ['see <a>https://a.b/c_d_e. ']],
  ['Plan:\n\n# One\n\n*text*\n## Two', ['Plan:', '<h1>One', '*text*', '<h2>Two']],
  ['x**2**n is `__a__`\n> quoted', ['x**2**n is `__a__`', '> quoted']],
  // Who marks words means markdown.
  [
    'The **leaf**는 `green`:\nit has _pores_.\n\n- one\n\n  3*4*5\n\n> so\n> it\n\n$$\nx^2\n$$\n---\nend',
    [
      'The {leaf}는 {green}:',
      'it has {pores}.',
      '<disc>one',
      '3*4*5',
      '<blockquote>so\nit',
      '<equation>',
      '<hr>',
      'end',
    ],
  ],
  ['see [a page](https://a.b/c)', ['see <a>a page']],
  [
    'To do\n- 3*4*5\n  - **b** `2*3*4`\n\n- [ ] c\nend',
    ['To do', '<disc>3*4*5', '<disc>{b} {2*3*4}', '<todo>c', 'end'],
  ],
  ['```\n# a\n\n- b\n```\n```\nopen', ['<code_block><code_line># a<code_line><code_line>- b', '```', 'open']],
  ['x | y\n| a | b |\n| - | - |\n| 1 | 2 |\nend', ['x | y', '<table><tr><th>a<th>b<tr><td>1<td>2', 'end']],
])('pasting %j', (text, expected) => {
  // Within `flatMap`, `read` is the piece's own function; the last `map` uses the helper above.
  expect(
    pastedTextPieces(text)
      .flatMap((read) => read())
      .map(read),
  ).toEqual(expected);
});
