import { expect, test } from 'vitest';
import type { AutomationStep } from './program.ts';
import { knownErrorText, stepResultText, stopReason } from './run-texts.ts';
import type { AutomationRun, StepResult } from './runs.ts';

/**
 * Values follow in the order in which the caller lists them, and undefined ones drop out: `done` 3
 * and `total` 5 give 'LoopCapped 3 5'.
 */
const t = (key: string, values: Record<string, unknown> = {}) =>
  [key.replace('automation', ''), ...Object.values(values).filter((value) => value !== undefined)].join(' ');

// The first row has a reuse mark, an address and an output at once, and the reuse mark wins. An
// empty output says that nothing was found; a missing one says nothing.
test.each<[Partial<StepResult>, string | undefined]>([
  [{ reused: true, url: 'https://x.test', output: 'Hello' }, 'StepReused'],
  [{ ok: false, error: 'slack_sign_in' }, 'ErrorServiceSignIn Slack'],
  [{ ok: false, error: 'The moon is full' }, 'The moon is full'],
  [{ ok: false }, undefined],
  [{ loop: { total: 0, done: 0, urls: [] } }, 'LoopEmpty'],
  [{ loop: { total: 5, done: 3, urls: [] } }, 'LoopCapped 3 5'],
  [{ loop: { total: 5, done: 5, urls: [] } }, 'LoopDone 5'],
  [{ output: '' }, 'StepNothingFound'],
  [{ output: 'Hello' }, 'Hello'],
  [{}, undefined],
])('the step with %j says %j', (result, text) => {
  expect(stepResultText({ actionId: 's1', ok: true, ...result }, t)).toBe(text);
});

/**
 * 30 × 7 + 10 = 220 characters, above the 160 up to which a refusal is shown unshortened.
 */
const LONG = `${'a word '.repeat(30)}is invalid`;

// Many rows depend on the order of the known errors or on the service. '5031' must not pass for a
// status of the 5xx kind. The long refusal is passed over, yet with 'forbidden' added a later
// entry still explains it.
test.each<[raw: string, service: string | undefined, text: string | undefined]>([
  ['No such service: fax', undefined, 'ErrorNoSuchService'],
  ['notion_not_connected', undefined, 'ErrorServiceConnect Notion'],
  ['Slack error not_in_channel', 'slack', 'ErrorSlackJoinChannel Slack'],
  ['not_in_channel', undefined, 'ErrorSlackNotInChannel'],
  ['MISSING REQUIRED PARAMETER: channel_id', undefined, 'ErrorMissingValue channel_id'],
  ['RATE_LIMIT_EXCEEDED', undefined, 'ErrorAiQuotaSpent'],
  ['HTTP 429', 'github', 'ErrorRateLimited GitHub'],
  ['HTTP 429', 'orvo', 'ErrorServiceBusy'],
  ['Failed (503)', 'notion', 'ErrorServiceBusy Notion'],
  ['Nothing in line 5031', 'notion', undefined],
  ['404', 'notion', 'ErrorNotionPageNotShared Notion'],
  ['404', 'orvo', 'ErrorNotFound'],
  ['Error: title is invalid', 'github', 'ErrorRefused GitHub title is invalid'],
  [LONG, 'github', undefined],
  [`${LONG}, forbidden`, 'github', 'ErrorAuth GitHub'],
  ['fetch failed', undefined, 'ErrorNetwork'],
  ['The moon is full', 'slack', undefined],
])('the failure "%s" of %s is told as %j', (raw, service, text) => {
  expect(knownErrorText(raw, t, service)).toBe(text);
});

test('a run that sent nothing says why', () => {
  const steps: AutomationStep[] = [
    { kind: 'ai', id: 'write', label: 'Write', instruction: 'Write' },
    { kind: 'filter', id: 'only', label: 'Only maths', when: { value: '{{write}}', test: 'not_empty' } },
    {
      kind: 'repeat',
      id: 'each',
      label: 'Each',
      over: '{{write}}',
      steps: [{ kind: 'tool', id: 'post', label: 'Post', service: 'slack', tool: 'send', args: {} }],
    },
  ];
  // Results belong to the `post` step unless a case says otherwise. The cast is enough because
  // stopReason reads only the program and the results.
  const reasonOf = (...results: Partial<StepResult>[]) =>
    stopReason(
      {
        program: { steps },
        results: results.map((result) => ({ actionId: 'post', ok: true, ...result })),
      } as unknown as AutomationRun,
      t,
    );
  const refused = { actionId: 'only', output: 'no' };
  // An empty `handledBefore` still counts, and it outranks the refused condition.
  expect(reasonOf(refused, { handledBefore: [] })).toBe('StopHandledBefore');
  // 'item' is no reason by itself, so the search goes on to the condition.
  expect(reasonOf({ nothingFrom: 'item' }, refused)).toBe('StopCondition Only maths');
  // 'note' is no step's id, which is how an empty note is told from an empty step.
  expect(reasonOf({ nothingFrom: 'note' })).toBe('StopNoteEmpty Post');
  expect(reasonOf({ nothingFrom: 'write' })).toBe('StopAiWroteNothing Write Post');
  expect(reasonOf({ nothingFrom: 'each' })).toBe('StopFoundNothing Each Post');
  // An AI step may write the word 'no' as its text; only a filter's 'no' is a refusal.
  expect(reasonOf({ actionId: 'write', output: 'no' })).toBeUndefined();
});
