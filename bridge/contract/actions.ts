import type { SupportedUiLanguage } from '#shared/ui-language.ts';
import type { MenuPosition } from './context-menu.ts';

/** What the interface asks of the computer. */
export interface ActionsOperations {
  openStorageFolder(): Promise<void>;
  openModelFolder(): Promise<void>;
  /** At the pointer when no position is given. All windows load anew in the chosen language. */
  showLanguageMenu(position?: MenuPosition): Promise<void>;
  restartApp(): void;
}

export interface ActionsEvents {
  languageChanged: SupportedUiLanguage;
}
