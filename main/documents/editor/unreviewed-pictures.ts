import { elementsOf } from '#shared/rich-text/block-changes.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';

/**
 * Nobody looks at what a model or a plugin writes without a review: pictures that it brings in are marked, and wait for a
 * click. Writing one again, as rewritten texts do, is no review either.
 */
export function markNewPictures(written: RichTextValue, before: RichTextValue): RichTextValue {
  const known = new Set(
    [...elementsOf(before)].map(([{ type, url, unreviewed }]) =>
      type === 'img' && !unreviewed ? url : undefined,
    ),
  );
  for (const [element] of elementsOf(written)) {
    if (element.type === 'img' && !known.has(element.url)) element.unreviewed = true;
  }
  return written;
}
