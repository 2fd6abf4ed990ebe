/*
 * French frame texts, an empty table typed against the English one.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enFrame } from './en-frame.ts';

export const frFrame: GrowingTranslation<typeof enFrame> = {};
