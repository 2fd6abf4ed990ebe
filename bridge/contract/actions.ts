import * as v from 'valibot';
import type { SupportedUiLanguage } from '#shared/ui-language.ts';
import { menuPosition } from './context-menu.ts';
import { operation, screenDomain } from './operation.ts';

/** What the interface asks of the computer. */
export const actions = screenDomain<ActionsEvents>().operations({
  openStorageFolder: operation([]).answers<void>(),
  openModelFolder: operation([]).answers<void>(),
  /** At the pointer when no position is given. All windows load anew in the chosen language. */
  showLanguageMenu: operation([v.optional(menuPosition)]).answers<void>({ windowOnly: true }),
  /** Also installs an update that is ready. */
  restartApp: operation([]).answers<void>({ insideOnly: true }),
  /** The page for reports of what doesn't work; empty where there is none. */
  getFeedbackUrl: operation([]).answers<string>(),
});

export interface ActionsEvents {
  languageChanged: SupportedUiLanguage;
}
