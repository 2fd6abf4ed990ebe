import type { Link, Nodes, Parents, PhrasingContent, Text } from 'mdast';
import {
  createRecordingTimestamp,
  formatRecordingTimestamp,
  getRecordingTimestampMs,
  RECORDING_TIMESTAMP_KEY,
} from './recording-timestamp.ts';
import type { RichTextElement } from './value.ts';

/**
 * Mentions, recording timestamps and dates are links in markdown, with an address of their own: every reader
 * shows their text, and they come back as what they were.
 */

const TIMESTAMP_ADDRESS = /^timestamp:(\d+)$/;
const DATE_ADDRESS = /^date:(.*)$/;
const MENTION_ADDRESS = /^mention:(.*)$/;

/** Nothing for an ordinary link. */
export function readChipLink(link: Link, text: string): RichTextElement | undefined {
  const time = TIMESTAMP_ADDRESS.exec(link.url)?.[1];
  if (time) return createRecordingTimestamp(Number(time));
  const date = DATE_ADDRESS.exec(link.url)?.[1];
  if (date !== undefined) return { type: 'date', date: decode(date), children: [{ text: '' }] };
  const mention = MENTION_ADDRESS.exec(link.url)?.[1];
  if (mention === undefined) return undefined;
  const key = decode(mention);
  return createMention(text || key, key);
}

export function createMention(value: string, key: string): RichTextElement {
  return { type: 'mention', value, ...(key !== value && { key }), children: [{ text: '' }] };
}

/** Nothing for an element that is not such a chip. */
export function writeChipLink(element: RichTextElement): Link | undefined {
  if (element.type === RECORDING_TIMESTAMP_KEY) {
    const ms = Math.round(getRecordingTimestampMs(element));
    return chipLink(formatRecordingTimestamp(ms), `timestamp:${ms}`);
  }
  if (element.type === 'date') {
    const date = String(element.date ?? element.rawDate ?? '');
    return chipLink(date, `date:${encode(date)}`);
  }
  if (element.type !== 'mention') return undefined;
  const value = String(element.value ?? '');
  return chipLink(value, `mention:${encode(String(element.key ?? value))}`);
}

function chipLink(text: string, url: string): Link {
  return { type: 'link', url, children: [{ type: 'text', value: text }] };
}

function encode(identifier: string): string {
  return encodeURIComponent(identifier).replaceAll('(', '%28').replaceAll(')', '%29');
}

function decode(identifier: string): string {
  try {
    return decodeURIComponent(identifier);
  } catch {
    return identifier;
  }
}

const AT_MENTION = /(?<=^|\s)@([\w-]+)(?=[\s.,;:!?)]|$)/g;

/** Turns `@name` in running text into links to `mention:name`. */
export function linkAtMentions(node: Nodes): void {
  if (!('children' in node) || node.type === 'link') return;
  const parent = node as Parents;
  parent.children = (parent.children as Nodes[]).flatMap((child): Nodes[] => {
    if (child.type === 'text') return splitAtMentions(child);
    linkAtMentions(child);
    return [child];
  }) as typeof parent.children;
}

function splitAtMentions(text: Text): PhrasingContent[] {
  if (!text.value.includes('@')) return [text];
  const parts: PhrasingContent[] = [];
  let position = 0;
  for (const match of text.value.matchAll(AT_MENTION)) {
    const name = match[1] as string;
    if (match.index > position) parts.push({ type: 'text', value: text.value.slice(position, match.index) });
    parts.push(chipLink(name, `mention:${name}`));
    position = match.index + match[0].length;
  }
  if (position === 0) return [text];
  if (position < text.value.length) parts.push({ type: 'text', value: text.value.slice(position) });
  return parts;
}
