/*
 * Tests how programs are validated, checked against tools and filled with values from earlier
 * steps, and which addresses a run counts as made. Small builders make steps whose label equals
 * their id, so each case spells out only what matters to it. The cases work on plain values and
 * share no state that changes.
 */
import { expect, test } from 'vitest';
import { type AutomationStep, type ProgramToolInfo, stepOutput } from './program.ts';
import { checkProgram, withToolLabels } from './program-checks.ts';
import { isAutomationProgram, programIssues, validScope } from './program-schema.ts';
import { resolveValue } from './references.ts';
import { madeUrls } from './runs.ts';

/**
 * Without `args` the step lacks the `query` that the search tool requires, which the
 * missing-argument case relies on.
 */
const tool = (id: string, args = {}): AutomationStep => ({
  kind: 'tool',
  id,
  label: id,
  service: 'notion',
  tool: 'search',
  args,
});
const repeat = (id: string, steps: AutomationStep[]): AutomationStep => ({
  kind: 'repeat',
  id,
  label: id,
  over: '{{s1}}',
  steps,
});
const check = (id: string, then: AutomationStep[]): AutomationStep => ({
  kind: 'check',
  id,
  label: id,
  key: '{{note.id}}',
  then,
});

const search: ProgramToolInfo = {
  service: 'notion',
  name: 'search',
  readOnly: true,
  inputSchema: {
    type: 'object',
    properties: { query: { type: 'string' }, count: { type: 'number' } },
    required: ['query'],
  },
};

// A lone reference keeps its record or list, while one inside other text becomes text. What can't
// be found becomes an empty string, and so does `{{note}}`, which needs exactly one field after
// it. `constructor` is inherited rather than the record's own, so it isn't found. Keys of a record
// stay as written; only values are resolved.
test.each([
  ['{{s1.notes.0.id}}', 'k1'],
  ['{{ s1 }}', { notes: [{ id: 'k1' }] }],
  ['Id: {{s1.notes.0.id}}!', 'Id: k1!'],
  ['Due {{ s3.fields.Due date }}, {{s3.fields.Who?}}', 'Due Friday, Ann'],
  ['a{{s9}}b', 'ab'],
  ['{{s9}}', ''],
  ['{{note}}{{live.x}}{{now.time}}{{live}}', ''],
  ['{{s2}}', '12'],
  ['{{s1.constructor}}', ''],
  [{ '{{s2}}': ['{{s2}}', 1, null] }, { '{{s2}}': ['12', 1, null] }],
])('%j becomes %j', (value, expected) => {
  // `s2` holds a bare number, which stepOutput leaves as text; hence '12' and not 12 above.
  const steps = new Map([
    ['s1', stepOutput('{"notes": [{"id": "k1"}]}')],
    ['s2', stepOutput('12')],
    ['s3', stepOutput('{"fields": {"Due date": "Friday", "Who?": "Ann"}}')],
  ]);
  expect(resolveValue(value, { note: {}, steps })).toEqual(expected);
});

test('a program is checked against the tools there are, and for steps that it can reach', () => {
  const query = { query: 'a' };
  const steps = [
    tool('s1', query),
    repeat('r1', [tool('s2', { query: '{{item}} {{s1}}', count: '{{s1}}' }), check('c', [])]),
    tool('s3', { query: '{{s2}} {{r1}} {{item}}', count: 'many', colour: 1 }),
    tool('s1', {}),
    { ...tool('s4'), tool: 'erase' } as AutomationStep,
  ];
  // Issues come in the order of the steps, inner ones included. From outside the loop `r1` can be
  // referred to, but neither its inner `s2` nor `item`. The `count` given as a reference raises
  // nothing, while the literal 'many' does.
  expect(checkProgram({ steps }, [search])).toEqual([
    { stepId: 'c', kind: 'empty_branch' },
    { stepId: 's3', kind: 'unknown_reference', reference: 's2' },
    { stepId: 's3', kind: 'unknown_reference', reference: 'item' },
    { stepId: 's3', kind: 'invalid_argument', argument: 'count', problems: [expect.any(String)] },
    { stepId: 's3', kind: 'unknown_argument', argument: 'colour' },
    { stepId: 's1', kind: 'duplicate_id' },
    { stepId: 's1', kind: 'missing_argument', argument: 'query' },
    { stepId: 's4', kind: 'unknown_tool', tool: 'erase' },
  ]);
  const labelled = withToolLabels({ steps: [repeat('r', [tool('s1')]), steps[4] as AutomationStep] }, [
    search,
  ]);
  // toMatchObject ignores further properties, so the absence of `reads` on the unknown tool needs
  // its own assertion below. It matters because stepSends counts a tool step as sending unless
  // `reads` is true.
  expect(labelled.steps).toMatchObject([{ steps: [{ reads: true }] }, { id: 's4' }]);
  expect(labelled.steps[1]).not.toHaveProperty('reads');
});

test('a program is refused with the places that are wrong; further fields do no harm', () => {
  const ai = { kind: 'ai', id: 's2', label: 'x', instruction: 'x' };
  expect(isAutomationProgram({ steps: [{ ...tool('s1'), later: 1 }, check('c', [tool('s2')])] })).toBe(true);
  // In turn: an empty program, an empty loop, an empty branch and a kind that the schema doesn't
  // know.
  for (const steps of [[], [repeat('r', [])], [check('c', [])], [{ kind: 'wait', id: 'a', label: 'a' }]]) {
    expect(isAutomationProgram({ steps })).toBe(false);
  }
  expect(programIssues({ steps: [tool('s1'), { ...ai, fields: {} }] })).toEqual([
    'steps.1.fields: fields names at least one field; leave it out for one text',
  ]);
});

test('only known scopes pass', () => {
  expect(validScope(undefined)).toEqual({ kind: 'personal' });
  expect(validScope({ kind: 'personal', workspaceId: 'w' })).toEqual({ kind: 'personal' });
  expect(validScope({ kind: 'workspace', workspaceId: 'w', more: 1 })).toEqual({
    kind: 'workspace',
    workspaceId: 'w',
  });
  // The last case is a string, not a record: its `kind` is undefined, so it is refused despite its
  // wording.
  for (const scope of [{ kind: 'workspace', workspaceId: '' }, { kind: 'all' }, 'personal']) {
    expect(() => validScope(scope)).toThrow('Unknown note scope');
  }
});

test('what was made when a thing was handled earlier counts in place of its branch', () => {
  const steps = [check('c', [tool('w')]), tool('s')];
  const made = (actionId: string) => ({ actionId, ok: true, url: `https://x.test/${actionId}` });
  // The check has no `handledBefore`, so its branch is walked: one address from `w` and one from
  // `s`.
  expect(madeUrls(steps, [{ actionId: 'c', ok: true }, made('w'), made('s')])).toHaveLength(2);
  // Here `handledBefore` replaces the branch, so the address of `w` is left out even though it has
  // a result.
  expect(madeUrls(steps, [{ actionId: 'c', ok: true, handledBefore: ['a'] }, made('w')])).toEqual(['a']);
});
