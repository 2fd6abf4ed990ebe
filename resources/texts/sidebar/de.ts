/*
 * German sidebar texts, still empty: GrowingTranslation accepts a table without the English keys.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enSidebar } from './en.ts';

export const deSidebar: GrowingTranslation<typeof enSidebar> = {};
