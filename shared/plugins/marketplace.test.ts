/*
 * Checks which translation of a plugin's texts a language picks, and when the plugin's own text
 * stands in.
 */
import { expect, test } from 'vitest';
import { resolveLocalizedField } from './marketplace.ts';

/**
 * `Intl.Locale` throws on the last key, which has to count as no match.
 */
const locales = { ko: { name: '퀴즈' }, 'zh-TW': { name: '測驗' }, 'not a language': { name: '?' } };

test.each([
  ['ko', '퀴즈'],
  ['ko-KR', '퀴즈'],
  ['zh-Hant', '測驗'],
  // The same language in another script isn't what its readers know.
  ['zh-Hans', 'Quiz'],
  ['en', 'Quiz'],
])('a plugin is named in the language of the interface: %s', (language, name) => {
  expect(resolveLocalizedField(locales, language, 'name', 'Quiz')).toBe(name);
  expect(resolveLocalizedField(locales, language, 'description', 'Own')).toBe('Own');
});
