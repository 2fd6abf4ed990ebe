import {
  type AutomationProgram,
  type AutomationStep,
  allSteps,
  conditionsOf,
  type JsonValue,
  type ProgramCondition,
} from '#shared/automations/program.ts';
import { checkProgram } from '#shared/automations/program-checks.ts';
import { rootOf } from '#shared/automations/references.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';

/** Without tools to compare with, only what steps use of each other counts. */
const lostReferences = (program: AutomationProgram) =>
  checkProgram(program, []).filter((problem) => problem.kind === 'unknown_reference');

/** Why a program may not become another one. What was wrong before doesn't hold up other changes. */
export function flowProblem(
  before: AutomationProgram,
  after: AutomationProgram,
  t: TextLookup,
): string | undefined {
  if (after.steps.length === 0) return t('automationFlowNeedsStep');
  const known = new Set(lostReferences(before).map(({ stepId, reference }) => `${stepId} ${reference}`));
  const lost = lostReferences(after).find(({ stepId, reference }) => !known.has(`${stepId} ${reference}`));
  if (!lost) return undefined;
  const labels = new Map(allSteps(before.steps).map(({ id, label }) => [id, label]));
  const used = rootOf(lost.reference);
  const step = labels.get(lost.stepId) ?? '';
  return allSteps(after.steps).some(({ id }) => id === used)
    ? t('automationFlowNeedsEarlier', { step, uses: labels.get(used) ?? used })
    : t('automationFlowStillUsed', { step });
}

const isBlank = (text = '') => text.trim() === '';

/** A place that Notion takes as an object is open while that has no id. */
export function unfilled(value: JsonValue): boolean {
  if (isPlainObject(value) && typeof value.page_id === 'string') return isBlank(value.page_id);
  return typeof value === 'string' && isBlank(value);
}

/** What a condition compares with: nothing for tests that need no words. */
export function blankHint(test: ProgramCondition['test']): string | undefined {
  switch (test) {
    case 'empty':
    case 'not_empty':
      return undefined;
    case 'greater_than':
    case 'less_than':
      return 'automationFlowConditionNumber';
    case 'before':
    case 'after':
      return 'automationFlowConditionDate';
    case 'ai':
      return 'automationFlowConditionCriterion';
    default:
      return 'automationFlowConditionText';
  }
}

export const conditionUnfilled = ({ value, test, text }: ProgramCondition): boolean =>
  isBlank(value) || (blankHint(test) !== undefined && isBlank(text));

/** The first thing that the user has to fill in before a program can run. */
export function flowIncomplete({ steps }: AutomationProgram, t: TextLookup): string | undefined {
  for (const step of allSteps(steps)) {
    const [key, values] = openPart(step) ?? [];
    if (key) return t(key, { step: step.label, ...values });
  }
  return undefined;
}

function openPart(step: AutomationStep): [key: string, values?: { name: string }] | undefined {
  switch (step.kind) {
    case 'repeat':
      if (step.steps.length === 0) return ['automationFlowNeedsInner'];
      return isBlank(step.over) ? ['automationFlowNeedsList'] : undefined;
    case 'check':
      return step.then.length === 0 ? ['automationFlowNeedsInner'] : undefined;
    case 'filter':
      return conditionsOf(step.when).some(conditionUnfilled) ? ['automationFlowNeedsCondition'] : undefined;
    case 'ai':
      return isBlank(step.instruction) ? ['automationFlowNeedsInstruction'] : undefined;
    case 'tool': {
      const [argument] = Object.entries(step.args).find(([, value]) => unfilled(value)) ?? [];
      return argument === undefined
        ? undefined
        : ['automationFlowNeedsValue', { name: step.argNames?.[argument] ?? argument }];
    }
    default:
      // A later version may know further kinds.
      return undefined;
  }
}
