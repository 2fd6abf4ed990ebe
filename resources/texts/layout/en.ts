/*
 * Joins both English parts; its type shapes the other languages.
 */
import type { TextTable } from '../text-table.ts';
import { enFrame } from './en-frame.ts';
import { enPlugins } from './en-plugins.ts';

export const enLayout = { ...enFrame, plugins: enPlugins } as const satisfies TextTable;
