/*
 * Joins the German partial tables into one flat object, typed against the English table.
 */
import type { Translation } from '../text-table.ts';
import { deAutomations } from './de-automations.ts';
import { deCoreDialogs } from './de-dialogs.ts';
import { deGeneral } from './de-general.ts';
import { deSettings } from './de-settings.ts';
import { deSync } from './de-sync.ts';
import type { enCommon } from './en.ts';

/**
 * Spreads are shallow: for a shared top-level key, the later part wins.
 */
export const deCommon: Translation<typeof enCommon> = {
  ...deGeneral,
  ...deCoreDialogs,
  ...deSettings,
  ...deSync,
  ...deAutomations,
};
