/*
 * Turns entries into plain text: each gets its words in the chosen variant, then the speaker
 * before them, then the time in front of both. Entries with blank text drop out and leave no empty
 * line.
 */
import type { SpeakerNames, TranscriptEntry } from '#shared/transcript/entry.ts';
import {
  getTranscriptEntrySpeaker,
  parseSpeakerIndex,
  resolveSpeakerName,
  transcriptEntryHasSpeakerLabels,
} from '#shared/transcript/speakers.ts';
import { formatTimestamp, getOriginalText, getTranslatedText } from '#shared/transcript/text.ts';
import { getTranscriptEntryStartMs } from '../view/rows.ts';

export type CopyVariant = 'original' | 'translated';

export interface TranscriptCopyOptions {
  variant: CopyVariant;
  speakerNames?: SpeakerNames | undefined;
  /** For a speaker without a name; counted from 1. */
  speakerLabel: (number: number) => string;
  includeTimestamps: boolean;
  includeSpeakers?: boolean;
}

export function getEntryText(entry: TranscriptEntry, variant: CopyVariant): string {
  const translated = variant === 'translated' ? getTranslatedText(entry)?.trim() : undefined;
  // A blank translation falls back to the original too, so a partly translated transcript is
  // copied without gaps.
  return translated || getOriginalText(entry).trim();
}

/** The transcript as plain text: a line for each entry, or paragraphs where nobody is named. */
export function formatTranscriptForCopy(
  entries: readonly TranscriptEntry[],
  { variant, speakerNames, speakerLabel, includeTimestamps, includeSpeakers = true }: TranscriptCopyOptions,
): string {
  const lines = entries.flatMap((entry) => {
    const text = getEntryText(entry, variant);
    if (!text) return [];
    const speaker = includeSpeakers ? getTranscriptEntrySpeaker(entry) : undefined;
    const name =
      speaker && (resolveSpeakerName(speaker, speakerNames) ?? speakerLabel(parseSpeakerIndex(speaker) + 1));
    const line = name ? `${name}: ${text}` : text;
    // An entry without a known start gets no brackets, even when times are asked for.
    const start = includeTimestamps ? getTranscriptEntryStartMs(entry) : null;
    return [start === null ? line : `[${formatTimestamp(start)}] ${line}`];
  });
  // Goes by the labels in the entries, not by `includeSpeakers`: leaving the names out keeps
  // single line breaks.
  return lines.join(entries.some(transcriptEntryHasSpeakerLabels) ? '\n' : '\n\n');
}
