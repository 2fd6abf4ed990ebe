/*
 * Gets texts, times and engines out of transcript entries and writes them as readable lines. To
 * format an entry, its segments are grouped into speaker runs, each run is rebuilt as a small
 * entry of its own, and its text gets a prefix of time and name. Entries without speaker labels
 * yield no groups and are written as one piece. Other functions tell whether stored content is
 * empty and which engine wrote a line.
 */
import type { SpeakerNames, TranscriptEntry, TranscriptSegment } from './entry.ts';
import {
  getTranscriptEntrySpeaker,
  normalizeSpeakerId,
  resolveSpeakerName,
  transcriptEntryHasSpeakerLabels,
} from './speakers.ts';

export function getSegmentStartMs(segment: TranscriptSegment): number {
  // A missing, infinite or negative start counts as 0.
  return Number.isFinite(segment.start) ? Math.max(0, segment.start) : 0;
}

/** A run of one entry's segments that one speaker says. */
export interface TranscriptSegmentGroup {
  speaker: string | undefined;
  segments: TranscriptSegment[];
  startSegmentIndex: number;
  startTimeMs: number;
}

export function getTranscriptSegmentGroups(entry: TranscriptEntry): TranscriptSegmentGroup[] {
  const segments = entry.segments ?? [];
  const entrySpeaker = normalizeSpeakerId(entry.speaker);
  if (segments.length === 0) {
    const speaker = getTranscriptEntrySpeaker(entry);
    return speaker
      ? [{ speaker, segments: [], startSegmentIndex: 0, startTimeMs: entry.relativeStart ?? 0 }]
      : [];
  }
  // No groups means that nobody is named, and formatEntry then falls back to the whole text.
  if (!transcriptEntryHasSpeakerLabels(entry)) return [];
  const groups: TranscriptSegmentGroup[] = [];
  segments.forEach((segment, index) => {
    // A segment without a speaker takes the entry's; if that is missing too, it forms a run with
    // an undefined speaker.
    const speaker = normalizeSpeakerId(segment.speaker) ?? entrySpeaker;
    const group = groups.at(-1);
    if (group && group.speaker === speaker) {
      group.segments.push(segment);
      return;
    }
    groups.push({
      speaker,
      segments: [segment],
      startSegmentIndex: index,
      startTimeMs: getSegmentStartMs(segment),
    });
  });
  return groups;
}

export function buildGroupedTranscriptEntry(
  entry: TranscriptEntry,
  group: TranscriptSegmentGroup,
): TranscriptEntry {
  const labels = {
    relativeStart: group.startTimeMs,
    hasSpeakerLabels: Boolean(group.speaker),
    speaker: group.speaker ?? '',
  };
  if (group.segments.length === 0) return { ...entry, ...labels };
  // The entry's own texts must go, because getOriginalText prefers them to segments and every run
  // would then repeat the whole entry.
  const { originalText: _original, translatedText: _translated, ...rest } = entry;
  return { ...rest, ...labels, segments: group.segments };
}

export function getOriginalText(entry: TranscriptEntry): string {
  // Some programs write an absent text as null.
  if (typeof entry.originalText === 'string') return entry.originalText;
  const texts = (entry.segments ?? []).map((segment) => segment.text);
  // Unlabelled texts are joined as they stand, so spaces between words have to be in them already;
  // labelled ones are trimmed and joined with a space.
  if (!transcriptEntryHasSpeakerLabels(entry)) return texts.join('').trim();
  return texts
    .map((text) => text.trim())
    .filter(Boolean)
    .join(' ');
}

export function getTranslatedText(entry: TranscriptEntry): string | undefined {
  if (typeof entry.translatedText === 'string') return entry.translatedText;
  const translated = (entry.segments ?? []).map((segment) => segment.translatedText).filter(Boolean);
  return translated.join(' ').trim() || undefined;
}

export function isKnownEmptyTranscriptEntry(value: unknown): boolean {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return false;
  const { originalText, segments, translatedText } = value as Record<string, unknown>;
  const texts = [originalText, translatedText].filter((text) => text !== undefined && text !== null);
  if (!texts.every((text) => typeof text === 'string')) return false;
  if (segments && !Array.isArray(segments)) return false;
  const entry = value as TranscriptEntry;
  if (getOriginalText(entry).trim() || getTranslatedText(entry)?.trim()) return false;
  // Emptiness needs evidence: {} has neither a text nor a segment list and isn't known to be
  // empty, while { segments: [] } is.
  return texts.length > 0 || Array.isArray(segments);
}

export function isTranscriptContentEmpty(contentText: string | null | undefined): boolean {
  if (!contentText?.trim()) return true;
  try {
    const entries: unknown = JSON.parse(contentText);
    return Array.isArray(entries) && entries.every(isKnownEmptyTranscriptEntry);
  } catch {
    // Content that can't be read counts as not empty.
    return false;
  }
}

