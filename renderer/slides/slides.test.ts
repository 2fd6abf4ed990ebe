/*
 * Pins down three rules: the order of the tabs, the widths at which toolbar items fold away, and
 * which PDF the cache gives up.
 */
import { expect, test } from 'vitest';
import { getCollapsedToolbarItems } from '#renderer/pdf-viewer/toolbar/toolbar-items.ts';
import { PdfCache } from './pdf-cache.ts';
import { sortSlidesForTabs } from './slides-order.ts';

test('PDFs without a place come last, equal places by their age', () => {
  const slides = [
    { id: 'd' },
    { id: 'c', display_order: 2 },
    { id: 'b', display_order: 1 },
    { id: 'a', display_order: 1 },
  ];
  expect(sortSlidesForTabs(slides).map(({ id }) => id)).toEqual(['a', 'b', 'c', 'd']);
});

// The lists keep a fixed order, not that of folding: at 453 'search' stands before 'save', which
// was already folded at 485.
test.each([
  [undefined, []],
  [528, []],
  [527, ['scrollMode']],
  [485, ['save', 'scrollMode']],
  [453, ['search', 'save', 'scrollMode']],
  [411, ['thumbnails', 'search', 'save', 'scrollMode']],
])('a toolbar of %s pixels folds %j away', (width, items) => {
  expect([...getCollapsedToolbarItems(width)]).toEqual(items);
});

test('the three PDFs that were looked at last are kept', () => {
  const cache = new PdfCache();
  const bytes = new Uint8Array(1);
  for (const id of ['a', 'b', 'c']) cache.cachePdf(id, bytes);
  // Taking 'a' counts as a look, so 'b' is the oldest when 'd' comes.
  expect(cache.takeCachedPdf('a')).toBe(bytes);
  cache.cachePdf('d', bytes);
  expect(['a', 'b', 'c', 'd'].filter((id) => cache.takeCachedPdf(id))).toEqual(['a', 'c', 'd']);
});
