/*
 * Merges the five Spanish transcript tables into the single flat object that is checked against
 * the complete English transcript type.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscript } from './en.ts';
import { esTranscriptGaps } from './es-gaps.ts';
import { esTranscriptRecording } from './es-recording.ts';
import { esTranscriptSections } from './es-sections.ts';
import { esTranscriptSpeakers } from './es-speakers.ts';
import { esTranscriptSummary } from './es-summary.ts';

/**
 * Spread order matters: if two tables share a key, the later one wins silently, so keep top-level
 * keys unique across them.
 */
export const esTranscript: Translation<typeof enTranscript> = {
  ...esTranscriptRecording,
  ...esTranscriptSummary,
  ...esTranscriptSpeakers,
  ...esTranscriptSections,
  ...esTranscriptGaps,
};
