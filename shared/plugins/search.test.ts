/*
 * Pins exact scores of the plugin search, from a match of the whole query down to none.
 */
import { expect, test } from 'vitest';
import { QUIZ_PLUGIN_ID, scorePlugin } from './search.ts';

const entry = {
  id: 'a.b',
  name: 'Export',
  description: 'Writes every note as a PDF',
  locales: { ko: { name: '내보내기' } },
};
const quiz = { id: QUIZ_PLUGIN_ID, name: 'Tests', description: 'Asks you things' };

// An alias scores 100 minus its index: "quiz" is at 4, "문제" at 1.
test.each([
  ['', entry, 0],
  ['every note', entry, 200],
  ['내보내기', entry, 200],
  ['note export', entry, 20],
  ['note import', entry, -1],
  ['make me a quiz please', quiz, 96],
  ['시험 문제 만들어줘', quiz, 99],
])('"%s" finds plugins by what they are called and what they do', (query, plugin, score) => {
  expect(scorePlugin(plugin, query)).toBe(score);
});
