/*
 * Checks how locales lead to interface languages, and which stored codes are taken as they are.
 */
import { expect, test } from 'vitest';
import { firstSupportedLanguage, isSupportedUiLanguage, matchSupportedLanguage } from './ui-language.ts';

test('a locale names an interface language', () => {
  const cases = {
    'zh-Hant': 'zh-HK zh-MO zh-TW zh-Hant-CN zh-hant zh_tw zh-Hans-HK',
    'zh-Hans': 'zh zh-CN zh-SG ZH-hans',
    de: 'de-AT DE',
    ko: 'ko-KR',
    null: 'pt-BR pt ja_JP zha english',
  };
  // `String` turns a null result into the key `null`; the locale stands on both sides so that a
  // failure names it.
  for (const [language, locales] of Object.entries(cases)) {
    for (const locale of locales.split(' '))
      expect([locale, String(matchSupportedLanguage(locale))]).toEqual([locale, language]);
  }
  expect(matchSupportedLanguage('')).toBeNull();
});

test('the first locale with a language wins, else English', () => {
  expect(firstSupportedLanguage(['pt-BR', 'fr-CA', 'ko'])).toBe('fr');
  expect(firstSupportedLanguage(['pt-BR'])).toBe('en');
});

test('windows take only the exact codes', () => {
  // `toString` would pass if inherited properties counted as codes.
  expect(['zh-Hant', 'zh-hant', 'pt', 'toString', undefined].map(isSupportedUiLanguage)).toEqual([
    true,
    false,
    false,
    false,
    false,
  ]);
});
