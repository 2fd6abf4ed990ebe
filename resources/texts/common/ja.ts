import type { GrowingTranslation } from '../text-table.ts';
import type { enCommon } from './en.ts';
import { jaAutomations } from './ja-automations.ts';
import { jaCoreDialogs } from './ja-dialogs.ts';
import { jaGeneral } from './ja-general.ts';
import { jaSettings } from './ja-settings.ts';
import { jaSync } from './ja-sync.ts';

export const jaCommon: GrowingTranslation<typeof enCommon> = {
  ...jaGeneral,
  ...jaCoreDialogs,
  ...jaSettings,
  ...jaSync,
  ...jaAutomations,
};
