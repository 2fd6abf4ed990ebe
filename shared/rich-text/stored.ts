import { normalizeRichTextValue } from './normalize.ts';
import {
  createEmptyRichTextValue,
  isEmptyRichTextValue,
  type RichTextNode,
  type RichTextValue,
  stripNodeIdentity,
} from './value.ts';

/** The kinds of note component whose text is stored rich text. */
const RICH_TEXT_COMPONENT_TYPES = ['memo', 'meeting_notes', 'summary', 'slide_memo'] as const;
export type RichTextComponentType = (typeof RICH_TEXT_COMPONENT_TYPES)[number];

export function isRichTextComponentType(type: string): type is RichTextComponentType {
  return (RICH_TEXT_COMPONENT_TYPES as readonly string[]).includes(type);
}

export function serializeStoredRichText(value: RichTextValue): string {
  return JSON.stringify(value);
}

/** Nothing when the text isn't stored rich text: rows from before that form hold markdown. */
export function tryParseStoredRichText(content: string | null | undefined): RichTextValue | undefined {
  if (!content?.trimStart().startsWith('[')) return undefined;
  let parsed: unknown;
  try {
    parsed = JSON.parse(content);
  } catch {
    return undefined;
  }
  // A markdown text such as "[1]" is JSON too, but not a list of nodes. One odd entry among those makes no markdown of them.
  if (!Array.isArray(parsed) || (parsed.length > 0 && !parsed.some(looksLikeNode))) return undefined;
  return normalizeRichTextValue(parsed);
}

function looksLikeNode(part: unknown): boolean {
  return (
    typeof part === 'object' &&
    part !== null &&
    !Array.isArray(part) &&
    ('children' in part || 'text' in part)
  );
}

/** For components known to hold stored rich text: an unreadable one keeps its text, one paragraph a line. */
export function parseStoredRichText(content: string | null | undefined): RichTextValue {
  if (!content?.trim()) return createEmptyRichTextValue();
  return tryParseStoredRichText(content) ?? linesToRichText(content);
}

/** The text letter by letter, a paragraph for each line. */
export function linesToRichText(text: string): RichTextValue {
  return text.split(/\r\n?|\n/).map((line) => ({ type: 'p', children: [{ text: line.toWellFormed() }] }));
}

export function storedContentToRichText(content: string | null | undefined): RichTextNode[] {
  return parseStoredRichText(content);
}

export function isRichTextContentEmpty(content: string | null | undefined): boolean {
  return isEmptyRichTextValue(storedContentToRichText(content));
}

/** Joins stored texts into one, with a rule between them. */
export function mergeStoredRichTextValues(contents: readonly string[]): string {
  const [first, ...others] = contents;
  if (first === undefined) return '';
  if (others.length === 0) return first;
  const rule = { type: 'hr', children: [{ text: '' }] };
  const nodes = contents.flatMap((content, index) => [
    ...(index > 0 ? [rule] : []),
    ...storedContentToRichText(content),
  ]);
  return JSON.stringify(nodes.map(stripNodeIdentity));
}
