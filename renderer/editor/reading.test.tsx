/*
 * Checks what a reader gets to see of a note: which addresses survive, how dates are named, what
 * the static view and single leaves draw, and how search matches are numbered. Views are rendered
 * to markup strings, so the tests look for text in them and need no page.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { renderLeaf } from './render-editable.tsx';
import { safeLinkAddress, safeMediaAddress } from './safe-address.ts';
import { splitTextByQuery } from './search/highlighted-text.tsx';
import { RichTextView } from './static/rich-text-view.tsx';
import { dateLabel } from './views/date-label.ts';

const empty = [{ text: '' }];

test('addresses in a note can do no harm', () => {
  const links = [
    'https://a.b',
    'mailto:a@b.c',
    'example.com/x',
    'javascript:alert(1)',
    ' JAVASCRIPT:x',
    'file:///etc/passwd',
    'data:text/html,x',
    '/etc',
    '',
  ];
  // The address without a scheme gains https. The six others give nothing: blanks are trimmed and
  // capitals lowered before the scheme is compared, '/etc' has no host name, and the last is
  // empty.
  expect(links.map(safeLinkAddress)).toEqual([
    'https://a.b',
    'mailto:a@b.c',
    'https://example.com/x',
    ...Array(6).fill(undefined),
  ]);
  const media = [
    'https://a.b/c.png',
    'data:image/png;base64,AA',
    'data:image/svg+xml,x',
    'javascript:x',
    'file:///a.png',
  ];
  // An SVG image is refused although other image data passes.
  expect(media.map(safeMediaAddress)).toEqual([media[0], media[1], undefined, undefined, undefined]);
});

test('days near today have names', () => {
  // Months count from 0, so this is 4 March, half an hour before midnight: the names must follow
  // calendar days, not hours passed.
  const now = new Date(2026, 2, 4, 23, 30);
  const labels = ['2026-03-04', '2026-03-03', '2026-03-05', undefined].map((date) => dateLabel(date, now));
  expect(labels).toEqual(['Today', 'Yesterday', 'Tomorrow', 'Pick a date']);
});

test('a note that is read shows what it holds, and nothing runs', () => {
  // Unknown types must still show their text. 'constructor' is one that a plain property lookup
  // would find on any object.
  const value = [
    { type: 'callout', children: [{ text: '<img src=x onerror=alert(1)>' }], backgroundColor: 5 },
    { type: 'p', listStyleType: 'decimal', indent: 2, listStart: 3, children: [{ text: 'third' }] },
    { type: 'p', listStyleType: 'todo', indent: 1, checked: true, children: [{ text: 'done' }] },
    { type: 'p', children: [{ type: 'a', url: 'javascript:alert(1)', children: [{ text: 'link' }] }] },
    { type: 'equation', texExpression: '', children: empty },
    { type: 'toc', children: empty },
    { type: 'unheard_of', children: [{ text: 'kept' }] },
    { type: 'constructor', children: [{ text: 'kept too' }] },
  ];
  const markup = renderToStaticMarkup(<RichTextView value={value} />);
  // The list tag is compared whole, classes included: indent 2 gives a margin of 48px, and
  // listStart gives the start number.
  for (const part of [
    '💡',
    '&lt;img src=x onerror=alert(1)&gt;',
    '<ol class="relative m-0 flow-root p-0" start="3" style="list-style-type:decimal;margin-left:48px">',
    'line-through',
    'Add a Tex equation',
    'Create a heading to display the table of contents.',
    'kept',
    'kept too',
  ]) {
    expect(markup).toContain(part);
  }
  expect(markup).not.toContain('javascript:');
});

test('a text brings neither classes of the page nor pictures behind its tables', () => {
  // Without a colour the leaf has the same class as the stored text, so renderLeaf drops it; a
  // class that differs counts as the highlighter's.
  const drawLeaf = (stored: string | undefined, colour?: string) =>
    renderToStaticMarkup(
      renderLeaf({
        text: { text: 'x', className: stored },
        leaf: { text: 'x', className: colour ?? stored },
        attributes: {},
        children: <>x</>,
      }),
    );
  expect(drawLeaf('fixed inset-0')).not.toContain('class');
  expect(drawLeaf('fixed inset-0', 'hljs-title function_')).toContain('class="hljs-title function_"');

  // CSS reads the escape as the letter r, so this is a url() that a search for that word would
  // miss.
  const background = 'u\\72 l(https://example.com/?notes)';
  const cell = { type: 'td', background, children: [{ type: 'p', children: empty }] };
  const table = { type: 'table', children: [{ type: 'tr', children: [cell] }] };
  expect(renderToStaticMarkup(<RichTextView value={[table]} />)).not.toMatch(/background(-image)?:/);
});

test('matches are numbered through', () => {
  // Numbering starts at the given 5 and skips the text between, so the second match is 6. Case is
  // ignored in matching but kept in the fragments.
  expect(splitTextByQuery('ab-AB', 'ab', 5)).toEqual({
    fragments: [
      { text: 'ab', isMatch: true, matchId: 5 },
      { text: '-', isMatch: false },
      { text: 'AB', isMatch: true, matchId: 6 },
    ],
    matchCount: 2,
  });
  // An empty text still yields one fragment, not an empty list.
  expect(splitTextByQuery('', 'x', 0)).toEqual({ fragments: [{ text: '', isMatch: false }], matchCount: 0 });
});
