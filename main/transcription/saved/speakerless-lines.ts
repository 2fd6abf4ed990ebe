import { buildDiarizedEntries } from '#main/notes/transcripts/transcript-entries.ts';
import { operationCancelled } from '#platform/speech/speech.ts';
import type { TranscriptEntry, TranscriptSegment } from '#shared/transcript/entry.ts';
import {
  calculateSpeakerOffset,
  getTranscriptEntrySpeaker,
  groupSegmentsByTurn,
  matchSpeakers,
  speakerIdFromIndex,
} from '#shared/transcript/speakers.ts';
import { diarizeRecordingRange, type RangeOptions } from '../files/recording-range.ts';
import { labelSegments } from '../files/speaker-labels.ts';
import { flattenTranscriptSegments, mergeIntervals, type Span, segmentsOf } from './speaker-regions.ts';

/**
 * Gives the lines without a speaker, in a transcript that has some, the speakers of the others: listens to the recording
 * around them and takes a voice for the speaker whose lines it says there.
 */

/** Known speech around a line, to know the voices by. */
const SPEAKER_CONTEXT_MS = 2 * 60_000;
/** A voice that says less than this of a speaker's lines may be another. */
const SPEAKER_MATCH_MIN_MS = 2000;

/** Who spoke when in one stretch of the recording. */
export interface SpeakerPass {
  window: Span;
  timeline: TranscriptSegment[];
}

export interface LabelledEntries {
  entries: TranscriptEntry[];
  labeledSegments: number;
  /** Voices taken for speakers of the note, and new ones. */
  matched: number;
  added: number;
}

const isSpeakerless = (entry: TranscriptEntry) => getTranscriptEntrySpeaker(entry) === undefined;

/** Each line with a speaker, as the segments that it says. */
function labelledLines(entries: readonly TranscriptEntry[]): TranscriptSegment[] {
  return entries.flatMap((entry, index) => {
    const speaker = getTranscriptEntrySpeaker(entry);
    if (!speaker) return [];
    return segmentsOf(entry, entries[index + 1]).map((segment) => ({ ...segment, speaker }));
  });
}

export function speakerlessRuns(entries: readonly TranscriptEntry[]): TranscriptEntry[][] {
  const runs: TranscriptEntry[][] = [];
  for (const [index, entry] of entries.entries()) {
    if (!isSpeakerless(entry)) continue;
    const previous = entries[index - 1];
    if (previous && isSpeakerless(previous)) runs.at(-1)?.push(entry);
    else runs.push([entry]);
  }
  return runs;
}

export function spanOf(segments: readonly Span[]): Span | null {
  if (segments.length === 0) return null;
  return segments.reduce<Span>(
    (span, { start, end }) => ({ start: Math.min(span.start, start), end: Math.max(span.end, end) }),
    { start: Number.POSITIVE_INFINITY, end: 0 },
  );
}

/** What has to be listened to; nothing where no line has a speaker, or all have one. */
export function planSpeakerWindows(entries: readonly TranscriptEntry[]): Span[] {
  const labelled = labelledLines(entries);
  if (labelled.length === 0) return [];
  return mergeIntervals(
    speakerlessRuns(entries).flatMap((run) => {
      const span = spanOf(flattenTranscriptSegments(run));
      return span ? [widen(span, labelled)] : [];
    }),
  );
}

/** Takes in the nearest speech: as much after the span as before it, where there is so much. */
function widen(span: Span, labelled: readonly TranscriptSegment[]): Span {
  const window = { ...span };
  let budget = SPEAKER_CONTEXT_MS / 2;
  const take = ({ start, end }: Span) => {
    const taken = Math.min(budget, end - start);
    budget -= taken;
    return taken;
  };
  const byStart = labelled.toSorted((one, other) => one.start - other.start);
  for (const line of byStart.filter(({ start }) => start >= span.start)) {
    if (budget > 0) window.end = Math.max(window.end, line.start + take(line));
  }
  budget += SPEAKER_CONTEXT_MS / 2;
  for (const line of byStart.filter(({ start }) => start < span.start).reverse()) {
    if (budget > 0) window.start = Math.min(window.start, line.end - take(line));
  }
  return window;
}

