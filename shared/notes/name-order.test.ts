/*
 * Checks name order per language: each list is written as expected and reversed before sorting, so
 * a comparison that does nothing fails.
 */
import { expect, test } from 'vitest';
import { nameOrderOf } from './name-order.ts';

test.each([
  ['zh-Hans', ['安全', '陈六', '李四', '王五', '张三']],
  ['zh-Hant', ['丁一', '王五', '李四', '陳六']],
  ['ja', ['あお', 'いけ', 'うみ', '東京']],
  ['ko', ['가나', 'Week 2', 'Week 10']],
  [undefined, ['가나', 'Week 2', 'Week 10']],
])('in %s names stand where their readers look for them', (language, names) => {
  expect(names.toReversed().sort(nameOrderOf(language).compare)).toEqual(names);
});
