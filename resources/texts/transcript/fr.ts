/*
 * Joins the five French part tables into the single transcript table, checked as a whole against a
 * type built from the English one.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscript } from './en.ts';
import { frTranscriptGaps } from './fr-gaps.ts';
import { frTranscriptRecording } from './fr-recording.ts';
import { frTranscriptSections } from './fr-sections.ts';
import { frTranscriptSpeakers } from './fr-speakers.ts';
import { frTranscriptSummary } from './fr-summary.ts';

/**
 * Spread order matters for a repeated key: the later part silently wins, so frTranscriptGaps
 * overrides the other four.
 */
export const frTranscript: Translation<typeof enTranscript> = {
  ...frTranscriptRecording,
  ...frTranscriptSummary,
  ...frTranscriptSpeakers,
  ...frTranscriptSections,
  ...frTranscriptGaps,
};
