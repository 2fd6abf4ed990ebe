import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import {
  firstSupportedLanguage,
  matchSupportedLanguage,
  type SupportedUiLanguage,
} from '#shared/ui-language.ts';
import { settingsStorage } from './store.ts';

type Languages = Pick<DesktopProcess, 'locale' | 'preferredLanguages'>;

/** For texts shown before the settings can be read. */
export function getSupportedStartupLanguage(system: Languages): SupportedUiLanguage {
  return matchSupportedLanguage(system.locale()) ?? 'en';
}

/** The language that the user reads Orvo in. */
export function getSupportedUserLanguage(system: Languages): SupportedUiLanguage {
  const language = settingsStorage.get('settings', 'language');
  if (typeof language === 'string') return matchSupportedLanguage(language) ?? 'en';
  return getSupportedStartupLanguage(system);
}

/** The first choice for a new user. */
export function detectAppLanguage(system: Languages): SupportedUiLanguage {
  return firstSupportedLanguage([...system.preferredLanguages(), system.locale()]);
}
