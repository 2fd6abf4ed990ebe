/*
 * Japanese frame texts, an empty table typed against the English one.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enFrame } from './en-frame.ts';

export const jaFrame: GrowingTranslation<typeof enFrame> = {};
