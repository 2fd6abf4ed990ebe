import { isPlainObject } from '#shared/plain-object.ts';
import { cutText } from '#shared/texts/cut-text.ts';
import {
  isStoredSpeakerHue,
  isStoredSpeakerName,
  MAX_SPEAKER_NAME_LENGTH,
  parseSpeakerColors,
  parseSpeakerNames,
  parseTranscriptComponentMetadata,
} from '#shared/transcript/speaker-settings.ts';
import { canonicalSpeakerId, defaultSpeakerHue, parseSpeakerIndex } from '#shared/transcript/speakers.ts';

/** Changes the record beside a transcript's entries. Keys that this program doesn't know stay. */

/** An empty name takes the speaker's name away. */
export function setSpeakerNameInMetadata(
  metadata: string | null | undefined,
  speakerId: string,
  name?: string | null,
): string {
  const shortened = cutText(name?.trim() ?? '', MAX_SPEAKER_NAME_LENGTH, '');
  return setSpeakerValue(metadata, 'speakerNames', speakerId, shortened || undefined, isStoredSpeakerName);
}

export function setSpeakerColorInMetadata(
  metadata: string | null | undefined,
  speakerId: string,
  hue?: number | null,
): string {
  const rounded = isStoredSpeakerHue(hue) ? ((Math.round(hue) % 360) + 360) % 360 : undefined;
  return setSpeakerValue(metadata, 'speakerColors', speakerId, rounded, isStoredSpeakerHue);
}

function setSpeakerValue(
  metadata: string | null | undefined,
  key: 'speakerNames' | 'speakerColors',
  speakerId: string,
  value: string | number | undefined,
  isValid: (stored: unknown) => boolean,
): string {
  const { [key]: stored, ...rest } = parseTranscriptComponentMetadata(metadata);
  const speaker = parseSpeakerIndex(speakerId);
  // "speaker 3" and "SPEAKER_03" are one speaker: whichever spelling is stored makes way.
  const others = Object.entries(isPlainObject(stored) ? stored : {}).filter(
    ([id, other]) => isValid(other) && parseSpeakerIndex(id) !== speaker,
  );
  const values: Record<string, unknown> = Object.fromEntries(others);
  if (value !== undefined) values[canonicalSpeakerId(speakerId)] = value;
  const isEmpty = Object.keys(values).length === 0;
  return JSON.stringify({ ...rest, speakerSettingsVersion: 1, ...(!isEmpty && { [key]: values }) });
}

/**
 * Speakers who turned out to be earlier ones: what the user called them since goes to those who have no name of their
 * own, and nothing stays for whoever gets the freed number next.
 */
export function joinSpeakersInMetadata(
  metadata: string | null | undefined,
  joined: ReadonlyMap<string, string>,
): string {
  let text = metadata ?? null;
  const names = parseSpeakerNames(metadata) ?? {};
  const hues = parseSpeakerColors(metadata) ?? {};
  for (const [from, to] of joined) {
    if (names[from] && !names[to]) {
      text = setSpeakerNameInMetadata(text, to, names[from]);
      text = setSpeakerColorInMetadata(text, to, hues[from]);
    }
    text = setSpeakerNameInMetadata(text, from);
    text = setSpeakerColorInMetadata(text, from);
  }
  return text ?? '';
}

/** The speakers that the transcript shows with this name in this colour, by their canonical ids. */
export function findSpeakersShownAs(metadata: string | null, name: string, hue: number): string[] {
  const hues = parseSpeakerColors(metadata) ?? {};
  return Object.entries(parseSpeakerNames(metadata) ?? {}).flatMap(([speaker, shown]) =>
    shown === name && (hues[speaker] ?? defaultSpeakerHue(speaker)) === hue ? [speaker] : [],
  );
}
