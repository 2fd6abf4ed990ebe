/*
 * Joins the five Italian partial tables into the single table of transcript texts. The parts are
 * loaded as real values, while the English table serves only as a type to check the merged result
 * against.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscript } from './en.ts';
import { itTranscriptGaps } from './it-gaps.ts';
import { itTranscriptRecording } from './it-recording.ts';
import { itTranscriptSections } from './it-sections.ts';
import { itTranscriptSpeakers } from './it-speakers.ts';
import { itTranscriptSummary } from './it-summary.ts';

/**
 * Spreading copies the entries one level deep and in order, so if two parts share a key, the later
 * one silently wins, and the gaps part, being last, overrides all the others. Nested groups such
 * as micWarning, modelDownload and context are taken over whole: a later part that repeated one of
 * them with a single entry would drop its other entries instead of merging. Keys therefore need to
 * be unique across the parts, not just within one.
 */
export const itTranscript: Translation<typeof enTranscript> = {
  ...itTranscriptRecording,
  ...itTranscriptSummary,
  ...itTranscriptSpeakers,
  ...itTranscriptSections,
  ...itTranscriptGaps,
};
