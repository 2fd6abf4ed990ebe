/*
 * Joins the English parts into the table whose type the German and Spanish tables follow.
 */
import type { TextTable } from '../text-table.ts';
import { enAutomations } from './en-automations.ts';
import { enCoreDialogs } from './en-dialogs.ts';
import { enGeneral } from './en-general.ts';
import { enSettings } from './en-settings.ts';
import { enSync } from './en-sync.ts';

/**
 * Later spreads win on equal keys, replacing nested groups whole.
 */
export const enCommon = {
  ...enGeneral,
  ...enCoreDialogs,
  ...enSettings,
  ...enSync,
  ...enAutomations,
} as const satisfies TextTable;
