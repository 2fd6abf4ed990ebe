import { elementsOf } from './block-changes.ts';
import type { RichTextValue } from './value.ts';

/** What asks its server as soon as it is shown. */
const LOADING_TYPES = new Set(['img', 'video', 'audio']);

/** Whether it would ask a server of others by itself. */
export function asksOutside(text: RichTextValue): boolean {
  return elementsOf(text).some(
    ([{ type, url, unreviewed }]) =>
      LOADING_TYPES.has(type) && !unreviewed && /^\s*(?:https?:|\/\/)/i.test(String(url)),
  );
}

/**
 * Nobody looks at what a model, a plugin or a program from outside writes without a review: pictures that it brings in are
 * marked, and wait for a click; so are films and sounds. Writing one again, as rewritten texts do, is no review either.
 */
export function markNewPictures(written: RichTextValue, before: RichTextValue): RichTextValue {
  const known = new Set(
    [...elementsOf(before)].map(([{ type, url, unreviewed }]) =>
      LOADING_TYPES.has(type) && !unreviewed ? url : undefined,
    ),
  );
  for (const [element] of elementsOf(written)) {
    if (LOADING_TYPES.has(element.type) && !known.has(element.url)) element.unreviewed = true;
  }
  return written;
}
