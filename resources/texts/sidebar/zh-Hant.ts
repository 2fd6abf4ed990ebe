/*
 * Traditional Chinese sidebar texts, still without entries, which GrowingTranslation allows.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enSidebar } from './en.ts';

export const zhHantSidebar: GrowingTranslation<typeof enSidebar> = {};
