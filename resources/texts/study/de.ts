/*
 * Holds the German table for the study texts, still empty.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enStudy } from './en.ts';

export const deStudy: GrowingTranslation<typeof enStudy> = {};
