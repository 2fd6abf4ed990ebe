/*
 * Italian plugin texts, an empty table typed against the English one.
 */
import type { GrowingTranslation } from '../text-table.ts';
import type { enPlugins } from './en-plugins.ts';

export const itPlugins: GrowingTranslation<typeof enPlugins> = {};
