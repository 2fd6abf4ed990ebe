/*
 * Turns an exported transcript into speaker turns with times. `scan` sorts the lines into a
 * preamble and blocks, `looksLikeClova` rejects texts that merely resemble the format, and
 * `parseClovaTranscript` then gives each block a speaker id and an end. The format has start times
 * only, so an end is the next block's start, or an estimate for the last one, and `blockSegments`
 * divides that span among the lines.
 */
import type { TranscriptSegment } from '#shared/transcript/entry.ts';
import { type SpeakerTurn, speakerIdFromIndex } from '#shared/transcript/speakers.ts';
import { clockMs, estimateSpeechMs, withoutByteOrderMark } from './migrated-note.ts';

/**
 * Reads the transcripts that Clova exports as text:
 *
 *     Weekly meeting
 *     2024.01.15 월 오후 3:05 · 32분 10초
 *
 *     참석자 1 00:00
 *     Good morning.
 */

/** The address of the service, alone in its line. */
const FOOTER = /^(https?:\/\/)?clovanote\.[\w./-]+$/i;
/**
 * The name may hold spaces and digits: "참석자 1 00:00" splits into "참석자 1" and 00:00. Hours are
 * optional.
 */
const BLOCK_HEADER = /^(.*\S)\s+(?:(\d{1,2}):)?(\d{1,2}):(\d{2})$/;
const DATE_LINE =
  /^(\d{4})\s*[.년/-]\s*(\d{1,2})\s*[.월/-]\s*(\d{1,2})(?:\D*?(오전|오후|AM|PM))?(?:\D*?(\d{1,2}):(\d{2}))?/i;

interface Block {
  readonly speakerName: string;
  readonly startMs: number;
  readonly lines: string[];
}

interface Scan {
  readonly blocks: Block[];
  /** What stands before the first block. */
  readonly preamble: string[];
  readonly hasFooter: boolean;
}

export interface ClovaTranscript {
  readonly title: string | undefined;
  readonly dateMs: number | null;
  readonly turns: SpeakerTurn[];
  readonly speakerNames: Record<string, string>;
}

export function parseClovaTranscript(text: string): ClovaTranscript | null {
  const scanned = scan(text);
  if (!looksLikeClova(scanned)) return null;
  const { blocks, preamble } = scanned;
  const ids = new Map<string, string>();
  const turns = blocks.map((block, index): SpeakerTurn => {
    const { speakerName, startMs, lines } = block;
    // The map's size is the next free index, so speakers are numbered in the order they first
    // speak, and a returning name keeps its id.
    const speaker = ids.get(speakerName) ?? speakerIdFromIndex(ids.size);
    ids.set(speakerName, speaker);
    const endMs = blocks[index + 1]?.startMs ?? startMs + estimateLastBlockMs(blocks);
    return {
      speaker,
      startTime: startMs,
      segments: blockSegments(block, endMs, speaker),
      text: lines.join('\n'),
    };
  });
  return {
    title: preamble.find((line) => !DATE_LINE.test(line)),
    dateMs: preambleDateMs(preamble),
    turns,
    speakerNames: Object.fromEntries([...ids].map(([name, id]) => [id, name])),
  };
}

export function scan(text: string): Scan {
  const blocks: Block[] = [];
  const preamble: string[] = [];
  let hasFooter = false;
  // What looks like a header in the middle of a text was said.
  let mayBeHeader = true;
  for (const line of withoutByteOrderMark(text)
    .split(/\r?\n/)
    .map((line) => line.trim())) {
    const isFooter = FOOTER.test(line);
    if (isFooter) hasFooter = true;
    if (isFooter || line === '') {
      mayBeHeader = true;
      continue;
    }
    // A header counts only at the start or after an empty line or footer. That keeps a date line
    // ending in "3:05" right below the title in the preamble.
    const header = mayBeHeader ? BLOCK_HEADER.exec(line) : null;
    mayBeHeader = false;
    if (header) {
      const [, speakerName = '', ...time] = header;
      blocks.push({ speakerName: speakerName.trim(), startMs: clockMs(time), lines: [] });
    } else {
      (blocks.at(-1)?.lines ?? preamble).push(line);
    }
  }
  return { blocks, preamble, hasFooter };
}

/** Other texts have lines that end in a time, too. */
export function looksLikeClova({ blocks, preamble, hasFooter }: Scan): boolean {
  if (blocks.length === 0) return false;
  // Without the footer the evidence must be stronger: at least two blocks and nothing before them.
  if (!hasFooter && (preamble.length > 0 || blocks.length < 2)) return false;
  return blocks.every(
    ({ lines, startMs }, index) => lines.length > 0 && startMs >= (blocks[index - 1]?.startMs ?? 0),
  );
}

const charactersOf = (blocks: readonly Block[]) =>
  blocks.flatMap(({ lines }) => lines).reduce((sum, line) => sum + line.length, 0);

/** As fast as everybody spoke before. */
export function estimateLastBlockMs(blocks: readonly Block[]): number {
  const last = blocks.slice(-1);
  const seconds = ((last[0]?.startMs ?? 0) - (blocks[0]?.startMs ?? 0)) / 1000;
  // Characters per second up to the last block: 200 characters before a last block that starts 20
  // seconds after the first give 10. A single block gives 0.
  const rate = seconds > 0 ? charactersOf(blocks.slice(0, -1)) / seconds : 0;
  return estimateSpeechMs(charactersOf(last), rate);
}

/** A segment for each line, as long as its text. */
export function blockSegments(block: Block, endMs: number, speaker: string): TranscriptSegment[] {
  const { startMs, lines } = block;
  const characters = charactersOf([block]);
  let cursor = startMs;
  return lines.map((text, index) => {
    const start = Math.round(cursor);
    // The cursor stays unrounded so that rounding errors don't add up. Lines of 3 and 1 characters
    // in a block from 0 to 10,000 meet at 7500, and the last one ends exactly at `endMs`.
    cursor += (endMs - startMs) * (characters > 0 ? text.length / characters : 1 / lines.length);
    return { start, end: index === lines.length - 1 ? endMs : Math.round(cursor), text, speaker };
  });
}

export function preambleDateMs(preamble: readonly string[]): number | null {
  const match = preamble.map((line) => DATE_LINE.exec(line)).find((found) => found !== null);
  if (!match) return null;
  const [year = 0, month = 0, day = 0] = match.slice(1, 4).map(Number);
  const [, , , , marker, hourText = '0', minuteText = '0'] = match;
  const isAfternoon = /^(오후|PM)$/i.test(marker ?? '');
  // The remainder puts 12 AM at 0 and 12 PM at 12; 3 PM becomes 15. Without a marker the hour is
  // taken as it stands, and without a time it is midnight.
  const hour = marker ? (Number(hourText) % 12) + (isAfternoon ? 12 : 0) : Number(hourText);
  const minute = Number(minuteText);
  const date = new Date(year, month - 1, day, hour, minute);
  // `Date` rolls impossible values over, 30 February into March, so a changed month or day gives
  // them away.
  const isPossible = date.getMonth() === month - 1 && date.getDate() === day && hour < 24 && minute < 60;
  return isPossible ? date.getTime() : null;
}
