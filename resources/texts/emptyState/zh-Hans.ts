/*
 * Simplified Chinese empty-state texts, an empty table shaped by the English type.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enEmptyState } from './en.ts';

export const zhHansEmptyState: GrowingTranslation<typeof enEmptyState> = {};
