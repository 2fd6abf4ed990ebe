import type { CSSProperties } from 'react';
import type { RichTextElement } from '#shared/rich-text/value.ts';

/** Pixels for one level of indentation. */
export const INDENT_WIDTH = 24;

/** What a block's own properties say about its look; nothing for most blocks. */
export function blockStyle(element: RichTextElement): CSSProperties | undefined {
  const { indent, align, lineHeight, listStyleType } = element;
  // The list around an item is indented, not the item in it.
  const isIndented = indent !== undefined && indent > 0 && !listStyleType;
  if (!isIndented && !align && !lineHeight) return undefined;
  return {
    marginLeft: isIndented ? indent * INDENT_WIDTH : undefined,
    textAlign: align as CSSProperties['textAlign'],
    lineHeight,
  };
}
