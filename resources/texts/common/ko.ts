/*
 * Merges five Korean tables into the flat set of common texts; where two of them share a key, the
 * later spread wins.
 */
import type { Translation } from '../text-table.ts';
import type { enCommon } from './en.ts';
import { koAutomations } from './ko-automations.ts';
import { koCoreDialogs } from './ko-dialogs.ts';
import { koGeneral } from './ko-general.ts';
import { koSettings } from './ko-settings.ts';
import { koSync } from './ko-sync.ts';

export const koCommon: Translation<typeof enCommon> = {
  ...koGeneral,
  ...koCoreDialogs,
  ...koSettings,
  ...koSync,
  ...koAutomations,
};
