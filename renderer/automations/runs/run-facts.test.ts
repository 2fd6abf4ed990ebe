import { expect, test } from 'vitest';
import { madeThing } from './made-thing.ts';
import { dayLabel } from './run-facts.ts';

test.each([
  ['https://github.com/ann/notes/issues/7#issuecomment-1', 'automationMadeGithubComment', '7'],
  ['https://github.com/ann/notes/pull/12/files', 'automationMadeGithubPull', '12'],
  ['https://gist.github.com/ann', 'automationMadeGithub', undefined],
  ['https://physics.slack.com/archives/C0/p1', 'automationMadeSlack', undefined],
  ['https://www.notion.so/Waves-1', 'automationMadeNotion', undefined],
  ['https://notslack.com/archives', 'notslack.com', undefined],
  ['no address', 'no address', undefined],
])('%s is named by what lies there', (address, name, number) => {
  expect(madeThing(address)).toMatchObject({ name, ...(number && { number }) });
});

test('the days before a change of the clocks are counted as days', () => {
  const label = (day: string) => dayLabel(day, 'en', (key) => key, new Date('2026-03-30T00:30:00'));
  const days = ['Mon Mar 30 2026', 'Sun Mar 29 2026', 'Sat Mar 28 2026'].map(label);
  expect(days).toEqual(['automationDayToday', 'automationDayYesterday', 'Mar 28']);
});
