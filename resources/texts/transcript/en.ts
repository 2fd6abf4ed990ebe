/*
 * Merges the five English text parts into one table, whose inferred type is the pattern for the
 * German table.
 */
import type { TextTable } from '../text-table.ts';
import { enTranscriptGaps } from './en-gaps.ts';
import { enTranscriptRecording } from './en-recording.ts';
import { enTranscriptSections } from './en-sections.ts';
import { enTranscriptSpeakers } from './en-speakers.ts';
import { enTranscriptSummary } from './en-summary.ts';

/**
 * Later spreads win, and the merge is shallow: a repeated key holding a group, such as `context`,
 * would replace the whole earlier group. `satisfies` checks the table yet keeps its literal types.
 */
export const enTranscript = {
  ...enTranscriptRecording,
  ...enTranscriptSummary,
  ...enTranscriptSpeakers,
  ...enTranscriptSections,
  ...enTranscriptGaps,
} as const satisfies TextTable;
