import { isRichTextContentEmpty, linesToRichText, parseStoredRichText } from '#shared/rich-text/stored.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';
import { StayingThread } from './process/staying-thread.ts';

/**
 * The way to markdown for the core. Its parser takes a moment to load, so that happens with the first conversion
 * and never at start; what needs no parser is imported from `shared/rich-text` directly.
 */
export function loadRichTextMarkdown(): Promise<typeof import('#shared/rich-text/markdown.ts')> {
  return import('#shared/rich-text/markdown.ts');
}

/** From here on a thread reads a text: the longest take seconds. */
const LONG_TEXT = 5000;
/** Only for a thread that hangs: the reader itself counts its steps, and a busy computer must cost no text its form. */
const THREAD_MS = 120_000;
const reader = new StayingThread<string, RichTextValue>(
  new URL('../../workers/markdown.ts', import.meta.url),
);

/** For all markdown that comes into notes: a long one keeps nobody waiting but its caller. */
export async function readMarkdown(markdown: string): Promise<RichTextValue> {
  if (markdown.length >= LONG_TEXT) {
    try {
      return await reader.ask(markdown, THREAD_MS);
    } catch (error) {
      console.warn(`[markdown] ${markdown.length} letters stay as they are written: ${error}`);
      return linesToRichText(markdown);
    }
  }
  return (await loadRichTextMarkdown()).markdownToRichTextValue(markdown);
}

/** Of a component that stores rich text. The markdown of an empty text alone would hold an invisible letter. */
export async function storedMarkdown(text: string | null | undefined): Promise<string> {
  if (isRichTextContentEmpty(text)) return '';
  const { richTextValueToMarkdown } = await loadRichTextMarkdown();
  return richTextValueToMarkdown(parseStoredRichText(text));
}
