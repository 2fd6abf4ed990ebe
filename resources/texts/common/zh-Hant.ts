/*
 * Merges five Traditional Chinese tables into the flat set of common texts. The sync one is empty
 * and adds no keys; on a shared key the later spread wins.
 */
import type { Translation } from '../text-table.ts';
import type { enCommon } from './en.ts';
import { zhHantAutomations } from './zh-Hant-automations.ts';
import { zhHantCoreDialogs } from './zh-Hant-dialogs.ts';
import { zhHantGeneral } from './zh-Hant-general.ts';
import { zhHantSettings } from './zh-Hant-settings.ts';
import { zhHantSync } from './zh-Hant-sync.ts';

export const zhHantCommon: Translation<typeof enCommon> = {
  ...zhHantGeneral,
  ...zhHantCoreDialogs,
  ...zhHantSettings,
  ...zhHantSync,
  ...zhHantAutomations,
};
