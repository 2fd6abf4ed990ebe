/*
 * Joins the five Simplified Chinese transcript tables into one flat object, typed against the
 * complete English transcript table.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscript } from './en.ts';
import { zhHansTranscriptGaps } from './zh-Hans-gaps.ts';
import { zhHansTranscriptRecording } from './zh-Hans-recording.ts';
import { zhHansTranscriptSections } from './zh-Hans-sections.ts';
import { zhHansTranscriptSpeakers } from './zh-Hans-speakers.ts';
import { zhHansTranscriptSummary } from './zh-Hans-summary.ts';

/**
 * The gaps table comes last, so its text would win over the same key in an earlier table. A
 * repeated nested group would be replaced as a whole, losing entries the later one lacks.
 */
export const zhHansTranscript: Translation<typeof enTranscript> = {
  ...zhHansTranscriptRecording,
  ...zhHansTranscriptSummary,
  ...zhHansTranscriptSpeakers,
  ...zhHansTranscriptSections,
  ...zhHansTranscriptGaps,
};
