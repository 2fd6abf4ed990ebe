/*
 * Joins the five Italian tables into one object, so that a text is found by its key whichever
 * table holds it.
 */
import type { Translation } from '../text-table.ts';
import type { enCommon } from './en.ts';
import { itAutomations } from './it-automations.ts';
import { itCoreDialogs } from './it-dialogs.ts';
import { itGeneral } from './it-general.ts';
import { itSettings } from './it-settings.ts';
import { itSync } from './it-sync.ts';

/**
 * When two tables share a key, the one spread later wins. The merge is shallow, so a nested group
 * such as noteTrash would be replaced whole, not combined.
 */
export const itCommon: Translation<typeof enCommon> = {
  ...itGeneral,
  ...itCoreDialogs,
  ...itSettings,
  ...itSync,
  ...itAutomations,
};
