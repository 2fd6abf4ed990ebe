/*
 * Joins the Korean frame texts with the plugin texts, nested under plugins.
 */
import type { Translation } from '../text-table.ts';
import type { enLayout } from './en.ts';
import { koFrame } from './ko-frame.ts';
import { koPlugins } from './ko-plugins.ts';

export const koLayout: Translation<typeof enLayout> = { ...koFrame, plugins: koPlugins };