export async function listenForSpeakers(
  ownerId: string,
  filePath: string,
  windows: readonly Span[],
  options: RangeOptions,
  isCancelled: () => boolean,
): Promise<SpeakerPass[]> {
  const passes: SpeakerPass[] = [];
  for (const window of windows) {
    if (isCancelled()) throw operationCancelled();
    const turns = await diarizeRecordingRange(ownerId, filePath, options, window);
    passes.push({ window, timeline: turns.filter(({ speaker }) => speaker) });
  }
  return passes;
}

export interface NamedTimeline {
  timeline: TranscriptSegment[];
  matched: number;
  added: number;
  /** The number of the next new speaker. */
  nextIndex: number;
}

/** `labeled`: what the note's speakers say in that stretch. */
export function renameToNoteSpeakers(
  timeline: readonly TranscriptSegment[],
  labeled: readonly TranscriptSegment[],
  nextIndex: number,
): NamedTimeline {
  const shared = timeline.flatMap(({ speaker: from = '', ...turn }) =>
    labeled.flatMap(({ speaker: to = '', ...line }) => {
      const length = Math.min(turn.end, line.end) - Math.max(turn.start, line.start);
      return length > 0 ? [{ from, to, length }] : [];
    }),
  );
  const names = matchSpeakers(shared, SPEAKER_MATCH_MIN_MS);
  const matched = names.size;
  let next = nextIndex;
  const nameOf = (heard: string) => {
    const name = names.get(heard) ?? speakerIdFromIndex(next++);
    names.set(heard, name);
    return name;
  };
  const named = timeline.map((turn) => ({ ...turn, speaker: nameOf(turn.speaker ?? '') }));
  return { timeline: named, matched, added: names.size - matched, nextIndex: next };
}

/** Lines that have a speaker stay as they are. */
export function labelSpeakerlessEntries(
  entries: readonly TranscriptEntry[],
  passes: readonly SpeakerPass[],
): LabelledEntries {
  const labelled = labelledLines(entries);
  const result: LabelledEntries = { entries: [], labeledSegments: 0, matched: 0, added: 0 };
  let nextIndex = calculateSpeakerOffset(entries);
  const named = passes.map(({ window, timeline }): SpeakerPass => {
    const within = labelled.filter(({ start, end }) => end > window.start && start < window.end);
    const names = renameToNoteSpeakers(timeline, within, nextIndex);
    nextIndex = names.nextIndex;
    result.matched += names.matched;
    result.added += names.added;
    return { window, timeline: names.timeline };
  });
  const runs = speakerlessRuns(entries);
  for (const entry of entries) {
    if (!isSpeakerless(entry)) result.entries.push(entry);
    else if (runs[0]?.[0] === entry) {
      const run = labelRun(runs.shift() ?? [], named);
      result.entries.push(...run.entries);
      result.labeledSegments += run.labeledSegments;
    }
  }
  return result;
}

/** Lines beside each other, from the pass that has heard all of them. */
export function labelRun(
  run: readonly TranscriptEntry[],
  passes: readonly SpeakerPass[],
): Pick<LabelledEntries, 'labeledSegments'> & { entries: readonly TranscriptEntry[] } {
  const segments = flattenTranscriptSegments(run);
  const span = spanOf(segments);
  const pass = span && passes.find(({ window }) => window.start <= span.start && window.end >= span.end);
  const labelled = pass ? labelSegments(segments, pass.timeline) : [];
  const [first] = run;
  if (!first || !span || labelled.length === 0) return { entries: run, labeledSegments: 0 };
  const entries = buildDiarizedEntries(
    groupSegmentsByTurn(labelled),
    first.targetLanguage,
    baseTimeOf(first, span.start),
  );
  return { entries, labeledSegments: labelled.length };
}

/** The wall-clock time at which the note's audio timeline would start; undefined for entries without true times. */
export function baseTimeOf({ createdAt, relativeStart }: TranscriptEntry, startMs = 0): number | undefined {
  const baseTime = createdAt - (relativeStart ?? startMs);
  return Number.isFinite(baseTime) && baseTime > 0 ? baseTime : undefined;
}
