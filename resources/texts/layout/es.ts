/*
 * Joins the Spanish frame texts with the plugin texts, nested under plugins.
 */
import type { Translation } from '../text-table.ts';
import type { enLayout } from './en.ts';
import { esFrame } from './es-frame.ts';
import { esPlugins } from './es-plugins.ts';

export const esLayout: Translation<typeof enLayout> = { ...esFrame, plugins: esPlugins };
