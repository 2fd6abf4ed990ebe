import { allSteps } from '#shared/automations/program.ts';
import { knownErrorText } from '#shared/automations/run-texts.ts';
import { type AutomationRun, madeUrls } from '#shared/automations/runs.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';

/** What all screens tell of runs by the same rules. Lists of runs have the latest first. */

export function latestRuns(runs: readonly AutomationRun[]): ReadonlyMap<string, AutomationRun> {
  return new Map(runs.toReversed().map((run) => [run.automationId, run]));
}

export const stoppedShort = ({ status }: AutomationRun): boolean =>
  status === 'failed' || status === 'interrupted';

const failedResult = ({ results }: AutomationRun) => results.find(({ ok }) => !ok);

export function failedStep(run: AutomationRun) {
  const failed = failedResult(run);
  return failed && allSteps(run.program.steps).find(({ id }) => id === failed.actionId);
}

/** As the service or the program put it. */
export const rawError = (run: AutomationRun): string | undefined => failedResult(run)?.error || run.error;

/** Why a run stopped short, for the user. Undefined for every other run. */
export function runErrorText(run: AutomationRun, t: TextLookup): string | undefined {
  if (run.status === 'interrupted') return t('automationRunInterruptedReason');
  if (run.status !== 'failed') return undefined;
  const error = rawError(run);
  if (!error) return t('automationStatusFailed');
  const step = failedStep(run);
  return knownErrorText(error, t, step?.kind === 'tool' ? step.service : undefined) ?? error;
}

export const runMadeUrls = ({ program, results }: AutomationRun): string[] =>
  madeUrls(program.steps, results);

/** `skipped`: it went well, and there was nothing to send. */
export function runStatus(run: AutomationRun): 'running' | 'failed' | 'skipped' | 'done' {
  if (run.status === 'running') return 'running';
  if (stoppedShort(run)) return 'failed';
  return run.sentNothing ? 'skipped' : 'done';
}

/** By the date on which they started, here. */
export function groupByDay(runs: readonly AutomationRun[]): [day: string, runs: AutomationRun[]][] {
  return [...Map.groupBy(runs, ({ startedAt }) => new Date(startedAt).toDateString())];
}

const DAY_MS = 86_400_000;

export function dayLabel(day: string, language: string, t: TextLookup, now = new Date()): string {
  const date = new Date(day);
  const today = new Date(now.toDateString());
  // Days on which the clocks change are an hour longer or shorter.
  const daysAgo = Math.round((today.getTime() - date.getTime()) / DAY_MS);
  if (daysAgo === 0) return t('automationDayToday');
  if (daysAgo === 1) return t('automationDayYesterday');
  return date.toLocaleDateString(language, { month: 'short', day: 'numeric' });
}
