/*
 * Exports an empty table, so spreading it into the transcript texts adds nothing.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enTranscriptGaps } from './en-gaps.ts';

export const zhHantTranscriptGaps: GrowingTranslation<typeof enTranscriptGaps> = {};
