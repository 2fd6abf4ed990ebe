import type { GrowingTranslation } from '../text-table.ts';
import type { enTranscriptSummary } from './en-summary.ts';

export const frTranscriptSummary: GrowingTranslation<typeof enTranscriptSummary> = {};
