/*
 * Runs small programs through runProgram with canned replies and checks which tools and model
 * calls were made, in what order, and what was reported. The run helper feeds one log of calls for
 * tools and model alike, and collects the results a later attempt would start from. Retry tests
 * hand those results to a second run as carried, while tests of check steps share a memory between
 * runs instead. What is missing from the log matters as much as what is in it, since a step that
 * is reused never calls its worker.
 */
import { expect, test } from 'vitest';
import type { AutomationStep, FilterStep, JsonValue } from '#shared/automations/program.ts';
import type { StepResult } from '#shared/automations/runs.ts';
import { MAX_OUTPUT_CHARS, MAX_REPEAT_ITEMS } from '../constants.ts';
import { carriedFrom, lastingResult } from './carried-results.ts';
import { runProgram } from './run-program.ts';
import { type HandledRecord, type ProgramMemory, ProgramStepError, type WriteRequest } from './workers.ts';

/**
 * Label and tool repeat the id, so that replies and the log go by one name. The service mustn't be
 * Slack for steps that read, as their output would then be left out of the results.
 */
const tool = (id: string, args: Record<string, JsonValue> = {}, reads?: boolean): AutomationStep => ({
  kind: 'tool',
  id,
  label: id,
  service: 'notion',
  tool: id,
  args,
  ...(reads && { reads }),
});
const filter = (id: string, value: string, test: 'equals' | 'not_empty', text?: string): AutomationStep => ({
  kind: 'filter',
  id,
  label: id,
  when: { value, test, text },
});

/**
 * An Error is thrown, a function is given the resolved arguments, and an id without a reply
 * answers an empty text.
 */
type Replies = Record<string, string | Error | ((args: Record<string, unknown>) => string)>;

/** Runs steps against canned replies; answers what was called, and what a retry would carry on from. */
async function run(
  steps: AutomationStep[],
  replies: Replies,
  { carried = [], memory }: { carried?: StepResult[]; memory?: ProgramMemory | undefined } = {},
) {
  const calls: string[] = [];
  // Keyed by step, so a later report replaces the earlier one; of the steps inside a loop only the
  // latest item's result is left.
  const lasting = new Map<string, StepResult>();
  // Tools are looked up by step id and model calls by their whole instruction, which is why an AI
  // step with the instruction 'list' is answered by replies.list.
  const reply = (id: string, args: Record<string, unknown>) => {
    // Logged before the reply is looked at, so a call that fails shows up too.
    calls.push(`${id} ${Object.values(args).join()}`.trim());
    const answer = replies[id] ?? '';
    if (answer instanceof Error) throw answer;
    return typeof answer === 'string' ? answer : answer(args);
  };
  const outcome = await runProgram(
    { steps },
    { note: { id: 'n', title: 'Physics', summary: '' } },
    {
      callTool: async (step, args) => reply(step.id, args),
      write: async ({ instruction, input }: WriteRequest) => reply(instruction, { input }),
    },
    {
      memory,
      carried: carriedFrom(carried),
      onResult: (report) => lasting.set(report.result.actionId, lastingResult(report)),
    },
  ).catch((error: unknown) => error as Error);
  // A failed run has no outcome to read results from, so those reported up to the failure stand in
  // for it.
  const results = Object.fromEntries(
    outcome instanceof Error ? lasting : outcome.results.map((result) => [result.actionId, result]),
  );
  return { calls, results, outcome, lasting: [...lasting.values()] };
}

function createMemory() {
  const records = new Map<string, HandledRecord>();
  const memory: ProgramMemory = {
    get: (stepId, key) => records.get(stepId + key),
    // Copied, so that a record stays as it was when it was saved.
    save: (stepId, key, handled) => void records.set(stepId + key, structuredClone(handled)),
  };
  return { memory, records };
}

