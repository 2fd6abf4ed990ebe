/*
 * Adds no Traditional Chinese texts to the common ones: the table is empty.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enSync } from './en-sync.ts';

export const zhHantSync: GrowingTranslation<typeof enSync> = {};
