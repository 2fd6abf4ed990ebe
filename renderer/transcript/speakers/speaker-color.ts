import type { CSSProperties } from 'react';
import {
  defaultSpeakerHue,
  hueFromId,
  parseSpeakerIndex,
  speakerIdFromIndex,
} from '#shared/transcript/speakers.ts';

/** One hue, readable in both themes. */
export interface SpeakerTint extends CSSProperties {
  backgroundColor: string;
  color: string;
}

function tint(hue: number): SpeakerTint {
  return {
    backgroundColor: `light-dark(oklch(0.93 0.045 ${hue}), oklch(0.36 0.06 ${hue}))`,
    color: `light-dark(oklch(0.44 0.11 ${hue}), oklch(0.84 0.09 ${hue}))`,
  };
}

/** For a speaker without a colour of their own. */
export function getSpeakerColor(index: number): SpeakerTint {
  return tint(defaultSpeakerHue(speakerIdFromIndex(index)));
}

export function getSpeakerColorForHue(hue: number): SpeakerTint {
  return tint(((Math.round(hue) % 360) + 360) % 360);
}

/** The colour that a speaker has in a note, with the hues that were given to its speakers. */
export function getSpeakerTint(speakerId: string, hues: Readonly<Record<string, number>> = {}): SpeakerTint {
  const hue = hues[speakerId];
  return hue === undefined ? getSpeakerColor(parseSpeakerIndex(speakerId)) : getSpeakerColorForHue(hue);
}

export function getProfileColor(profileId: string): SpeakerTint {
  return tint(hueFromId(profileId));
}
