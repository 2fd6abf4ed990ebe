/*
 * German empty-state texts, an empty table typed against the English one.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enEmptyState } from './en.ts';

export const deEmptyState: GrowingTranslation<typeof enEmptyState> = {};
