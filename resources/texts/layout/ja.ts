/*
 * Joins the Japanese frame texts, an empty table, with the nested plugin texts.
 */
import type { Translation } from '../text-table.ts';
import type { enLayout } from './en.ts';
import { jaFrame } from './ja-frame.ts';
import { jaPlugins } from './ja-plugins.ts';

export const jaLayout: Translation<typeof enLayout> = { ...jaFrame, plugins: jaPlugins };
