import {
  type AutomationProgram,
  type AutomationStep,
  allSteps,
  stepSends,
} from '#shared/automations/program.ts';
import { rootOf, stepReferences } from '#shared/automations/references.ts';
import type { StepResult } from '#shared/automations/runs.ts';
import { shortHash } from './item-keys.ts';

/** Of each step, by its id: changes when the step is made to do something else. */
export type StepVersions = ReadonlyMap<string, string>;

export function stepVersions({ steps }: AutomationProgram): StepVersions {
  const versions = new Map<string, string>();
  for (const step of allSteps(steps)) {
    // What was written or found is of no use once its sources are others. What was sent is not sent again for that.
    const isDone = stepSends(step) || step.kind === 'repeat' || step.kind === 'check';
    const sources = isDone ? [] : stepReferences(step).map((reference) => versions.get(rootOf(reference)));
    versions.set(step.id, shortHash(JSON.stringify([step.kind, whatItDoes(step), sources])));
  }
  return versions;
}

/** Without its texts for the user, and without the steps inside it: a loop goes on when one of those was mended. */
function whatItDoes(step: AutomationStep): unknown {
  switch (step.kind) {
    case 'tool':
      return [step.service, step.tool, step.args];
    case 'ai':
      return [step.instruction, step.input, step.output, Object.keys(step.fields ?? {})];
    case 'repeat':
      return step.over;
    case 'filter':
      return step.when;
    case 'check':
      // The key that it has handled tells enough.
      return undefined;
  }
}

/** Those of steps that still do the same: the program may have been changed since. Older results don't tell. */
export const ofSameSteps = (results: readonly StepResult[], versions: StepVersions): StepResult[] =>
  results.filter(
    ({ actionId, version }) =>
      versions.has(actionId) && (version === undefined || version === versions.get(actionId)),
  );
