import { runAccountBackgroundOperation } from '#main/database/operation-context.ts';
import {
  type Automation,
  type AutomationDraft,
  type AutomationRun,
  latestRunOf,
  programSent,
} from '#shared/automations/runs.ts';
import { testLiveAutomation } from '../live/live-automations.ts';
import { findAutomation, toAutomation } from '../store/automations.ts';
import { carriedFromRun, listAutomationRuns, rememberSent, runKey } from '../store/runs.ts';
import { enqueueRun, pendingRun } from './run-queue.ts';

/** Runs that the user starts. */

/** Tries an automation as it stands in the draft, saved or not, turned on or not. */
export async function runAutomationNow(
  draft: AutomationDraft,
  noteId: string,
  retryOf?: string | null,
): Promise<AutomationRun> {
  const existing = draft.id ? findAutomation(draft.id) : undefined;
  const made = toAutomation(draft, existing);
  const automation = existing || !draft.tryId ? made : { ...made, id: draft.tryId };
  if (automation.trigger === 'recording.live') {
    return runAccountBackgroundOperation(() => testLiveAutomation(automation, noteId));
  }
  const earlier = listAutomationRuns().find((run) => run.id === retryOf && run.noteId === noteId);
  const run = await enqueueRun(automation, noteId, 'test', earlier && carriedFromRun(earlier));
  // When its trigger comes, it would else send the same again. A draft may have been saved while its try ran.
  if (findAutomation(run.automationId) && programSent(run, automation.program)) {
    rememberSent([runKey(run.automationId, noteId)]);
  }
  return run;
}

function requireAutomation(id: string | undefined): Automation {
  const automation = id === undefined ? undefined : findAutomation(id);
  if (!automation) throw new Error('That automation no longer exists');
  return automation;
}

/** Carries on where a run ended. Only the latest one on its note can be: later ones have gone further. */
export async function retryAutomationRun(runId: string): Promise<AutomationRun> {
  const runs = listAutomationRuns();
  const run = runs.find(({ id }) => id === runId);
  const automation = requireAutomation(run?.automationId);
  const { noteId } = run as AutomationRun;
  const latest = latestRunOf(runs, automation.id, noteId) as AutomationRun;
  const pending = pendingRun(automation.id, noteId);
  if (latest.id !== runId) return pending ?? latest;
  // It may still go further than it has told.
  if (pending && latest.status === 'running') return pending;
  return enqueueRun(automation, noteId, 'retry', carriedFromRun(latest));
}

/** Does everything anew. */
export const resendAutomation = async (automationId: string, noteId: string): Promise<AutomationRun> =>
  enqueueRun(requireAutomation(automationId), noteId, 'retry');
