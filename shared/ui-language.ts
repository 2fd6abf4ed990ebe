/** The languages of the interface, in the order in which the language choice lists them. */
export const languageNames = {
  ko: '한국어',
  en: 'English',
  de: 'Deutsch',
  es: 'Español',
  fr: 'Français',
  it: 'Italiano',
  ja: '日本語',
  'zh-Hans': '简体中文',
  'zh-Hant': '繁體中文',
} as const;

export type SupportedUiLanguage = keyof typeof languageNames;

export const SUPPORTED_UI_LANGUAGES = Object.keys(languageNames) as readonly SupportedUiLanguage[];

/** The language before any setting applies, and the one that stands in for a missing text. */
export const DEFAULT_LANGUAGE: SupportedUiLanguage = 'en';

/** Windows take a stored language only when it is exactly one of the codes, case included. */
export function isSupportedUiLanguage(value: unknown): value is SupportedUiLanguage {
  return typeof value === 'string' && Object.hasOwn(languageNames, value);
}

/** The interface language for a locale such as de-AT, or null when there is none for it. */
export function matchSupportedLanguage(locale: string | null | undefined): SupportedUiLanguage | null {
  const tag = locale?.toLowerCase() ?? '';
  // The region decides even against the script: zh-Hans-HK reads as traditional Chinese.
  if (/^zh(?![a-z])/.test(tag)) return /hant|tw|hk|mo/.test(tag) ? 'zh-Hant' : 'zh-Hans';

  const code = tag.split('-', 1)[0];
  return isSupportedUiLanguage(code) ? code : null;
}

/** The first of the system's locales, most wanted first, that we have a language for. */
export function firstSupportedLanguage(locales: readonly string[]): SupportedUiLanguage {
  for (const locale of locales) {
    const language = matchSupportedLanguage(locale);
    if (language) return language;
  }
  return DEFAULT_LANGUAGE;
}
