import type { SpeakerNames, TranscriptComponentMetadata } from '#shared/transcript/entry.ts';
import { canonicalSpeakerId, parseSpeakerIndex } from '#shared/transcript/speakers.ts';

/** The record beside a transcript's entries: who speaks, and what wrote it. Keys that this program doesn't know stay. */

const SPEAKER_NAME_LENGTH = 40;

type Metadata = TranscriptComponentMetadata & Record<string, unknown>;

export function parseTranscriptMetadata(metadata: string | null | undefined): Metadata {
  try {
    const values: unknown = JSON.parse(metadata ?? '{}');
    return isPlainObject(values) ? values : {};
  } catch {
    return {};
  }
}

export function isPlainObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** An empty name takes the speaker's name away. */
export function setSpeakerNameInMetadata(
  metadata: string | null | undefined,
  speakerId: string,
  name?: string | null,
): string {
  const isName = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';
  const shortened = name?.trim().slice(0, SPEAKER_NAME_LENGTH);
  return setSpeakerValue(metadata, 'speakerNames', speakerId, shortened || undefined, isName);
}

export function setSpeakerColorInMetadata(
  metadata: string | null | undefined,
  speakerId: string,
  hue?: number | null,
): string {
  const isHue = (value: unknown): value is number => Number.isFinite(value);
  const rounded = isHue(hue) ? ((Math.round(hue) % 360) + 360) % 360 : undefined;
  return setSpeakerValue(metadata, 'speakerColors', speakerId, rounded, isHue);
}

function setSpeakerValue<Value extends string | number>(
  metadata: string | null | undefined,
  key: 'speakerNames' | 'speakerColors',
  speakerId: string,
  value: Value | undefined,
  isValid: (stored: unknown) => stored is Value,
): string {
  const { [key]: stored, ...rest } = parseTranscriptMetadata(metadata);
  const speaker = parseSpeakerIndex(speakerId);
  // "speaker 3" and "SPEAKER_03" are one speaker: whichever spelling is stored makes way.
  const others = Object.entries(stored ?? {}).filter(
    ([id, other]) => isValid(other) && parseSpeakerIndex(id) !== speaker,
  );
  const values = Object.fromEntries(others);
  if (value !== undefined) values[canonicalSpeakerId(speakerId)] = value;
  const isEmpty = Object.keys(values).length === 0;
  return JSON.stringify({ ...rest, speakerSettingsVersion: 1, ...(!isEmpty && { [key]: values }) });
}

/** The speakers that the transcript shows with this name in this colour, by their canonical ids. */
export function findSpeakersShownAs(metadata: string | null, name: string, hue: number): string[] {
  const { speakerNames, speakerColors } = parseTranscriptMetadata(metadata);
  const names = bySpeaker(speakerNames);
  const hues = bySpeaker(speakerColors);
  return [...names].flatMap(([speaker, shown]) =>
    shown === name && hues.get(speaker) === hue ? [speaker] : [],
  );
}

/** The canonical spelling of an id wins over others that mean the same speaker. */
function bySpeaker<Value>(values: Record<string, Value> | undefined): Map<string, Value> {
  const found = new Map<string, Value>();
  for (const [id, value] of Object.entries(values ?? {})) {
    const speaker = canonicalSpeakerId(id);
    if (id === speaker || !found.has(speaker)) found.set(speaker, value);
  }
  return found;
}

export function getSpeakerNamesIn(metadata: string | null): SpeakerNames | null {
  const { speakerNames } = parseTranscriptMetadata(metadata);
  return isPlainObject(speakerNames) && Object.keys(speakerNames).length > 0 ? speakerNames : null;
}
