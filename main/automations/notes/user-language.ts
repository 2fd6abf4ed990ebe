/*
 * Answers English until the desktop process has been handed over, and from then on asks the
 * settings for the language at each call.
 */
import { getSupportedUserLanguage } from '#main/foundation/settings/language.ts';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import type { SupportedUiLanguage } from '#shared/ui-language.ts';

let system: DesktopProcess | undefined;

export function setAutomationSystem(program: DesktopProcess): void {
  system = program;
}

/** In which automations name days and speakers. */
export const userLanguage = (): SupportedUiLanguage => (system ? getSupportedUserLanguage(system) : 'en');
