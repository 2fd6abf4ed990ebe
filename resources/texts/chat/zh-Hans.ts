/*
 * Simplified Chinese chat texts: an empty table, which GrowingTranslation accepts, so no key can
 * be assumed present.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enChat } from './en.ts';

export const zhHansChat: GrowingTranslation<typeof enChat> = {};
