import { markdownToStoredRichText } from '#shared/rich-text/markdown.ts';
import {
  parseStoredRichText,
  serializeStoredRichText,
  tryParseStoredRichText,
} from '#shared/rich-text/stored.ts';

/** A text from the time when notes were markdown, or the editor's document already, in the form stored now. */
export function toStoredRichText(text: string | null): string {
  const value = tryParseStoredRichText(text);
  if (value) return serializeStoredRichText(value);
  try {
    return markdownToStoredRichText(text ?? '');
  } catch (error) {
    // One odd text must not keep the whole database from opening; its words stay, line by line.
    console.warn('[Database] A note text could not be read as markdown:', error);
    return serializeStoredRichText(parseStoredRichText(text));
  }
}
