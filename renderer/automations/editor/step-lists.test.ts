/*
 * Tests how steps are moved, removed and replaced in a program, and what the checks say about the
 * outcome. Small builders make steps whose ids are single letters, and shapeOf writes a program as
 * a short string, so an expected order can be read at a glance. The moves themselves don't look at
 * references: the tests pass their outcome to flowProblem, which compares it with the program
 * before, or to flowIncomplete, which looks for what is still to fill in. One shared program
 * serves most tests, which works because each change answers a new one.
 */
import { expect, test } from 'vitest';
import type { AutomationProgram, AutomationStep } from '#shared/automations/program.ts';
import { textsOf } from '#tests/texts.ts';
import { flowIncomplete, flowProblem } from './flow-checks.ts';
import { paletteStep } from './palette/palette-steps.ts';
import { moveStep, removeStep, replaceStep, type StepPosition, shiftedPrograms } from './step-lists.ts';

const t = textsOf('common');

/**
 * The text can hold a reference, which makes the step depend on another, or be empty, which leaves
 * the step incomplete.
 */
const tool = (id: string, text = 'words'): AutomationStep => ({
  kind: 'tool',
  id,
  label: `Step ${id}`,
  service: 'orvo',
  tool: 'orvo_append_to_note',
  args: { text },
});
const repeat = (id: string, over: string, steps: AutomationStep[]): AutomationStep => ({
  kind: 'repeat',
  id,
  label: `Step ${id}`,
  over,
  steps,
});
const check = (id: string, then: AutomationStep[]): AutomationStep => ({
  kind: 'check',
  id,
  label: `Step ${id}`,
  key: '{{note.id}}',
  then,
});

/**
 * Writes a band with its steps in parentheses, so the program below reads "a c(r(x)) b q()".
 */
const shapeOf = (steps: readonly AutomationStep[]): string =>
  steps
    .map((step) => {
      // An empty band gives an empty list, which is truthy and shows as "q()"; undefined marks a
      // step that can't hold others.
      const inside = step.kind === 'repeat' ? step.steps : step.kind === 'check' ? step.then : undefined;
      return inside ? `${step.id}(${shapeOf(inside)})` : step.id;
    })
    .join(' ');

/**
 * The references matter as much as the order: r needs a, q needs b, and x needs the item of the
 * repeat around it. The band q starts empty, so there is a band to drop into.
 */
const program: AutomationProgram = {
  steps: [
    tool('a'),
    check('c', [repeat('r', '{{a}}', [tool('x', '{{item}}')])]),
    tool('b'),
    repeat('q', '{{b}}', []),
  ],
};

// A gap's index counts the steps before the move. Dragging a from 0 to gap 3 takes it out first,
// so it lands at index 2, behind b. Gaps 2 and 3 both leave b where it is, at index 2. Coming from
// another list, x takes index 3 as given.
test.each<[string, string, StepPosition, string | undefined]>([
  ['further down its own list', 'a', { key: 'root', index: 3 }, 'c(r(x)) b a q()'],
  ['onto the gap above itself', 'b', { key: 'root', index: 2 }, 'a c(r(x)) b q()'],
  ['onto the gap below itself', 'b', { key: 'root', index: 3 }, 'a c(r(x)) b q()'],
  ['into an empty band', 'a', { key: 'q:steps', index: 0 }, 'c(r(x)) b q(a)'],
  ['into a band within a band', 'b', { key: 'r:steps', index: 1 }, 'a c(r(x b)) q()'],
  ['out of its band', 'x', { key: 'root', index: 3 }, 'a c(r()) b x q()'],
  ['into its own body', 'r', { key: 'r:steps', index: 0 }, undefined],
  ['into the body of a step inside it', 'c', { key: 'r:steps', index: 1 }, undefined],
])('a step is dragged %s', (_, id, gap, shape) => {
  // A refused move is undefined and passes through as such, to match the rows without a shape.
  const moved = moveStep(program, id, gap);
  expect(moved && shapeOf(moved.steps)).toBe(shape);
});

