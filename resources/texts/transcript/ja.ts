/*
 * Joins the five Japanese transcript tables into one flat object, typed against the complete
 * English transcript table.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscript } from './en.ts';
import { jaTranscriptGaps } from './ja-gaps.ts';
import { jaTranscriptRecording } from './ja-recording.ts';
import { jaTranscriptSections } from './ja-sections.ts';
import { jaTranscriptSpeakers } from './ja-speakers.ts';
import { jaTranscriptSummary } from './ja-summary.ts';

/**
 * Later spreads win: a key in both the summary and the gaps table keeps the gaps text. The merge
 * is shallow, so a repeated nested object such as context would be replaced whole.
 */
export const jaTranscript: Translation<typeof enTranscript> = {
  ...jaTranscriptRecording,
  ...jaTranscriptSummary,
  ...jaTranscriptSpeakers,
  ...jaTranscriptSections,
  ...jaTranscriptGaps,
};