test('a step whose source has nothing ends the run, and one with words around it does not', async () => {
  const search = tool('s1', {}, true);
  // The blank reply counts as nothing, and s2 refers to nothing but that reply, so neither s2 nor
  // s3 is called.
  const whole = await run([search, tool('s2', { message: '{{s1}}' }), tool('s3')], { s1: ' ' });
  expect(whole.calls).toEqual(['s1']);
  expect(whole.outcome).toMatchObject({ stopped: true });
  expect(whole.results.s2).toMatchObject({ actionId: 's2', ok: true, empty: true, nothingFrom: 's1' });
  const words = await run([search, tool('s2', { message: 'Found: {{s1}}' })], { s1: '' });
  expect(words.calls).toEqual(['s1', 's2 Found:']);
});

test('a loop goes on after an item that a filter leaves out, and tells of items beyond its limit', async () => {
  const over = (list: string): AutomationStep[] => [
    { kind: 'ai', id: 's1', label: '', instruction: 'list', output: 'list' },
    {
      kind: 'repeat',
      id: 'r',
      label: '',
      over: '{{s1}}',
      steps: [filter('f', '{{item}}', 'equals', list), tool('post', { text: '{{item}}' })],
    },
    tool('after'),
  ];
  // The blank line is no item, which leaves three. Only b passes the filter, yet all three count
  // as done, and the address ends before the closing bracket.
  const some = await run(over('b'), { list: '• a\n• b\n\n• c', post: 'made https://x.test/b)' });
  expect(some.calls).toEqual(['list Physics', 'post b', 'after']);
  expect(some.results.r?.loop).toMatchObject({ total: 3, done: 3, urls: ['https://x.test/b'] });
  // Eighty equal items still get keys of their own, because a key includes the number of equal
  // ones before it; otherwise the first would finish them all.
  const many = await run(over('no'), { list: '• x\n'.repeat(80) });
  expect(many.results.r?.loop).toMatchObject({ total: 80, done: MAX_REPEAT_ITEMS });
  // An empty list ends only the loop, not the run, so the step after it is still called.
  const none = await run(over('no'), { list: '' });
  expect(none.results.r).toMatchObject({ empty: true, nothingFrom: 's1', loop: { total: 0, done: 0 } });
  expect(none.calls).toContain('after');
});

test('a retry repeats nothing that was sent or written, whatever its length, and reads again what was cut', async () => {
  // One character over the limit, so results that hold it are stored cut unless the step's output
  // must be kept whole.
  const long = 'x'.repeat(MAX_OUTPUT_CHARS + 1);
  const steps: AutomationStep[] = [
    tool('read', {}, true),
    { kind: 'ai', id: 's1', label: '', instruction: 'list', output: 'list' },
    tool('first', { text: '{{s1}}' }),
    {
      kind: 'repeat',
      id: 'r',
      label: '',
      over: '{{s1}}',
      steps: [tool('open', { text: '{{item}}' }), tool('close', { text: '{{item}}' })],
    },
    tool('last', { text: '{{first}}{{read}}' }),
  ];
  const replies: Replies = { read: long, list: `a\nb\nc\n${long}`, first: long, open: 'https://x.test/open' };
  // Read by the reply at each call, so the same replies fail in the first run and succeed in the
  // retry.
  let fails = true;
  replies.close = ({ text }) => {
    if (text === 'b' && fails) throw new Error('no');
    return `https://x.test/${String(text)[0]}`;
  };
  const failed = await run(steps, replies);
  expect(failed.outcome).toBeInstanceOf(ProgramStepError);
  expect(failed.outcome).toMatchObject({ stepId: 'close', message: 'no' });
  fails = false;
  const retried = await run(steps, replies, { carried: failed.lasting });
  const x = long;
  // The list and first are carried over whole, and a is finished. For b the open step is carried
  // and only its close is missing; c and the long item are new. The reading was cut, so it is done
  // again.
  expect(retried.calls).toEqual([
    'read',
    'close b',
    'open c',
    'close c',
    `open ${x}`,
    `close ${x}`,
    `last ${x}${x}`,
  ]);
  expect(retried.results.first).toMatchObject({ reused: true, isCut: true });
  expect(retried.results.r?.loop).toMatchObject({ done: 4 });
});

