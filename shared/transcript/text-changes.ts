import type { TranscriptEntry } from './entry.ts';

/**
 * A transcript of three hours is some megabytes of JSON, and a running recording adds a line every few seconds.
 * Comparing the two texts tells which entries differ, without reading either.
 */

/** From entry `from` on, `removed` entries make way for those in `added`, a JSON list. */
export interface TranscriptTextChange {
  from: number;
  removed: number;
  added: string;
}

/** A stored transcript, and where each entry of it begins. */
export interface IndexedText {
  readonly text: string;
  readonly starts: readonly number[];
}

/** Undefined when the text isn't a list of records. */
export function indexTranscriptText(text: string): IndexedText | undefined {
  if (!text.startsWith('[') || !text.endsWith(']')) return undefined;
  const starts = findEntries(text, 1, text.length - 1);
  return starts && { text, starts };
}

/** The first `entries` of a text, as a text of its own. */
export function headOfTranscript({ text, starts }: IndexedText, entries: number): IndexedText {
  return {
    text: `${withoutSeparator(text.slice(0, starts[entries]))}]`,
    starts: starts.slice(0, entries),
  };
}

const [QUOTE, BACKSLASH, OPEN, CLOSE, OPEN_LIST, CLOSE_LIST] = Array.from('"\\{}[]', (sign) =>
  sign.charCodeAt(0),
);
const BETWEEN = new Set(Array.from(', \n\r\t', (sign) => sign.charCodeAt(0)));

function findEntries(text: string, from: number, to: number): number[] | undefined {
  const starts: number[] = [];
  let depth = 0;
  for (let position = from; position < to; position++) {
    const sign = text.charCodeAt(position);
    if (depth === 0) {
      if (sign === OPEN) starts.push(position);
      else if (BETWEEN.has(sign)) continue;
      else return undefined;
    }
    if (sign === QUOTE) {
      do position = text.indexOf('"', position + 1);
      while (position > 0 && isEscaped(text, position));
      if (position < 0) return undefined;
    } else if (sign === OPEN || sign === OPEN_LIST) depth++;
    else if (sign === CLOSE || sign === CLOSE_LIST) depth--;
  }
  return depth === 0 ? starts : undefined;
}

function isEscaped(text: string, position: number): boolean {
  let backslashes = 0;
  while (text.charCodeAt(position - 1 - backslashes) === BACKSLASH) backslashes++;
  return backslashes % 2 === 1;
}

/** How `text` differs from `before`, and `text` with its index; undefined when it isn't a list of records. */
export function compareTranscriptTexts(
  before: IndexedText,
  text: string,
): { change: TranscriptTextChange; indexed: IndexedText } | undefined {
  if (!text.startsWith('[') || !text.endsWith(']')) return undefined;
  const { starts } = before;
  const count = starts.length;
  const same = commonStart(before.text, text);
  const sameAtEnd = commonEnd(before.text, text, same);

  // An entry is the same when all of it is, up to what separates it from the next.
  const endOf = (entry: number) => (starts[entry + 1] ?? before.text.length) - 1;
  const from = countWhile(count, (entry) => endOf(entry) <= same);
  const firstOfEnd = before.text.length - sameAtEnd;
  const kept = countWhile(count - from, (place) => (starts[count - 1 - place] ?? 0) >= firstOfEnd);

  const moved = text.length - before.text.length;
  const begin = from > 0 ? endOf(from - 1) : 1;
  const end = Math.max(begin, kept > 0 ? (starts[count - kept] ?? 0) + moved : text.length - 1);
  const own = findEntries(text, begin, end);
  if (!own) return undefined;
  const indexed = {
    text,
    starts: [...starts.slice(0, from), ...own, ...starts.slice(count - kept).map((start) => start + moved)],
  };
  const added = own.length === 0 ? '[]' : `[${withoutSeparator(text.slice(own[0], end))}]`;
  return { change: { from, removed: count - kept - from, added }, indexed };
}

function withoutSeparator(text: string): string {
  let end = text.length;
  while (BETWEEN.has(text.charCodeAt(end - 1))) end--;
  return text.slice(0, end);
}

/** How many numbers from 0 on pass; after the first that doesn't, none does. */
function countWhile(limit: number, passes: (index: number) => boolean): number {
  let [low, high] = [0, limit];
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (passes(middle)) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** Texts are compared as fast as memory, piece by piece; only the piece that differs is looked at closely. */
const PIECE = 4096;

function commonStart(one: string, other: string): number {
  const limit = Math.min(one.length, other.length);
  let position = 0;
  while (
    position < limit &&
    one.slice(position, position + PIECE) === other.slice(position, position + PIECE)
  ) {
    position += PIECE;
  }
  position = Math.min(position, limit);
  while (position < limit && one.charCodeAt(position) === other.charCodeAt(position)) position++;
  return position;
}

function commonEnd(one: string, other: string, start: number): number {
  const limit = Math.min(one.length, other.length) - start;
  const piece = (text: string, length: number) =>
    text.slice(text.length - length - PIECE, text.length - length);
  let length = 0;
  while (length + PIECE <= limit && piece(one, length) === piece(other, length)) length += PIECE;
  while (
    length < limit &&
    one.charCodeAt(one.length - 1 - length) === other.charCodeAt(other.length - 1 - length)
  ) {
    length++;
  }
  return length;
}

/** Entries that stay are the same objects afterwards. */
export function applyTranscriptTextChange(
  entries: readonly TranscriptEntry[],
  { from, removed, added }: TranscriptTextChange,
  read: (entry: TranscriptEntry) => TranscriptEntry = (entry) => entry,
): TranscriptEntry[] {
  const entered = (JSON.parse(added) as TranscriptEntry[]).map(read);
  return entries.slice(0, from).concat(entered, entries.slice(from + removed));
}
