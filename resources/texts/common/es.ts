/*
 * Joins the Spanish parts into one table with the shape of enCommon.
 */
import type { Translation } from '../text-table.ts';
import type { enCommon } from './en.ts';
import { esAutomations } from './es-automations.ts';
import { esCoreDialogs } from './es-dialogs.ts';
import { esGeneral } from './es-general.ts';
import { esSettings } from './es-settings.ts';
import { esSync } from './es-sync.ts';

/**
 * A key in two parts takes the later one's value, so order matters.
 */
export const esCommon: Translation<typeof enCommon> = {
  ...esGeneral,
  ...esCoreDialogs,
  ...esSettings,
  ...esSync,
  ...esAutomations,
};
