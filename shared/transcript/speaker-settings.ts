import { isPlainObject, parsePlainObject } from '../plain-object.ts';
import type { SpeakerNames, TranscriptComponentMetadata } from './entry.ts';
import { canonicalSpeakerId } from './speakers.ts';

/** Names and colours of speakers, as the metadata beside a transcript's entries holds them. */

export const MAX_SPEAKER_NAME_LENGTH = 40;

type Metadata = TranscriptComponentMetadata & Record<string, unknown>;

/** Empty when the text is no JSON object. */
export function parseTranscriptComponentMetadata(metadata: string | null | undefined): Metadata {
  return parsePlainObject(metadata) ?? {};
}

/** One value for each speaker: the canonical spelling of an id wins over others that mean the same one. */
export function foldSpeakerKeys<Value>(values: Readonly<Record<string, Value>>): Record<string, Value> {
  const folded: Record<string, Value> = {};
  for (const [id, value] of Object.entries(values)) {
    const speaker = canonicalSpeakerId(id);
    if (id === speaker || !Object.hasOwn(folded, speaker)) folded[speaker] = value;
  }
  return folded;
}

export function isStoredSpeakerName(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== '';
}

export function isStoredSpeakerHue(value: unknown): value is number {
  return Number.isFinite(value);
}

export function parseSpeakerNames(metadata: string | null | undefined): SpeakerNames | undefined {
  return readValues(parseTranscriptComponentMetadata(metadata).speakerNames, isStoredSpeakerName);
}

/** Hues by canonical speaker id. */
export function parseSpeakerColors(metadata: string | null | undefined): Record<string, number> | undefined {
  return readValues(parseTranscriptComponentMetadata(metadata).speakerColors, isStoredSpeakerHue);
}

/** Bullet points on what each speaker said, by canonical speaker id. */
export type SpeakerSummaries = Record<string, string[]>;

export function parseSpeakerSummaries(metadata: string | null | undefined): SpeakerSummaries | undefined {
  const { speakerSummaries } = parseTranscriptComponentMetadata(metadata);
  if (!isPlainObject(speakerSummaries)) return undefined;
  const texts = Object.entries(speakerSummaries).map(([speaker, points]): [string, string[]] => [
    speaker,
    Array.isArray(points) ? points.filter(isStoredSpeakerName) : [],
  ]);
  const written = texts.filter(([, points]) => points.length > 0);
  return written.length > 0 ? foldSpeakerKeys(Object.fromEntries(written)) : undefined;
}

function readValues<Value>(
  stored: unknown,
  isValid: (value: unknown) => value is Value,
): Record<string, Value> | undefined {
  if (!isPlainObject(stored)) return undefined;
  const valid = Object.entries(stored).filter((pair): pair is [string, Value] => isValid(pair[1]));
  return valid.length > 0 ? foldSpeakerKeys(Object.fromEntries(valid)) : undefined;
}
