import type { Link } from 'mdast';
import { textLink } from './markdown-text-links.ts';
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

function createMention(value: string, key: string): RichTextElement {
  return { type: 'mention', value, ...(key !== value && { key }), children: [{ text: '' }] };
}

/** Nothing for an element that is not such a chip. */
export function writeChipLink(element: RichTextElement): Link | undefined {
  if (element.type === RECORDING_TIMESTAMP_KEY) {
    const ms = Math.round(getRecordingTimestampMs(element));
    return textLink(formatRecordingTimestamp(ms), `timestamp:${ms}`);
  }
  if (element.type === 'date') {
    const date = String(element.date ?? element.rawDate ?? '');
    return textLink(date, `date:${encode(date)}`);
  }
  if (element.type !== 'mention') return undefined;
  const value = String(element.value ?? '');
  return textLink(value, `mention:${encode(String(element.key ?? value))}`);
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