test('a loop goes on with the very items that are left, though its list was read anew and has others in front', async () => {
  const more = 'x'.repeat(MAX_OUTPUT_CHARS);
  // The random field makes each reading differ, so items can only be recognised by their ts. The
  // long one pushes the reading over the limit, so that a retry has to read anew.
  const messages = (...ids: string[]) =>
    JSON.stringify(ids.map((id) => ({ ts: id, text: id, more, seen: Math.random() })));
  const steps: AutomationStep[] = [
    tool('read', {}, true),
    {
      kind: 'repeat',
      id: 'r',
      label: '',
      over: '{{read}}',
      steps: [tool('open', { text: '{{item.text}}' }), tool('close', { text: '{{open}}' })],
    },
  ];
  const failing = (id: string): Replies => ({
    open: ({ text }) => String(text),
    close: ({ text }) => {
      if (text === id) throw new Error('no');
      return '';
    },
  });
  const failed = await run(steps, { ...failing('b'), read: messages('a', 'b', 'c') });
  expect(failed.calls).toEqual(['read', 'open a', 'close a', 'open b', 'close b']);
  const list = messages('new', 'c', 'b', 'a');
  const again = await run(steps, { ...failing('new'), read: list }, { carried: failed.lasting });
  // The first attempt broke off within b, so b comes before new although it stands later in the
  // list, and its open is not repeated. a is finished and left out.
  expect(again.calls).toEqual(['read', 'close b', 'open new', 'close new']);
  // No message has an empty text, so nothing fails this time.
  const last = await run(steps, { ...failing(''), read: list }, { carried: again.lasting });
  expect(last.calls).toEqual(['read', 'close new', 'open c', 'close c']);
  expect(last.results.r?.loop).toMatchObject({ total: 4, done: 4 });
});

test('what was handled is left alone, and a branch that broke off is carried on', async () => {
  const { memory, records } = createMemory();
  const steps: AutomationStep[] = [
    {
      kind: 'check',
      id: 'c',
      label: '',
      key: '{{note.title}}',
      // biome-ignore lint/suspicious/noThenProperty: a step's branch
      then: [tool('w1'), tool('w2')],
    },
    tool('after'),
  ];
  const broken = await run(steps, { w1: 'https://x.test/1', w2: new Error('no') }, { memory });
  expect(broken.calls).toEqual(['w1', 'w2']);
  // Nothing is carried here: w1 is skipped because the memory holds it as unfinished work. Once w2
  // succeeds the branch is finished, even though the step after it fails.
  const later = await run(steps, { w2: 'https://x.test/2', after: new Error('no') }, { memory });
  expect(later.calls).toEqual(['w2', 'after']);
  const urls = ['https://x.test/1', 'https://x.test/2'];
  expect([...records.values()]).toEqual([{ urls }]);
  // The retry of that run owes what comes after the branch.
  expect((await run(steps, {}, { memory, carried: later.lasting })).calls).toEqual(['after']);
  // Without carried results the finished key counts as handled by another run, which ends this one
  // before the branch and before the step after it.
  const again = await run(steps, {}, { memory });
  expect(again.calls).toEqual([]);
  expect(again.results.c).toMatchObject({ actionId: 'c', ok: true, handledBefore: urls });
});

test('an attempt that gets less far in a branch forgets nothing of what the one before has sent', async () => {
  const { memory } = createMemory();
  const branch = [tool('w0'), tool('read', {}, true), tool('w1'), tool('w2')];
  // biome-ignore lint/suspicious/noThenProperty: a step's branch
  const steps: AutomationStep[] = [{ kind: 'check', id: 'c', label: '', key: 'k', then: branch }];
  const long = 'x'.repeat(MAX_OUTPUT_CHARS + 1);
  await run(steps, { read: long, w2: new Error('no') }, { memory });
  // The reading was cut and has to be done again, and fails before w1 is reached. The record must
  // still hold w1 afterwards, or the third run would send it twice.
  expect((await run(steps, { read: new Error('no') }, { memory })).calls).toEqual(['read']);
  expect((await run(steps, { read: long }, { memory })).calls).toEqual(['read', 'w2']);
});

