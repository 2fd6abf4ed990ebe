import { preprocessMath } from './markdown-math.ts';
import { readMarkdown } from './markdown-read.ts';
import { writeMarkdown } from './markdown-write.ts';
import { normalizeRichTextValue } from './normalize.ts';
import { serializeStoredRichText, tryParseStoredRichText } from './stored.ts';
import { createEmptyRichTextValue, type RichTextValue } from './value.ts';

/** The markdown parser takes a while to load: the core imports this file when it first converts something. */

export function markdownToRichTextValue(markdown: string, milliseconds?: number): RichTextValue {
  return normalizeRichTextValue(readMarkdown(preprocessMath(markdown), milliseconds));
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
