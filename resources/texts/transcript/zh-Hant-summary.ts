/*
 * Exports an empty table, so spreading it into the transcript texts adds nothing.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enTranscriptSummary } from './en-summary.ts';

export const zhHantTranscriptSummary: GrowingTranslation<typeof enTranscriptSummary> = {};
