/** Whether the lines of a note's transcript name who speaks; "mixed": some do. */
export type NoteDiarizationMode = 'empty' | 'standard' | 'diarized' | 'mixed';

/** A transcript with speakers goes on with them, and one without stays without. Undefined: the user may choose. */
export function fixedSpeakerChoice(mode: NoteDiarizationMode): boolean | undefined {
  if (mode === 'diarized') return true;
  return mode === 'standard' ? false : undefined;
}
