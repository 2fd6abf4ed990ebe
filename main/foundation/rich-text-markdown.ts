/**
 * The way to markdown for the core. Its parser takes a moment to load, so that happens with the first conversion
 * and never at start; what needs no parser is imported from `shared/rich-text` directly.
 */
export function loadRichTextMarkdown(): Promise<typeof import('#shared/rich-text/markdown.ts')> {
  return import('#shared/rich-text/markdown.ts');
}
