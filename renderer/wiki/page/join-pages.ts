import { joinTexts } from '#shared/rich-text/join-texts.ts';
import { withKnownBlocks } from '#shared/rich-text/known-blocks.ts';
import { markdownToRichTextValue, richTextValueToMarkdown } from '#shared/rich-text/markdown.ts';
import { type RichTextValue, stripNodeIdentity } from '#shared/rich-text/value.ts';

/** What two have made of one page at the same time, in one text; nothing when both changed the same words, or one can't be read whole. */
export function joinPages(page: { base: string; own: string; other: string }): string | undefined {
  let isWhole = true;
  const onLetters = () => {
    isWhole = false;
  };
  const read = (markdown: string, known: RichTextValue) => {
    const value = markdownToRichTextValue(markdown, onLetters).map(stripNodeIdentity);
    return withKnownBlocks(value, known, richTextValueToMarkdown);
  };
  const base = read(page.base, []);
  const joined = joinTexts({ base, own: read(page.own, base), other: read(page.other, base) });
  // Of words that both have changed, the second version stands there as a new block.
  return isWhole && joined.every(({ id }) => id) ? richTextValueToMarkdown(joined) : undefined;
}
