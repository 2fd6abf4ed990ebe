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
  const written = run.results
    .filter(({ actionId, ok, empty }) => ok && !empty && writing.has(actionId))
    .map(({ output = '' }) => noteIn(stepOutput(output)))
    .findLast((noteId) => noteId !== undefined);
  return written === undefined ? undefined : { noteId: written, accountId: run.accountId };
}

/** That of a new note, or of the one that was added to. */
function noteIn({ json }: StepOutput): string | undefined {
  const { id, note_id = id } = isPlainObject(json) ? json : {};
  return typeof note_id === 'string' ? note_id : undefined;
}
