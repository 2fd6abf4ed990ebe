import { preprocessMath } from './markdown-math.ts';
import { readMarkdown } from './markdown-read.ts';
import { writeMarkdown } from './markdown-write.ts';
import { normalizeRichTextValue } from './normalize.ts';
import { linesToRichText, serializeStoredRichText, tryParseStoredRichText } from './stored.ts';
import { createEmptyRichTextValue, type RichTextValue } from './value.ts';

/** The markdown parser takes a while to load: the core imports this file when it first converts something. */

/**
 * What nests so deep that nobody can follow, or would take too long to read, keeps its letters, a paragraph for each line.
 * `onLetters` hears of it: such a text must not be written over its source.
 */
export function markdownToRichTextValue(markdown: string, onLetters?: () => void): RichTextValue {
  try {
    return normalizeRichTextValue(readMarkdown(preprocessMath(markdown), onLetters));
  } catch (error) {
    if (!(error instanceof RangeError)) throw error;
    onLetters?.();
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
