import { preprocessMath } from './markdown-math.ts';
import { readMarkdown } from './markdown-read.ts';
import { writeMarkdown } from './markdown-write.ts';
import { normalizeRichTextValue } from './normalize.ts';
import { linesToRichText, serializeStoredRichText, tryParseStoredRichText } from './stored.ts';
import { createEmptyRichTextValue, type RichTextValue } from './value.ts';

/** The markdown parser takes a while to load: the core imports this file when it first converts something. */

/** What nests so deep that nobody can follow keeps its letters, a paragraph for each line. */
export function markdownToRichTextValue(markdown: string, milliseconds?: number): RichTextValue {
  try {
    return normalizeRichTextValue(readMarkdown(preprocessMath(markdown), milliseconds));
  } catch (error) {
    if (!(error instanceof RangeError)) throw error;
    return linesToRichText(markdown);
  }
}

export function richTextValueToMarkdown(value: unknown): string {
  return writeMarkdown(normalizeRichTextValue(value));
}

export function markdownToStoredRichText(markdown: string): string {
  return serializeStoredRichText(markdownToRichTextValue(markdown));
}

/** Summaries from before the stored form hold markdown. */
export function parseSummaryContent(content: string | null | undefined): RichTextValue {
  if (!content?.trim()) return createEmptyRichTextValue();
  return tryParseStoredRichText(content) ?? markdownToRichTextValue(content);
}
