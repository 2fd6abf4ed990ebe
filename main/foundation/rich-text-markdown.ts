import { isRichTextContentEmpty, parseStoredRichText } from '#shared/rich-text/stored.ts';

/**
 * The way to markdown for the core. Its parser takes a moment to load, so that happens with the first conversion
 * and never at start; what needs no parser is imported from `shared/rich-text` directly.
 */
export function loadRichTextMarkdown(): Promise<typeof import('#shared/rich-text/markdown.ts')> {
  return import('#shared/rich-text/markdown.ts');
}

/** Of a component that stores rich text. The markdown of an empty text alone would hold an invisible letter. */
export async function storedMarkdown(text: string | null | undefined): Promise<string> {
  if (isRichTextContentEmpty(text)) return '';
  const { richTextValueToMarkdown } = await loadRichTextMarkdown();
  return richTextValueToMarkdown(parseStoredRichText(text));
}
