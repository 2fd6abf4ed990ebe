/*
 * Checks how an address is turned into a name, how a day is worded against a fixed now, and which
 * note a run leads to. The run cases build bare objects in which steps and results are joined by
 * the same made-up ids.
 */
import { expect, test } from 'vitest';
import type { AutomationStep } from '#shared/automations/program.ts';
import type { AutomationRun } from '#shared/automations/runs.ts';
import { madeThing } from './made-thing.ts';
import { dayLabel } from './run-facts.ts';
import { runResult } from './run-result.ts';

test.each([
  ['https://github.com/ann/notes/issues/7#issuecomment-1', 'automationMadeGithubComment', '7'],
  ['https://github.com/ann/notes/pull/12/files', 'automationMadeGithubPull', '12'],
  ['https://gist.github.com/ann', 'automationMadeGithub', undefined],
  ['https://physics.slack.com/archives/C0/p1', 'automationMadeSlack', undefined],
  ['https://www.notion.so/Waves-1', 'automationMadeNotion', undefined],
  ['https://notslack.com/archives', 'notslack.com', undefined],
  ['no address', 'no address', undefined],
])('%s is named by what lies there', (address, name, number) => {
  // A row without a number only checks the name: toMatchObject lets further properties pass.
  expect(madeThing(address)).toMatchObject({ name, ...(number && { number }) });
});

test('the days before a change of the clocks are counted as days', () => {
  // Where clocks went forward on March 29, that day has 23 hours: 23 / 24 is about 0.96, which
  // rounds to 1 and so to yesterday. Cutting off the fraction would give today.
  const label = (day: string) => dayLabel(day, 'en', (key) => key, new Date('2026-03-30T00:30:00'));
  const days = ['Mon Mar 30 2026', 'Sun Mar 29 2026', 'Sat Mar 28 2026'].map(label);
  expect(days).toEqual(['automationDayToday', 'automationDayYesterday', 'Mar 28']);
});

test('a run leads to the note that it wrote last', () => {
  const step = (id: string): AutomationStep => ({
    ...{ kind: 'tool', id, label: '', service: 'orvo', tool: 'orvo_append_to_note', args: {} },
  });
  const run = (...outputs: string[]) =>
    ({
      noteId: 'own',
      accountId: 'ann',
      program: { steps: outputs.map((_, place) => step(`s${place}`)) },
      results: outputs.map((output, place) => ({ actionId: `s${place}`, ok: true, output })),
    }) as unknown as AutomationRun;
  const [made, added, nothing] = [
    '{"id":"new","title":""}',
    '{"added":true,"note_id":"log"}',
    '{"added":false}',
  ];
  expect(runResult(run(made))).toEqual({ noteId: 'new', accountId: 'ann' });
  // The last output names no note and is passed over, so the one before it decides.
  expect(runResult(run(made, added, nothing))).toEqual({ noteId: 'log', accountId: 'ann' });
  expect(runResult(run(nothing))).toBeUndefined();
});
