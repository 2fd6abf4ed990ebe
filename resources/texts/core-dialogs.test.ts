/*
 * Checks the texts that the core shows without a window: complete dialogs, the language picked
 * from a system locale, and menu labels.
 */
import { expect, test } from 'vitest';
import { SUPPORTED_UI_LANGUAGES } from '#shared/ui-language.ts';
import { contextMenuLabel } from './context-menus.ts';
import { coreDialogTexts, startupLogDialogTexts } from './core-dialogs.ts';

test('every dialog of the core has all its texts in every language', () => {
  for (const language of SUPPORTED_UI_LANGUAGES) {
    for (const dialog of [
      'localAccountData',
      'legacyKeywordRecovery',
      'startupLogs',
      'authStorageStartup',
    ] as const) {
      const english = coreDialogTexts(dialog, 'en');
      const texts = coreDialogTexts(dialog, language);
      // The merge starts from English, so the order of keys in a translation doesn't matter; a key
      // unknown to English would fail.
      expect(Object.keys(texts)).toEqual(Object.keys(english));
      // Whitespace alone counts as blank, and a failure prints the blank texts.
      expect(Object.values(texts).filter((text) => !text.trim())).toEqual([]);
    }
  }
});

test('the dialog of a failed start speaks the language of the system', () => {
  expect(startupLogDialogTexts('zh-TW')).toEqual(coreDialogTexts('startupLogs', 'zh-Hant'));
  // Portuguese has no table, so English is expected.
  expect(startupLogDialogTexts('pt-BR')).toEqual(coreDialogTexts('startupLogs', 'en'));
  expect(startupLogDialogTexts('ko-KR').close).toBe('닫기');
});

test('menus are labelled in the chosen language', () => {
  // The cast only satisfies the key type; 'sortAlphabetical' is still what gets looked up.
  expect(['sort', 'sortAlphabetical'].map((key) => contextMenuLabel(key as 'sort', 'ja'))).toEqual([
    '並べ替え',
    'A-Z順',
  ]);
});
