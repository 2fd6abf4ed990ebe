import { QueryObserver } from '@tanstack/react-query';
import i18next from 'i18next';
import { initReactI18next } from 'react-i18next';
import { api, bootstrap } from '#bridge/client/window.ts';
import { englishTexts, I18N_NAMESPACES, loadTexts } from '#resources/texts/resources.ts';
import {
  DEFAULT_LANGUAGE,
  isSupportedUiLanguage,
  languageNames,
  SUPPORTED_UI_LANGUAGES,
  type SupportedUiLanguage,
} from '#shared/ui-language.ts';
import { reads } from '../reads/reads.ts';
import { settingRead } from '../settings/setting-reads.ts';
import { useSettingsStorage } from '../settings/use-settings-storage.ts';

void i18next.use(initReactI18next).init({
  lng: DEFAULT_LANGUAGE,
  fallbackLng: DEFAULT_LANGUAGE,
  supportedLngs: SUPPORTED_UI_LANGUAGES,
  ns: I18N_NAMESPACES,
  defaultNS: 'common',
  resources: { [DEFAULT_LANGUAGE]: englishTexts },
  initAsync: false,
  // React escapes what it draws.
  interpolation: { escapeValue: false },
  react: { useSuspense: false },
});

i18next.on('languageChanged', (language) => {
  document.documentElement.lang = language;
});

let wantedLanguage = DEFAULT_LANGUAGE;

async function showLanguage(language: SupportedUiLanguage): Promise<void> {
  wantedLanguage = language;
  for (const [namespace, texts] of Object.entries(await loadTexts(language))) {
    i18next.addResourceBundle(language, namespace, texts, false, true, { silent: true, skipCopy: true });
  }
  // Another language may have been chosen while the texts of this one came.
  if (wantedLanguage === language) await i18next.changeLanguage(language);
}

/** Whether the first screen can be drawn at once: its texts have come with the program. */
export const isFirstLanguageReady = () => bootstrap.language === DEFAULT_LANGUAGE;

/** Switches to the stored language before the first screen draws. Never fails. */
export async function initializeLanguage(): Promise<void> {
  try {
    // Mostly the core has put it into the page: an answer to a question would come after the first frame.
    const stored = bootstrap.language ?? (await api.storage.get('settings', 'language'));
    if (isSupportedUiLanguage(stored) && stored !== wantedLanguage) await showLanguage(stored);
  } catch (error) {
    console.error('[i18n] Failed to load saved language:', error);
  }
}

let isFollowing = false;

/** From then on, a language chosen in any window shows in this one. */
export function startLanguageSync(): void {
  if (isFollowing) return;
  isFollowing = true;
  const stored = new QueryObserver(reads, settingRead('settings', 'language'));
  const follow = ({ data }: ReturnType<typeof stored.getCurrentResult>) => {
    const language = data?.value;
    if (!isSupportedUiLanguage(language) || language === wantedLanguage) return;
    showLanguage(language).catch((error) => console.error('[i18n] Failed to apply language change:', error));
  };
  // Not only when it changes: a reloaded page began with the language of its window's first one.
  follow(stored.getCurrentResult());
  stored.subscribe(follow);
}

export function useLanguage() {
  const [stored, setStored, , isLoading] = useSettingsStorage('settings', 'language', DEFAULT_LANGUAGE);
  const currentLanguage = stored ?? DEFAULT_LANGUAGE;
  const changeLanguage = (code: string) => {
    if (!isSupportedUiLanguage(code)) {
      console.warn(`[useLanguage] Unsupported language: ${code}`);
      return;
    }
    if (code !== currentLanguage) setStored(code);
  };
  return {
    currentLanguage,
    changeLanguage,
    supportedLanguages: SUPPORTED_UI_LANGUAGES,
    languageNames,
    isChanging: false,
    isLoading,
  };
}
