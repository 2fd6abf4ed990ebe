/*
 * Joins the five Korean transcript tables into one flat object, typed against the complete English
 * transcript table.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscript } from './en.ts';
import { koTranscriptGaps } from './ko-gaps.ts';
import { koTranscriptRecording } from './ko-recording.ts';
import { koTranscriptSections } from './ko-sections.ts';
import { koTranscriptSpeakers } from './ko-speakers.ts';
import { koTranscriptSummary } from './ko-summary.ts';

/**
 * Order matters only for a repeated key, where the last spread wins. Nested groups such as
 * micWarning and modelDownload are taken over whole and by reference, not merged entry by entry.
 */
export const koTranscript: Translation<typeof enTranscript> = {
  ...koTranscriptRecording,
  ...koTranscriptSummary,
  ...koTranscriptSpeakers,
  ...koTranscriptSections,
  ...koTranscriptGaps,
};
