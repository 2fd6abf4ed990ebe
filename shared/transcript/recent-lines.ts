import type { TranscriptEntry } from './entry.ts';
import { getTranscriptEntrySpeaker } from './speakers.ts';
import { getOriginalText } from './text.ts';

/** An entry of a transcript as a small window shows it. */
export interface TranscriptLine {
  /** Stays while other lines come. */
  id: string;
  /** As it was spoken, not its translation. */
  text: string;
  speakerId?: string;
  /** On the recording's timeline. */
  startMs: number;
}

/** `firstIndex`: the place of the first of these entries in the whole transcript. Entries without a word are left out. */
export function toTranscriptLines(entries: readonly TranscriptEntry[], firstIndex = 0): TranscriptLine[] {
  return entries.flatMap((entry, index) => {
    const text = getOriginalText(entry).trim();
    if (!text) return [];
    const speakerId = getTranscriptEntrySpeaker(entry);
    return {
      id: `${entry.createdAt}-${firstIndex + index}`,
      text,
      ...(speakerId && { speakerId }),
      startMs: entry.relativeStart ?? entry.segments?.[0]?.start ?? 0,
    };
  });
}