test('with the keys a step goes through every place, into bands and out of them', () => {
  // Without a, the gaps run: before r, before x, after x, after r, after b. The step a came from
  // the first, so four remain on the way down, and b likewise has four on the way up.
  const small = { steps: [tool('a'), repeat('r', '{{note.title}}', [tool('x')]), tool('b')] };
  const down = shiftedPrograms(small, 'a', 1).map(({ steps }) => shapeOf(steps));
  expect(down).toEqual(['r(a x) b', 'r(x a) b', 'r(x) a b', 'r(x) b a']);
  const up = shiftedPrograms(small, 'b', -1).map(({ steps }) => shapeOf(steps));
  expect(up).toEqual(['a r(x b)', 'a r(b x)', 'a b r(x)', 'b a r(x)']);
});

test('a change that breaks the program is refused, and says why', () => {
  // Undefined means two things here: there was no new program to check, or flowProblem had nothing
  // against it.
  const refusal = (after: AutomationProgram | undefined) => after && flowProblem(program, after, t);
  expect(refusal({ steps: [] })).toBe('An automation needs at least one step.');
  expect(refusal(removeStep(program, 'a'))).toBe('“Step r” still needs this.');
  expect(refusal(moveStep(program, 'b', { key: 'root', index: 4 }))).toBe(
    '“Step q” uses the result of “Step b”, so it has to come later.',
  );
  // Outside the repeat, x would have no item to refer to.
  expect(refusal(moveStep(program, 'x', { key: 'root', index: 0 }))).toBe('“Step x” still needs this.');
  expect(refusal(moveStep(program, 'q', { key: 'c:then', index: 0 }))).toContain('has to come later');
  // This leaves r empty, which is no reason to refuse the change; an empty band is a matter for
  // flowIncomplete.
  expect(refusal(removeStep(program, 'x'))).toBeUndefined();
});

test('the first thing that is still to fill in is named', () => {
  // The last step, z, always lacks its text, so a message about z shows that the steps put between
  // a and z are complete.
  const open = (...steps: AutomationStep[]) =>
    flowIncomplete({ steps: [tool('a'), ...steps, tool('z', '')] }, t);
  // Both the list and the inner steps are missing here, and the missing step is named first.
  expect(open(repeat('r', ' ', []))).toBe('Add a step inside “Step r”.');
  expect(open(repeat('r', ' ', [tool('x')]))).toBe('Choose a list for “Step r”.');
  expect(open({ kind: 'ai', id: 'w', label: 'Write', instruction: ' ' })).toBe(
    'Say what AI should write in “Write”.',
  );
  // The first condition is complete in both cases, so the second decides: "contains" has nothing
  // to compare with, while "empty" needs nothing more.
  const filter = (test: 'contains' | 'empty'): AutomationStep => ({
    kind: 'filter',
    id: 'f',
    label: 'Filter',
    when: {
      join: 'any',
      conditions: [
        { value: '{{a}}', test: 'empty' },
        { value: '{{a}}', test },
      ],
    },
  });
  expect(open(filter('contains'))).toBe('Fill in the condition in “Filter”.');
  expect(open(filter('empty'))).toBe('“Step z” still needs: text');
  // Only q was unfinished in the shared program, so giving it a step leaves nothing to name.
  expect(flowIncomplete(replaceStep(program, repeat('q', '{{b}}', [tool('y')])), t)).toBeUndefined();
});

test('a new step works on the result of the one above it, where that has one', () => {
  // The tool step a has a result to offer; the check c has none, so a new repeat starts with a
  // blank list and a new filter with the note's folder.
  const [a, c] = program.steps;
  expect(paletteStep('repeat', 's', t, a)).toMatchObject({ over: '{{a}}' });
  expect(paletteStep('repeat', 's', t, c)).toMatchObject({ over: '' });
  expect(paletteStep('filter', 's', t, c)).toMatchObject({ when: { value: '{{note.folder}}' } });
});
