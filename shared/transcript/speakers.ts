import type { SpeakerNames, TranscriptEntry, TranscriptSegment } from './entry.ts';

/** The digits at the end of a speaker id; two ids with the same number name the same speaker. */
export function parseSpeakerIndex(speaker: string): number {
  // Each row of digits is tried once, not again from each of its digits.
  return Number(/(?<!\d)\d+$/.exec(speaker.trim())?.[0] ?? 0);
}

export function speakerIdFromIndex(index: number): string {
  return `SPEAKER_${String(index).padStart(2, '0')}`;
}

/** A transcript names the same few speakers thousands of times. */
const knownIds = new Map<string, string>();
const MOST_KNOWN_IDS = 1000;

/** "speaker 3" and "SPEAKER_3" are both "SPEAKER_03". */
export function canonicalSpeakerId(speaker: string): string {
  const known = knownIds.get(speaker);
  if (known !== undefined) return known;
  const id = speakerIdFromIndex(parseSpeakerIndex(speaker));
  if (knownIds.size < MOST_KNOWN_IDS) knownIds.set(speaker, id);
  return id;
}

/** Undefined for whatever names nobody, such as a bare number from another program. */
export function normalizeSpeakerId(speaker?: unknown): string | undefined {
  return typeof speaker === 'string' && speaker.trim() ? canonicalSpeakerId(speaker) : undefined;
}

export function getTranscriptEntrySpeaker(entry: TranscriptEntry): string | undefined {
  const own = normalizeSpeakerId(entry.speaker);
  if (own) return own;
  for (const segment of entry.segments ?? []) {
    const speaker = normalizeSpeakerId(segment.speaker);
    if (speaker) return speaker;
  }
  return undefined;
}

export function transcriptEntryHasSpeakerLabels(entry: TranscriptEntry): boolean {
  return getTranscriptEntrySpeaker(entry) !== undefined;
}

export function resolveSpeakerName(speakerId?: string, speakerNames?: SpeakerNames): string | undefined {
  const wanted = normalizeSpeakerId(speakerId);
  if (!wanted || !speakerNames) return undefined;
  // The canonical spelling wins over others that fold into it, whatever their order.
  if (Object.hasOwn(speakerNames, wanted)) return speakerNames[wanted];
  const key = Object.keys(speakerNames).find((name) => normalizeSpeakerId(name) === wanted);
  return key === undefined ? undefined : speakerNames[key];
}

/** The hue of a speaker who was given none: steps of the golden angle keep neighbours apart. */
export function defaultSpeakerHue(speaker: string): number {
  return Math.round(parseSpeakerIndex(speaker) * 137.508) % 360;
}

/** A stable colour for an id: FNV-1a over its code units, mixed once more so that near ids lie apart. */
export function hueFromId(id: string): number {
  let hash = 0x811c9dc5;
  for (let index = 0; index < id.length; index++) {
    hash = Math.imul(hash ^ id.charCodeAt(index), 0x01000193);
  }
  hash = Math.imul(hash ^ (hash >>> 16), 0x85ebca6b);
  hash = Math.imul(hash ^ (hash >>> 13), 0xc2b2ae35);
  return ((hash ^ (hash >>> 16)) >>> 0) % 360;
}

function speakersOf(entries: readonly TranscriptEntry[]): string[] {
  return entries
    .flatMap((entry) => [entry.speaker, ...(entry.segments ?? []).map((segment) => segment.speaker)])
    .map(normalizeSpeakerId)
    .filter((speaker) => speaker !== undefined);
}

/** What a new recording adds to its speakers' numbers, so that they stay apart from earlier ones. */
export function calculateSpeakerOffset(entries: readonly TranscriptEntry[]): number {
  return speakersOf(entries).reduce((next, speaker) => Math.max(next, parseSpeakerIndex(speaker) + 1), 0);
}

/** Speech that one numbering of speakers gives to `from`, and another to `to`. */
export interface SharedSpeech<From, To> {
  from: From;
  to: To;
  length: number;
}

/**
 * Two numberings of the same speakers: tells under which number of the other each one goes on. Those who share most
 * speech find each other first, and nobody is given twice. Who shares less than `shortest` with everybody is left out.
 */
export function matchSpeakers<From extends string | number, To extends string | number>(
  speech: Iterable<SharedSpeech<From, To>>,
  shortest = 0,
): Map<From, To> {
  const pairs = new Map<string, SharedSpeech<From, To>>();
  for (const { from, to, length } of speech) {
    const key = `${from} ${to}`;
    pairs.set(key, { from, to, length: length + (pairs.get(key)?.length ?? 0) });
  }
  const matches = new Map<From, To>();
  const taken = new Set<To>();
  for (const { from, to, length } of [...pairs.values()].sort((one, other) => other.length - one.length)) {
    if (length < shortest || matches.has(from) || taken.has(to)) continue;
    matches.set(from, to);
    taken.add(to);
  }
  return matches;
}

export function countTranscriptSpeakers(entries: readonly TranscriptEntry[]): number | undefined {
  return new Set(speakersOf(entries)).size || undefined;
}

export interface SpeakerTurn {
  /** Canonical, or "" where nobody is named. */
  speaker: string;
  segments: TranscriptSegment[];
  startTime: number;
  text: string;
  translatedText?: string;
}

/** A lone speaker is split at pauses of this length, and before a turn gets longer than the next. */
const SOLO_PAUSE_MS = 2000;
const SOLO_TURN_MS = 60_000;

export function groupSegmentsByTurn(segments: readonly TranscriptSegment[]): SpeakerTurn[] {
  const speakerOf = (segment: TranscriptSegment) => normalizeSpeakerId(segment.speaker) ?? '';
  const isSolo = new Set(segments.map(speakerOf).filter(Boolean)).size === 1;
  const turns: SpeakerTurn[] = [];
  for (const segment of segments) {
    const speaker = speakerOf(segment);
    const turn = turns.at(-1);
    const previous = turn?.segments.at(-1);
    const continues =
      turn &&
      previous &&
      turn.speaker === speaker &&
      (!isSolo ||
        (segment.start - previous.end < SOLO_PAUSE_MS && segment.end - turn.startTime <= SOLO_TURN_MS));
    if (!continues) {
      turns.push({
        speaker,
        segments: [segment],
        startTime: segment.start,
        text: segment.text,
        ...(segment.translatedText === undefined ? {} : { translatedText: segment.translatedText }),
      });
      continue;
    }
    turn.segments.push(segment);
    turn.text += ` ${segment.text}`;
    if (segment.translatedText)
      turn.translatedText = `${turn.translatedText ?? ''} ${segment.translatedText}`;
  }
  return turns;
}
