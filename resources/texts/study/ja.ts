/*
 * Holds the Japanese table for the study texts, still empty.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enStudy } from './en.ts';

export const jaStudy: GrowingTranslation<typeof enStudy> = {};
