import { type AutomationStep, stepSends } from '#shared/automations/program.ts';
import type { StepResult } from '#shared/automations/runs.ts';

/**
 * What an earlier attempt has done already. Inside loops that is only what it did for the very item at which it ended:
 * all earlier items are done, and all later ones are new.
 */
export type Carried = (stepId: string, item: readonly number[]) => StepResult | undefined;

/** A result as it is reported, with all that the step has written or got back. */
export interface Report {
  readonly step: AutomationStep;
  readonly result: StepResult;
  readonly whole?: string | undefined;
}

/**
 * A step is only done again where that does no harm: what was read can be read anew, but a list that is written anew
 * would have other items, and a message would be sent twice.
 */
export const mustKeepWhole = (step: AutomationStep): boolean => step.kind === 'ai' || stepSends(step);

/** The result from which a later attempt can carry on. */
export function lastingResult({ step, result, whole }: Report): StepResult {
  if (!result.isCut || !mustKeepWhole(step)) return result;
  const { isCut: _, ...kept } = result;
  return { ...kept, output: whole };
}

/** It went well, and still holds what it made. */
export const reusable = ({ ok, isCut, output, loop }: StepResult): boolean =>
  ok && !isCut && (output !== undefined || loop !== undefined);

export function carriedFrom(results: readonly StepResult[]): Carried {
  const carried = results.filter(reusable);
  return (stepId, item) =>
    carried.find((result) => result.actionId === stepId && isSameItem(result.item ?? [], item));
}

const isSameItem = (one: readonly number[], other: readonly number[]) =>
  one.length === other.length && one.every((position, loop) => position === other[loop]);
