/*
 * Merges five French tables into one flat object, checked as a whole against the English common
 * table.
 */
import type { Translation } from '../text-table.ts';
import type { enCommon } from './en.ts';
import { frAutomations } from './fr-automations.ts';
import { frCoreDialogs } from './fr-dialogs.ts';
import { frGeneral } from './fr-general.ts';
import { frSettings } from './fr-settings.ts';
import { frSync } from './fr-sync.ts';

/**
 * Spreads are shallow and the last one wins: a key present in two tables silently takes the later
 * value, and a nested group is replaced whole, not merged.
 */
export const frCommon: Translation<typeof enCommon> = {
  ...frGeneral,
  ...frCoreDialogs,
  ...frSettings,
  ...frSync,
  ...frAutomations,
};
