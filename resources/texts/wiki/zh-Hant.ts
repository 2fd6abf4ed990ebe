/*
 * Exports the Traditional Chinese wiki table, which is an empty object.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enWiki } from './en.ts';

export const zhHantWiki: GrowingTranslation<typeof enWiki> = {};
