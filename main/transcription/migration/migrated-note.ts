import type { TranscriptSegment } from '#shared/transcript/entry.ts';
import type { SpeakerTurn } from '#shared/transcript/speakers.ts';

/** A meeting as another note taker has exported it. */
export interface MigratedNoteInput {
  readonly title: string;
  /** When it was; null where the export doesn't tell. */
  readonly dateMs: number | null;
  readonly noteMarkdown?: string;
  readonly summaryMarkdown?: string;
  /** Without times, each starts and ends at 0. */
  readonly segments?: TranscriptSegment[];
  readonly speakerTurns?: SpeakerTurn[];
  /** By speaker id. */
  readonly speakerNames?: Readonly<Record<string, string>>;
}

export function withoutByteOrderMark(text: string): string {
  return text.replace(/^\uFEFF/, '');
}

/** People speak some seven characters a second, spaces included, whatever the language. */
const DEFAULT_RATE = 7;
const SHORTEST_MS = 1000;

/** Exports tell when somebody began to speak, but not when the last one ended. */
export function estimateSpeechMs(characters: number, charactersPerSecond = DEFAULT_RATE): number {
  const rate = charactersPerSecond > 0 ? charactersPerSecond : DEFAULT_RATE;
  return Math.max(SHORTEST_MS, Math.round((characters / rate) * 1000));
}

/** Of "1:02:03" and "02:03" in the groups of a match. */
export function clockMs([hours = '0', minutes, seconds]: readonly (string | undefined)[]): number {
  return (Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)) * 1000;
}