test('a step of a later version ends the run', async () => {
  // The cast gets a kind past the compiler that the types don't know. Steps before it have run by
  // then, so a is called and c is not.
  const { outcome, calls } = await run([tool('a'), { ...tool('b'), kind: 'sing' } as never, tool('c')], {});
  expect(outcome).toMatchObject({ message: 'Unknown automation step: sing' });
  expect(calls).toEqual(['a']);
});

const holds = async (when: FilterStep['when'], replies: Replies = {}) => {
  const steps: AutomationStep[] = [tool('s1', {}, true), { kind: 'filter', id: 'f', label: '', when }];
  // Three items unless a test gives its own reply for s1.
  const { results, calls } = await run(steps, { s1: '["a", "b", "c"]', ...replies });
  return { holds: results.f?.output, asked: calls.length - 1 };
};

// Covers the edges of each comparison: lists count by items, words are no number, a blank bound
// never holds, every text contains the empty one, and equality ignores case and outer spaces. A
// date without a time is midnight UTC, hence before one o'clock that day.
test.each([
  ['{{s1}}', 'greater_than', '2', 'yes'],
  ['• a\n• b', 'less_than', '3', 'yes'],
  ['abc', 'greater_than', '1', 'no'],
  ['abc', 'less_than', '1', 'no'],
  ['5', 'less_than', '', 'no'],
  ['{{note.title}}', 'contains', '', 'yes'],
  ['{{note.title}}', 'not_contains', '', 'no'],
  ['{{note.title}} ', 'equals', ' PHYSICS', 'yes'],
  ['{{note.summary}}', 'empty', undefined, 'yes'],
  ['2026-03-02', 'before', '2026-03-02T01:00:00Z', 'yes'],
  ['soon', 'after', '2026-03-02', 'no'],
] as const)('%s %s %s: %s', async (value, test, text, expected) => {
  expect((await holds({ value, test, text })).holds).toBe(expected);
});

test('a reply around a list is gone through, counted and empty like that list', async () => {
  // The null cursor beside the list must not make an empty reply look like something.
  const reply = (...messages: object[]) => JSON.stringify({ messages, next_cursor: null });
  const found = { s1: reply({ ts: '1' }, { ts: '2' }) };
  const when = { value: '{{s1}}', test: 'not_empty' } as const;
  expect((await holds(when, found)).holds).toBe('yes');
  expect((await holds(when, { s1: reply() })).holds).toBe('no');
  expect((await holds({ ...when, test: 'greater_than', text: '1' }, found)).holds).toBe('yes');
  const steps = [tool('post', { text: '{{item.ts}}' })];
  const each: AutomationStep = { kind: 'repeat', id: 'r', label: '', over: '{{s1}}', steps };
  expect((await run([tool('s1', {}, true), each], found)).calls).toEqual(['s1', 'post 1', 'post 2']);
});

test('a group asks the model no more than it has to', async () => {
  const ai = { value: '{{note.title}}', test: 'ai', text: 'is a science' } as const;
  const no = { value: 'x', test: 'empty' } as const;
  // Model calls are looked up by their long instruction, so the proxy answers yes to whatever is
  // asked instead of repeating that text.
  const replies = new Proxy({} as Replies, { get: (_, id) => (id === 's1' ? '' : 'Yes.'), has: () => true });
  const ask = async (when: FilterStep['when']) => {
    const steps: AutomationStep[] = [{ kind: 'filter', id: 'f', label: '', when }];
    const { results, calls } = await run(steps, replies);
    return [results.f?.output, calls.length];
  };
  // The first yes settles 'any'. For 'all', x is not empty, so standing first it spares the
  // question, and standing second it comes after one.
  expect(await ask({ join: 'any', conditions: [ai, ai] })).toEqual(['yes', 1]);
  expect(await ask({ join: 'all', conditions: [no, ai] })).toEqual(['no', 0]);
  expect(await ask({ join: 'all', conditions: [ai, no] })).toEqual(['no', 1]);
});
