/*
 * Exports the Japanese wiki table, which is an empty object.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enWiki } from './en.ts';

export const jaWiki: GrowingTranslation<typeof enWiki> = {};
