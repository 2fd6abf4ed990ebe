import {
  type AutomationProgram,
  type AutomationStep,
  allSteps,
  type CheckStep,
  innerSteps,
  type RepeatStep,
} from '#shared/automations/program.ts';

/**
 * Changes of a program's steps. Nothing is changed in place: each answers a new program that shares what stayed as it
 * was.
 */

type Steps = readonly AutomationStep[];
export type BandStep = RepeatStep | CheckStep;

/** The list of steps that stand in no other. Each other list goes by its step's id and the name that it has there. */
export const ROOT_LIST = 'root';

/** A place in a list, counted from 0. */
export interface StepPosition {
  readonly key: string;
  readonly index: number;
}

const isBand = (step: AutomationStep): step is BandStep => step.kind === 'repeat' || step.kind === 'check';

export const innerListKey = ({ id, kind }: BandStep): string =>
  `${id}:${kind === 'repeat' ? 'steps' : 'then'}`;

const ownerOf = (steps: Steps, key: string): BandStep | undefined =>
  allSteps(steps).find((step): step is BandStep => isBand(step) && innerListKey(step) === key);

export function listSteps(steps: Steps, key: string): Steps | undefined {
  if (key === ROOT_LIST) return steps;
  const owner = ownerOf(steps, key);
  return owner && innerSteps(owner);
}

export function locate(steps: Steps, id: string, key = ROOT_LIST): StepPosition | undefined {
  const index = steps.findIndex((step) => step.id === id);
  if (index !== -1) return { key, index };
  for (const band of steps.filter(isBand)) {
    const found = locate(innerSteps(band), id, innerListKey(band));
    if (found) return found;
  }
  return undefined;
}

function withList(steps: Steps, key: string, list: Steps): Steps {
  if (key === ROOT_LIST) return list;
  const owner = ownerOf(steps, key);
  if (!owner) return steps;
  // biome-ignore lint/suspicious/noThenProperty: a step's branch
  return withStep(steps, owner.kind === 'repeat' ? { ...owner, steps: list } : { ...owner, then: list });
}

function withStep(steps: Steps, step: AutomationStep): Steps {
  const position = locate(steps, step.id);
  const list = position && listSteps(steps, position.key);
  return list ? withList(steps, position.key, list.with(position.index, step)) : steps;
}

export const replaceStep = (program: AutomationProgram, step: AutomationStep): AutomationProgram => ({
  ...program,
  steps: withStep(program.steps, step),
});

export function insertStep(
  program: AutomationProgram,
  { key, index }: StepPosition,
  step: AutomationStep,
): AutomationProgram {
  const list = listSteps(program.steps, key) ?? [];
  return { ...program, steps: withList(program.steps, key, list.toSpliced(index, 0, step)) };
}

/** With everything inside it. */
export function removeStep(program: AutomationProgram, id: string): AutomationProgram {
  const position = locate(program.steps, id);
  const list = position && listSteps(program.steps, position.key);
  if (!list) return program;
  return { ...program, steps: withList(program.steps, position.key, list.toSpliced(position.index, 1)) };
}

/**
 * Moves a step to a gap, which counts the steps as they stand before the move. The same program when that is where the
 * step is, and nothing when the gap is inside the step itself.
 */
export function moveStep(
  program: AutomationProgram,
  id: string,
  gap: StepPosition,
): AutomationProgram | undefined {
  const { steps } = program;
  const from = locate(steps, id);
  const step = from && listSteps(steps, from.key)?.[from.index];
  if (!step || ownerOf([step], gap.key)) return undefined;
  const isFurtherDown = from.key === gap.key && from.index < gap.index;
  const to = { key: gap.key, index: isFurtherDown ? gap.index - 1 : gap.index };
  if (from.key === to.key && from.index === to.index) return program;
  return insertStep(removeStep(program, id), to, step);
}

export function nextStepId({ steps }: AutomationProgram): string {
  const taken = new Set(allSteps(steps).map(({ id }) => id));
  let number = taken.size + 1;
  while (taken.has(`s${number}`)) number++;
  return `s${number}`;
}

const gapsOf = (steps: Steps, key = ROOT_LIST): StepPosition[] => [
  ...steps.flatMap((step, index) => [
    { key, index },
    ...(isBand(step) ? gapsOf(innerSteps(step), innerListKey(step)) : []),
  ]),
  { key, index: steps.length },
];

/** The programs with a step further up or down, into and out of bands, the nearest place first. */
export function shiftedPrograms(
  program: AutomationProgram,
  id: string,
  direction: -1 | 1,
): AutomationProgram[] {
  const from = locate(program.steps, id);
  const step = from && listSteps(program.steps, from.key)?.[from.index];
  if (!step) return [];
  const others = removeStep(program, id);
  const gaps = gapsOf(others.steps);
  const at = gaps.findIndex(({ key, index }) => key === from.key && index === from.index);
  const onTheWay = direction === 1 ? gaps.slice(at + 1) : gaps.slice(0, at).reverse();
  return onTheWay.map((gap) => insertStep(others, gap, step));
}
