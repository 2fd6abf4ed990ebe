import { type AutomationStep, stepSends } from '#shared/automations/program.ts';
import type { StepResult } from '#shared/automations/runs.ts';

/** What an earlier attempt has done already, inside loops for the very item. */
export type Carried = (stepId: string, item: readonly string[]) => StepResult | undefined;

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
export const mustKeepWhole = (step: AutomationStep): boolean =>
  step.kind === 'ai' || step.kind === 'check' || stepSends(step);

/** The result from which a later attempt can carry on. */
export const lastingResult = (report: Report): StepResult =>
  report.result.isCut && mustKeepWhole(report.step) ? wholeResult(report) : report.result;

/** With all that the step got back, for as long as the program runs. */
export function wholeResult({ result, whole }: Report): StepResult {
  const { isCut: _, ...kept } = result;
  return whole === undefined ? result : { ...kept, output: whole };
}

/** It went well, and still holds what it made. */
export const reusable = ({ ok, isCut, output, loop }: StepResult): boolean =>
  ok && !isCut && (output !== undefined || loop !== undefined);

export function carriedFrom(results: readonly StepResult[]): Carried {
  const carried = results.filter(reusable);
  return (stepId, item) =>
    carried.find((result) => result.actionId === stepId && isSameItem(result.item ?? [], item));
}

const isSameItem = (one: readonly string[], other: readonly string[]) =>
  one.length === other.length && one.every((key, loop) => key === other[loop]);
