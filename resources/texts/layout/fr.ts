/*
 * Joins the French frame texts, an empty table, with the nested plugin texts.
 */
import type { Translation } from '../text-table.ts';
import type { enLayout } from './en.ts';
import { frFrame } from './fr-frame.ts';
import { frPlugins } from './fr-plugins.ts';

export const frLayout: Translation<typeof enLayout> = { ...frFrame, plugins: frPlugins };
