/*
 * Merges the five German text parts of the transcript area into one table. Typing it against
 * `typeof enTranscript` ties it to the merged English table rather than to each part.
 */
import type { Translation } from '../text-table.ts';
import { deTranscriptGaps } from './de-gaps.ts';
import { deTranscriptRecording } from './de-recording.ts';
import { deTranscriptSections } from './de-sections.ts';
import { deTranscriptSpeakers } from './de-speakers.ts';
import { deTranscriptSummary } from './de-summary.ts';
import type { enTranscript } from './en.ts';

/**
 * The spread order matches the English table, so a key held by two parts resolves to the later
 * part in both languages.
 */
export const deTranscript: Translation<typeof enTranscript> = {
  ...deTranscriptRecording,
  ...deTranscriptSummary,
  ...deTranscriptSpeakers,
  ...deTranscriptSections,
  ...deTranscriptGaps,
};
