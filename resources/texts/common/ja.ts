/*
 * Joins the five Japanese tables into one object, so that callers need not know which table holds
 * a text.
 */
import type { Translation } from '../text-table.ts';
import type { enCommon } from './en.ts';
import { jaAutomations } from './ja-automations.ts';
import { jaCoreDialogs } from './ja-dialogs.ts';
import { jaGeneral } from './ja-general.ts';
import { jaSettings } from './ja-settings.ts';
import { jaSync } from './ja-sync.ts';

/**
 * The order of the spreads matters only for a key found in two tables: the later table's value
 * then replaces the earlier one, nested groups included.
 */
export const jaCommon: Translation<typeof enCommon> = {
  ...jaGeneral,
  ...jaCoreDialogs,
  ...jaSettings,
  ...jaSync,
  ...jaAutomations,
};
