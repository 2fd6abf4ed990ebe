/*
 * Joins the Traditional Chinese transcript tables into the single flat object that is checked
 * against the English transcript texts.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscript } from './en.ts';
import { zhHantTranscriptGaps } from './zh-Hant-gaps.ts';
import { zhHantTranscriptRecording } from './zh-Hant-recording.ts';
import { zhHantTranscriptSections } from './zh-Hant-sections.ts';
import { zhHantTranscriptSpeakers } from './zh-Hant-speakers.ts';
import { zhHantTranscriptSummary } from './zh-Hant-summary.ts';

/**
 * Order matters if two parts ever share a key: the later spread wins, so sections override
 * recording and gaps override everything before them. TypeScript doesn't report surplus keys that
 * arrive through a spread.
 */
export const zhHantTranscript: Translation<typeof enTranscript> = {
  ...zhHantTranscriptRecording,
  ...zhHantTranscriptSummary,
  ...zhHantTranscriptSpeakers,
  ...zhHantTranscriptSections,
  ...zhHantTranscriptGaps,
};
