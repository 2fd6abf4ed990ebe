import { captureEvent } from '#main/telemetry/product-events.ts';
import { type AutomationTrigger, allSteps } from '#shared/automations/program.ts';
import { type AutomationRun, destinationsOf, placeOf, type StepResult } from '#shared/automations/runs.ts';

/** A step's latest result stands last. A failure leaves what the step has done before: in a loop it may have sent something. */
export const withResult = (results: readonly StepResult[], result: StepResult): StepResult[] => [
  ...results.filter(({ actionId, ok }) => actionId !== result.actionId || (ok && !result.ok)),
  result,
];

/** Tells how a run went, never what was in it. */
export function trackRunFinished(run: AutomationRun, trigger: AutomationTrigger): void {
  const { program, results, source, status, sentNothing, live } = run;
  if (status === 'running') return;
  const failed = results.find(({ ok }) => !ok)?.actionId;
  const step = allSteps(program.steps).find(({ id }) => id === failed);
  captureEvent('automation_run_finished', {
    trigger,
    destinations: destinationsOf(program),
    source,
    status,
    sent_nothing: sentNothing === true,
    live: live === true,
    ...(step && { failed_at: placeOf(step) }),
  });
}