const UNKNOWN_ENGINE = 'unknown';

/** The engine that wrote one line, from the engines that the transcript's recording sessions used. */
export function engineForLine(engines: unknown, lineCreatedAt?: number): string {
  // A session's start is read from its id: a hyphen and at least ten digits at the end.
  const sessions = Object.entries((engines ?? {}) as Record<string, unknown>)
    .filter((pair): pair is [string, string] => typeof pair[1] === 'string')
    .map(([sessionId, engine]) => ({ engine, start: /-(\d{10,})$/.exec(sessionId)?.[1] }));
  // One session without a start makes the order unknown, so an engine is named only when no
  // session has a start and all agree.
  const untimed = sessions.filter((session) => !session.start);
  if (untimed.length > 0) {
    const isOne = untimed.length === sessions.length && new Set(untimed.map((s) => s.engine)).size === 1;
    return isOne ? (untimed[0]?.engine ?? UNKNOWN_ENGINE) : UNKNOWN_ENGINE;
  }
  if (lineCreatedAt === undefined) return UNKNOWN_ENGINE;
  let latest: { engine: string; start: number } | undefined;
  for (const session of sessions) {
    const start = Number(session.start);
    // The latest session begun by the line's time wins: with starts 1000000000 and 2000000000, a
    // line at 1500000000 belongs to the first.
    if (start <= lineCreatedAt && (!latest || start > latest.start))
      latest = { engine: session.engine, start };
  }
  return latest?.engine ?? UNKNOWN_ENGINE;
}

/** Of lines that one engine wrote. */
export function engineForLines(engines: unknown, createdAt: readonly number[]): string {
  // Lines with different results, or no lines at all, give "unknown".
  const [engine = UNKNOWN_ENGINE, ...others] = new Set(createdAt.map((time) => engineForLine(engines, time)));
  return others.length > 0 ? UNKNOWN_ENGINE : engine;
}

export function formatTimestamp(ms: number): string {
  const total = Math.floor(ms / 1000);
  const pad = (part: number) => String(part).padStart(2, '0');
  const hours = Math.floor(total / 3600);
  const minutes = Math.floor((total % 3600) / 60);
  // 3,725,000 ms gives "1:02:05", where formatRelativeTime gives "62:05".
  return hours > 0 ? `${hours}:${pad(minutes)}:${pad(total % 60)}` : `${minutes}:${pad(total % 60)}`;
}

/** Minutes and seconds; long recordings count on in minutes. */
export function formatRelativeTime(ms: number): string {
  const seconds = Math.floor(ms / 1000);
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

function withPrefix(text: string, timeMs: number | undefined, speaker: string | undefined): string {
  const parts = [timeMs === undefined ? undefined : formatTimestamp(timeMs), speaker || undefined];
  // Missing parts leave no separator behind, and without either there are no brackets.
  const prefix = parts.filter((part) => part !== undefined).join(' | ');
  return prefix ? `[${prefix}] ${text}` : text;
}

export function formatEntry(entry: TranscriptEntry, speakerNames?: SpeakerNames): string | undefined {
  const groups = getTranscriptSegmentGroups(entry);
  if (groups.length > 0) {
    const lines = groups.map((group) => formatEntryGroup(entry, group, speakerNames)).filter(Boolean);
    return lines.join('\n') || undefined;
  }
  const text = getOriginalText(entry);
  if (!text) return undefined;
  const speaker = getTranscriptEntrySpeaker(entry);
  return withPrefix(text, entry.relativeStart, resolveSpeakerName(speaker, speakerNames) ?? speaker);
}

export function formatEntryGroup(
  entry: TranscriptEntry,
  group: TranscriptSegmentGroup,
  speakerNames?: SpeakerNames,
): string | undefined {
  const text = getOriginalText(buildGroupedTranscriptEntry(entry, group));
  if (!text) return undefined;
  // A group without segments starts at 0 when the entry has no time, and that 0 must not be shown
  // as a real one.
  const isTimed = group.segments.length > 0 || entry.relativeStart !== undefined;
  const speaker = resolveSpeakerName(group.speaker, speakerNames) ?? group.speaker;
  return withPrefix(text, isTimed ? group.startTimeMs : undefined, speaker);
}

export function formatSegment(segment: TranscriptSegment, speakerNames?: SpeakerNames): string | undefined {
  const text = segment.text.trim();
  if (!text) return undefined;
  // Without a given name, the id is shown as the segment spells it.
  const speaker = resolveSpeakerName(segment.speaker, speakerNames) ?? segment.speaker;
  return withPrefix(text, Number.isFinite(segment.start) ? getSegmentStartMs(segment) : undefined, speaker);
}
