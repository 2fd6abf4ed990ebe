/*
 * Turns recognised segments or speaker turns into entries, and reads two facts back from stored
 * ones: whether they carry speaker labels, and where their audio ends. Segment times count in
 * milliseconds from the start of the note's audio, while `createdAt` is wall-clock time. A
 * `baseTimeMs` links the two; without it, the current time is used.
 */
import type { NoteDiarizationMode } from '#shared/recording/speaker-mode.ts';
import type { TranscriptEntry, TranscriptSegment } from '#shared/transcript/entry.ts';
import { type SpeakerTurn, transcriptEntryHasSpeakerLabels } from '#shared/transcript/speakers.ts';

/** Makes the entries that a transcript stores, and tells where a transcript ends on the note's audio timeline. */

const CHUNK_DURATION_MS = 30_000;

/** A batch of recognised sentences without speakers. */
export function buildStandardEntry(segments: TranscriptSegment[], targetLanguage?: string): TranscriptEntry {
  // An empty batch has no first segment, and its entry then goes without `relativeStart` instead
  // of claiming 0.
  const [first] = segments;
  return {
    createdAt: Date.now(),
    ...(first && { relativeStart: first.start }),
    segments,
    hasSpeakerLabels: false,
    ...(targetLanguage && { targetLanguage }),
  };
}

/** `baseTimeMs` is the wall-clock time at which the note's audio timeline would start. */
export function buildDiarizedEntries(
  turns: readonly SpeakerTurn[],
  targetLanguage?: string,
  baseTimeMs?: number,
): TranscriptEntry[] {
  // Taken once, so that all turns of a call without a base time share one `createdAt`.
  const now = Date.now();
  return turns.map((turn) => ({
    createdAt: baseTimeMs === undefined ? now : baseTimeMs + turn.startTime,
    relativeStart: turn.startTime,
    segments: turn.segments,
    hasSpeakerLabels: true,
    speaker: turn.speaker,
    ...(targetLanguage && { targetLanguage }),
  }));
}

/**
 * Groups segments in their given order, which must be by time. The segment that reaches the limit
 * still belongs to its chunk, so chunks may run longer than `chunkDurationMs`.
 */
export function chunkSegmentsIntoEntries(
  segments: readonly TranscriptSegment[],
  chunkDurationMs = CHUNK_DURATION_MS,
  baseTimeMs?: number,
): TranscriptEntry[] {
  const entries: TranscriptEntry[] = [];
  let chunk: TranscriptSegment[] = [];
  for (const [index, segment] of segments.entries()) {
    chunk.push(segment);
    const start = (chunk[0] as TranscriptSegment).start;
    // With segments at 0–10, 12–25, 28–31 and 40–45 seconds, the third closes the first chunk at
    // 31. The last segment closes whatever is open, so no rest is lost.
    if (segment.end - start < chunkDurationMs && index < segments.length - 1) continue;
    const createdAt = baseTimeMs === undefined ? Date.now() : baseTimeMs + start;
    entries.push({ createdAt, relativeStart: start, segments: chunk });
    chunk = [];
  }
  return entries;
}

/**
 * One labelled entry among unlabelled ones is enough for "mixed".
 */
export function getNoteDiarizationMode(entries: readonly TranscriptEntry[]): NoteDiarizationMode {
  if (entries.length === 0) return 'empty';
  const withSpeakers = entries.filter(transcriptEntryHasSpeakerLabels).length;
  if (withSpeakers === 0) return 'standard';
  return withSpeakers === entries.length ? 'diarized' : 'mixed';
}

export interface TranscriptOffset {
  offsetMs: number;
  source: 'empty' | 'segments' | 'recordings' | 'relative-start';
  /** False when only the starts of entries are known. */
  exact: boolean;
}

/**
 * Segment ends come first, then the recordings' length, and the latest known start only as a last
 * resort. A positive recording length wins even over a later start: 3000 against 7000 gives 3000.
 */
export function resolveTranscriptOffset(
  entries: readonly TranscriptEntry[],
  recordingDurationMs = 0,
): TranscriptOffset {
  if (entries.length === 0) return { offsetMs: 0, source: 'empty', exact: true };
  let end = 0;
  // Stays undefined until an entry has a start, so that a start of 0 still counts as known.
  let lastStart: number | undefined;
  for (const { segments, relativeStart } of entries) {
    for (const segment of segments ?? []) if (segment.end > end) end = segment.end;
    if (relativeStart !== undefined) lastStart = Math.max(lastStart ?? relativeStart, relativeStart);
  }
  if (end > 0) return { offsetMs: end, source: 'segments', exact: true };
  if (recordingDurationMs > 0) return { offsetMs: recordingDurationMs, source: 'recordings', exact: true };
  if (lastStart !== undefined) return { offsetMs: lastStart, source: 'relative-start', exact: false };
  return { offsetMs: 0, source: 'empty', exact: true };
}
