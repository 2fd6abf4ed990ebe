import { allSteps, type StepOutput, stepOutput, stepSends } from '#shared/automations/program.ts';
import type { AutomationRun } from '#shared/automations/runs.ts';
import { OWN_SERVICE } from '#shared/automations/services.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import { runMadeUrls } from './run-facts.ts';

/** Where the user sees what a run has made. */
export type RunResult = { url: string } | { noteId: string; accountId: string | null };

/** A page outside of Orvo, else the note that was written to. */
export function runResult(run: AutomationRun): RunResult | undefined {
  const [url] = runMadeUrls(run);
  if (url) return { url };
  const writing = new Set(
    allSteps(run.program.steps)
      .filter((step) => stepSends(step) && step.service === OWN_SERVICE)
      .map(({ id }) => id),
  );
  const written = run.results.findLast(({ actionId, ok, empty }) => ok && !empty && writing.has(actionId));
  if (!written) return undefined;
  return { noteId: noteIn(stepOutput(written.output ?? '')) ?? run.noteId, accountId: run.accountId };
}

/** A new note, or another one than that of the run. */
const noteIn = ({ json }: StepOutput): string | undefined =>
  isPlainObject(json) && typeof json.id === 'string' ? json.id : undefined;
