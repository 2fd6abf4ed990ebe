/*
 * Joins the German frame texts with the plugin texts, nested under plugins.
 */
import type { Translation } from '../text-table.ts';
import { deFrame } from './de-frame.ts';
import { dePlugins } from './de-plugins.ts';
import type { enLayout } from './en.ts';

export const deLayout: Translation<typeof enLayout> = { ...deFrame, plugins: dePlugins };
