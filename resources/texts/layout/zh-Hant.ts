/*
 * Joins the Traditional Chinese frame texts at the top level with the plugin texts under plugins.
 */
import type { Translation } from '../text-table.ts';
import type { enLayout } from './en.ts';
import { zhHantFrame } from './zh-Hant-frame.ts';
import { zhHantPlugins } from './zh-Hant-plugins.ts';

export const zhHantLayout: Translation<typeof enLayout> = { ...zhHantFrame, plugins: zhHantPlugins };
