import { joinTexts } from '#shared/rich-text/join-texts.ts';
import { withKnownBlocks } from '#shared/rich-text/known-blocks.ts';
import { markdownToRichTextValue, richTextValueToMarkdown } from '#shared/rich-text/markdown.ts';
import { type RichTextValue, stripNodeIdentity } from '#shared/rich-text/value.ts';

/** What two have made of one page at the same time, in one text; nothing when both changed the same words. */
export function joinPages(page: { base: string; own: string; other: string }): string | undefined {
  const read = (markdown: string, known: RichTextValue) =>
    withKnownBlocks(markdownToRichTextValue(markdown).map(stripNodeIdentity), known, richTextValueToMarkdown);
  const base = read(page.base, []);
  const joined = joinTexts({ base, own: read(page.own, base), other: read(page.other, base) });
  // Of words that both have changed, the second version stands there as a new block.
  return joined.every(({ id }) => id) ? richTextValueToMarkdown(joined) : undefined;
}
