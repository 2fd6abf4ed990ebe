/*
 * Checks what is kept of a model's answer when A and B were asked for: others, non-strings and
 * blanks are dropped, and an answer with nothing left is null.
 */
import { expect, test } from 'vitest';
import { parseSpeakerSummariesResponse } from './speaker-summaries.ts';

test.each([
  ['```json\n{"A": ["one", " two ", 3, " ", {}], "C": ["x"]}\n```', { A: ['one', 'two'] }],
  ['{"B": "only", "A": [1]}', { B: ['only'] }],
  ['{"A": ["1", "2", "3", "4", "5", "6"]}', { A: ['1', '2', '3', '4', '5'] }],
  ['[["one"]]', null],
  ['null', null],
  ['Sorry', null],
  ['{"A": []}', null],
])('of %s counts what was asked for', (answer, summaries) => {
  expect(parseSpeakerSummariesResponse(answer, ['A', 'B'])).toEqual(summaries);
});
