/*
 * Renders markdown to a static HTML string and checks the text of it: which markup survives the
 * cleaning, when pictures get a real source, and how formulas, prices and emphasis come out. No
 * browser page is needed, since nothing is clicked.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { MarkdownText } from './markdown-text.tsx';
import { WrittenByOthers } from './picture.tsx';

/**
 * Without a provider around it, `WrittenByOthers` is false, so pictures drawn this way load at
 * once.
 */
const draw = (content: string) => renderToStaticMarkup(<MarkdownText content={content} />);

test('markdown of others keeps its marks and loses all that could run', () => {
  // The blank lines between the pieces make each a block of its own, so an unclosed tag at the end
  // can't swallow the earlier ones.
  const html = draw(
    [
      '<mark>new</mark> <u>here</u> <b onclick="steal()">bold</b>',
      '<script>steal()</script><iframe src="https://example.com"></iframe>',
      '<img src="x" onerror="steal()"> [open](javascript:steal()) <a href="JavaScript:steal()">or</a>',
      '<style>* { display: none }</style><form action="https://example.com">',
    ].join('\n\n'),
  );
  expect(html).toContain('<mark>new</mark> <u>here</u> <b>bold</b>');
  // The word stands in each handler and script address above, so one pattern covers them; ignoring
  // case also catches the address spelled `JavaScript:`.
  expect(html).not.toMatch(/steal|<script|<iframe|<style|<form/i);
});

test('pictures from outside wait for a click in what others wrote, and tell where they would come from', () => {
  const content =
    '![a](https://example.com/?notes=secret) ![b](//example.org/b) ![c](/own.png)\n\n<picture><source srcset="https://example.net/"></picture>';
  // Collects the values of `src` and `srcset`, the addresses that a browser would fetch. An
  // address in a button's title or text isn't among them.
  const shown = (html: string) => [...html.matchAll(/src(?:set)?="([^"]*)"/gi)].map(([, address]) => address);
  const html = renderToStaticMarkup(
    <WrittenByOthers value>
      <MarkdownText content={content} />
    </WrittenByOthers>,
  );
  expect(shown(html)).toEqual(['/own.png']);
  expect(html).toContain('https://example.com/?notes=secret');
  // The same content without the provider shows all three pictures, yet the `srcset` is still
  // missing: `source` is removed by the cleaning, whoever wrote the text.
  expect(shown(draw(content))).toEqual(['https://example.com/?notes=secret', '//example.org/b', '/own.png']);
});

test.each([
  ['a formula', 'Now $x^2$ and \\(y\\).', /class="katex".*class="katex"/],
  ['a formula on its own', '$$\nx^2\n$$', /class="katex-display"/],
  ['prices', 'from $5 to $10', /from \$5 to \$10/],
  ['Korean emphasis', "**'강조'**는", /<strong>&#x27;강조&#x27;<\/strong>는/],
  ['strong text with blanks', 'so ** much ** more', /so <strong> much <\/strong> more/],
  ['code', '`** a **`', /<code>\*\* a \*\*<\/code>/],
  ['a table', '| a |\n| - |\n| 1 |', /<table>.*<td>1<\/td>/s],
])('shows %s', (_, content, expected) => {
  // React escapes the apostrophe in text, which is why the Korean case expects `&#x27;`.
  expect(draw(content)).toMatch(expected);
});
