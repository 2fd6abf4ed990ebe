/*
 * Turns transcripts into plain text, whether they come as parsed entries, as a component's stored
 * JSON strings or as bare segments. The stored form is parsed first and then takes the same path
 * as entries.
 */
import type { SpeakerNames, TranscriptEntry, TranscriptSegment } from './entry.ts';
import { parseSpeakerNames } from './speaker-settings.ts';
import { parseTranscriptEntries } from './stored.ts';
import { formatEntry, formatSegment } from './text.ts';

/** Transcripts as language models read them: a line for each speaker's run, with its time and the speaker's name. */

const lines = (texts: readonly (string | undefined)[]) => texts.filter(Boolean).join('\n');

export function formatTranscriptEntriesForLLM(
  entries: readonly TranscriptEntry[],
  speakerNames?: SpeakerNames,
): string {
  return lines(entries.map((entry) => formatEntry(entry, speakerNames)));
}

export function formatTranscriptComponentForLLM(component: {
  content_text?: string | null;
  metadata?: string | null;
}): string {
  // Content that can't be parsed gives an empty list, and so an empty string instead of an error.
  const entries = parseTranscriptEntries(component.content_text);
  return formatTranscriptEntriesForLLM(entries, parseSpeakerNames(component.metadata));
}

export function formatTranscriptSegmentsForLLM(
  segments: readonly TranscriptSegment[],
  speakerNames?: SpeakerNames,
): string {
  // Neighbouring segments of one speaker stay on separate lines here, whereas entries merge them.
  return lines(segments.map((segment) => formatSegment(segment, speakerNames)));
}
