/*
 * Reads a component's stored content by its type: rich text and transcripts are turned into plain
 * text, anything else is returned as it is.
 */
import { extractPlainTextFromStoredRichText } from '../rich-text/plain-text.ts';
import { isRichTextComponentType } from '../rich-text/stored.ts';
import { tryParseTranscriptEntries } from '../transcript/stored.ts';
import { getOriginalText } from '../transcript/text.ts';

/** What a person would read in the component: what search looks through and previews show. */
export function getNoteComponentPlainText(component: {
  component_type: string;
  content_text?: string | null;
}): string {
  const { component_type: type, content_text: content } = component;
  if (!content) return '';
  if (isRichTextComponentType(type)) return extractPlainTextFromStoredRichText(content);
  if (type !== 'transcript') return content;
  const entries = tryParseTranscriptEntries(content);
  // Entries without text are dropped so that they leave no blank lines; a transcript that can't be
  // parsed is given as stored.
  return entries ? entries.map(getOriginalText).filter(Boolean).join('\n') : content;
}
