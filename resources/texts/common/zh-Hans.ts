/*
 * Merges five Simplified Chinese tables into the flat set of common texts. The general one is
 * empty and adds no keys; on a shared key the later spread wins.
 */
import type { Translation } from '../text-table.ts';
import type { enCommon } from './en.ts';
import { zhHansAutomations } from './zh-Hans-automations.ts';
import { zhHansCoreDialogs } from './zh-Hans-dialogs.ts';
import { zhHansGeneral } from './zh-Hans-general.ts';
import { zhHansSettings } from './zh-Hans-settings.ts';
import { zhHansSync } from './zh-Hans-sync.ts';

export const zhHansCommon: Translation<typeof enCommon> = {
  ...zhHansGeneral,
  ...zhHansCoreDialogs,
  ...zhHansSettings,
  ...zhHansSync,
  ...zhHansAutomations,
};
