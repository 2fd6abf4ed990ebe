/*
 * Holds an empty Japanese table that is typed against the English gaps table.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enTranscriptGaps } from './en-gaps.ts';

/**
 * GrowingTranslation accepts a table without entries, so a key may be absent here.
 */
export const jaTranscriptGaps: GrowingTranslation<typeof enTranscriptGaps> = {};
