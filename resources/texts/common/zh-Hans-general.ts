/*
 * Adds no Simplified Chinese texts to the common ones: the table is empty.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enGeneral } from './en-general.ts';

export const zhHansGeneral: GrowingTranslation<typeof enGeneral> = {};
