import { CodedError } from '../coded-error.ts';
import { createSearchQueryRegex } from '../search-query.ts';
import type { TranscriptEntry, TranscriptSegment } from './entry.ts';
import { getTranscriptEntrySpeaker } from './speakers.ts';
import { getSegmentStartMs } from './text.ts';

/** What readers change in a transcript, on whatever it says by then: a recording may be writing into it. */

/** Names a line by its times: its place in the list moves while others write. */
export type TranscriptLine = Pick<TranscriptEntry, 'createdAt' | 'relativeStart'>;

export const lineIsGone = () => new CodedError('transcript_line_gone', 'Transcript entry not found');

/** An entry as screens expect it: with its start, and with its speaker in the canonical spelling. */
export function withTranscriptSpeakerCompatibility(entry: TranscriptEntry): TranscriptEntry {
  const speaker = getTranscriptEntrySpeaker(entry);
  const start = startOf(entry);
  return {
    ...entry,
    ...(start !== undefined && { relativeStart: start }),
    hasSpeakerLabels: speaker !== undefined,
    ...(speaker !== undefined ? { speaker } : typeof entry.speaker === 'string' && { speaker: '' }),
  };
}

/** Old entries don't say when they start, but their first segment does. */
function startOf({ relativeStart, segments }: TranscriptEntry): number | undefined {
  const [first] = segments ?? [];
  return relativeStart ?? (first && getSegmentStartMs(first));
}

export function isTranscriptLine(entry: TranscriptEntry, line: TranscriptLine): boolean {
  return entry.createdAt === line.createdAt && startOf(entry) === startOf(line);
}

/** A segment's new text; the times say which one. */
export type SegmentText = Pick<TranscriptSegment, 'start' | 'end' | 'text'>;

/**
 * Gives segments of one line another text. A running recording may have moved them into a neighbouring line, or added
 * to theirs. Throws when one of them is gone.
 */
export function editTranscriptLine(
  entries: readonly TranscriptEntry[],
  line: TranscriptLine,
  texts: readonly SegmentText[],
): TranscriptEntry[] {
  const edited = [...entries];
  for (const { start, end, text } of texts) {
    const holds = (entry: TranscriptEntry) =>
      entry.segments?.some((segment) => segment.start === start && segment.end === end) ?? false;
    const own = edited.findIndex((entry) => isTranscriptLine(entry, line) && holds(entry));
    const index = own < 0 ? edited.findIndex(holds) : own;
    const entry = edited[index];
    if (!entry?.segments) throw lineIsGone();
    const place = entry.segments.findIndex((segment) => segment.start === start && segment.end === end);
    const { originalText: _original, translatedText: _translated, ...rest } = entry;
    edited[index] = withTranscriptSpeakerCompatibility({
      ...rest,
      segments: entry.segments.with(place, { ...(entry.segments[place] as TranscriptSegment), text }),
    });
  }
  return edited;
}

export function deleteTranscriptLine(
  entries: readonly TranscriptEntry[],
  line: TranscriptLine,
): TranscriptEntry[] {
  const index = entries.findIndex((entry) => isTranscriptLine(entry, line));
  if (index < 0) throw lineIsGone();
  return entries.toSpliced(index, 1);
}

/** Translations stay as they are. */
export function replaceInTranscriptEntries(
  entries: readonly TranscriptEntry[],
  query: string,
  replacement: string,
): { entries: readonly TranscriptEntry[]; replacedCount: number } {
  if (query === '') return { entries, replacedCount: 0 };
  const pattern = createSearchQueryRegex(query);
  let replacedCount = 0;
  const replaceIn = (text: string) =>
    text.replace(pattern, () => {
      replacedCount++;
      return replacement;
    });
  const replaced = entries.map((entry) => {
    const before = replacedCount;
    if (!entry.segments?.length) {
      if (typeof entry.originalText !== 'string') return entry;
      const originalText = replaceIn(entry.originalText);
      return replacedCount > before ? { ...entry, originalText } : entry;
    }
    const segments = entry.segments.map((segment) => {
      const text = replaceIn(segment.text);
      return text === segment.text ? segment : { ...segment, text };
    });
    if (replacedCount === before) return entry;
    const { originalText: _original, translatedText: _translated, ...rest } = entry;
    return { ...rest, segments };
  });
  return { entries: replacedCount > 0 ? replaced : entries, replacedCount };
}

/** A text that was replaced: a segment's, or that of a line without segments. */
export interface ReplacedText {
  createdAt: number;
  /** Of a segment. */
  start?: number;
  end?: number;
  before: string;
  after: string;
}

/** What a replacement has changed, for taking it back later. */
export function listReplacedTexts(
  before: readonly TranscriptEntry[],
  after: readonly TranscriptEntry[],
): ReplacedText[] {
  return before.flatMap((entry, index) => {
    const replaced = after[index];
    if (!replaced || replaced === entry) return [];
    const { createdAt } = entry;
    if (!entry.segments?.length) {
      return [{ createdAt, before: entry.originalText ?? '', after: replaced.originalText ?? '' }];
    }
    return entry.segments.flatMap(({ start, end, text }, place) => {
      const now = replaced.segments?.[place]?.text ?? text;
      return now === text ? [] : [{ createdAt, start, end, before: text, after: now }];
    });
  });
}

/** Takes a replacement back wherever the transcript still reads as it left it; all that came since stays. */
export function restoreReplacedTexts(
  entries: readonly TranscriptEntry[],
  replaced: readonly ReplacedText[],
): TranscriptEntry[] {
  // Not by line: a running recording may have put a segment into another one.
  const keyOf = (...parts: (string | number | undefined)[]) => JSON.stringify(parts);
  const before = new Map(
    replaced.map((one) => [
      one.start === undefined ? keyOf(one.createdAt, one.after) : keyOf(one.start, one.end, one.after),
      one.before,
    ]),
  );
  return entries.map((entry) => {
    if (!entry.segments?.length) {
      const originalText = before.get(keyOf(entry.createdAt, entry.originalText));
      return originalText === undefined ? entry : { ...entry, originalText };
    }
    let isChanged = false;
    const segments = entry.segments.map((segment) => {
      const text = before.get(keyOf(segment.start, segment.end, segment.text));
      if (text === undefined) return segment;
      isChanged = true;
      return { ...segment, text };
    });
    return isChanged ? { ...entry, segments } : entry;
  });
}
