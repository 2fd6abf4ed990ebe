/*
 * Checks the order in which a quiz language is settled: the remembered choice, then the interface
 * language, then English.
 */
import { expect, test } from 'vitest';
import { resolveStudyQuizLanguage, STUDY_QUIZ_LANGUAGES } from './quiz-languages.ts';

test.each([
  [null, 'zh-Hans', '中文'],
  [null, 'it', 'Italian'],
  [' ', 'pt-BR', 'English'],
  ['ko', 'en', '한국어'],
  [' ENGLISH ', 'ko', 'English'],
  ['Klingon', 'de_AT', 'Deutsch'],
])('chosen before: %j, interface: %s, quiz: %s', (stored, uiLanguage, name) => {
  expect(resolveStudyQuizLanguage(stored, uiLanguage).name).toBe(name);
});

// A repeated code would bring the Set below 100; 'Haitian Creole' shows that a name of two words
// survives the split.
test('every language has a code and a name of its own', () => {
  expect(new Set(STUDY_QUIZ_LANGUAGES.map(({ code }) => code)).size).toBe(100);
  expect(STUDY_QUIZ_LANGUAGES.find(({ code }) => code === 'ht')?.name).toBe('Haitian Creole');
});
