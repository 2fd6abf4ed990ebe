/*
 * Joins the Simplified Chinese frame texts, an empty table, with the plugin texts under plugins.
 */
import type { Translation } from '../text-table.ts';
import type { enLayout } from './en.ts';
import { zhHansFrame } from './zh-Hans-frame.ts';
import { zhHansPlugins } from './zh-Hans-plugins.ts';

export const zhHansLayout: Translation<typeof enLayout> = { ...zhHansFrame, plugins: zhHansPlugins };
