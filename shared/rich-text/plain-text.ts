/*
 * Turns rich text into plain lines: the value is normalized, each top-level block is flattened
 * recursively, and blank results are dropped. Stored content is first converted to rich text and
 * then takes the same path.
 */
import { normalizeRichTextValue } from './normalize.ts';
import {
  formatRecordingTimestamp,
  getRecordingTimestampMs,
  RECORDING_TIMESTAMP_KEY,
} from './recording-timestamp.ts';
import { storedContentToRichText } from './stored.ts';
import { isRichTextElement, type RichTextNode } from './value.ts';

function nodeText(node: RichTextNode): string {
  if (!isRichTextElement(node)) return typeof node.text === 'string' ? node.text : '';
  // Must come before the walk through the children, as a chip's time stands in `ms` and its child
  // text is empty.
  if (node.type === RECORDING_TIMESTAMP_KEY) {
    return `[${formatRecordingTimestamp(getRecordingTimestampMs(node))}]`;
  }
  const text = node.children.map(nodeText).join('');
  // Children join without a separator; an element holding only blanks gives nothing, while other
  // text keeps its outer blanks here.
  return text.trim() === '' ? '' : text;
}

/** One line for each top-level block that holds text. */
export function extractPlainTextFromRichText(value: unknown): string {
  return normalizeRichTextValue(value)
    .map((block) => nodeText(block).trim())
    .filter((line) => line !== '')
    .join('\n');
}

export function extractPlainTextFromStoredRichText(content: string | null | undefined): string {
  return extractPlainTextFromRichText(storedContentToRichText(content));
}

/**
 * The ellipsis counts towards `length`: "abcdef" cut to 5 gives "abcd…".
 */
export function shorten(text: string, length: number): string {
  return text.length > length ? `${text.slice(0, length - 1)}…` : text;
}
