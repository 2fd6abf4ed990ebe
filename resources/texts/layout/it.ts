/*
 * Joins the Italian frame texts with the plugin texts, an empty table.
 */
import type { Translation } from '../text-table.ts';
import type { enLayout } from './en.ts';
import { itFrame } from './it-frame.ts';
import { itPlugins } from './it-plugins.ts';

export const itLayout: Translation<typeof enLayout> = { ...itFrame, plugins: itPlugins };
