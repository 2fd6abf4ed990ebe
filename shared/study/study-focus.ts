import type { TextLookup } from '../texts/text-lookup.ts';

/** What a quiz asks about is told in at most this many UTF-16 units. */
export const STUDY_FOCUS_LIMIT = 200;

export const STUDY_FOCUS_PRESETS = ['confusing', 'terms', 'reasoning'] as const;
export type StudyFocusPreset = (typeof STUDY_FOCUS_PRESETS)[number];

/** The focus field, and what the user had typed before a ready-made sentence took its place. */
export interface StudyFocus {
  text: string;
  typed?: string;
}

export function truncateUtf16(text: string, max: number): string {
  if (text.length <= max) return text;
  const last = text.charCodeAt(max - 1);
  const splitsPair = last >= 0xd800 && last <= 0xdbff;
  return text.slice(0, splitsPair ? max - 1 : max);
}

function presetOf(text: string, t: TextLookup): StudyFocusPreset | undefined {
  return STUDY_FOCUS_PRESETS.find((preset) => t(`preset.${preset}Sentence`) === text);
}

/** The focus after a tap on a ready-made sentence; a second tap brings back what was typed before. */
export function tapFocusPreset(focus: StudyFocus, preset: StudyFocusPreset, t: TextLookup): StudyFocus {
  const active = presetOf(focus.text, t);
  if (active === preset) return { text: focus.typed ?? '' };
  return {
    text: truncateUtf16(t(`preset.${preset}Sentence`), STUDY_FOCUS_LIMIT),
    typed: active ? focus.typed : focus.text,
  };
}

export function focusPresetValue(text: string, t: TextLookup): StudyFocusPreset | 'custom' | 'none' {
  if (!text.trim()) return 'none';
  return presetOf(text, t) ?? 'custom';
}
