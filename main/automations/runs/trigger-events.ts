import { safeBroadcast } from '#bridge/server/events.ts';
import { classifyAnalyticsError } from '#shared/analytics-error.ts';
import type { AutomationTrigger } from '#shared/automations/program.ts';
import { type Automation, type AutomationRun, needsConnection } from '#shared/automations/runs.ts';
import { FAILING_ASK_AFTER, FAILING_OFF_AFTER } from '../constants.ts';
import { readNote } from '../notes/note-material.ts';
import { wasNotSent } from '../services/failures.ts';
import { findAutomation, listAutomations, turnOffAutomation } from '../store/automations.ts';
import { automationsCovering } from '../store/covered-notes.ts';
import { type DueRun, forgetDue, missedRun, rememberDue } from '../store/due-runs.ts';
import { ownerId } from '../store/owner.ts';
import { forgetSent, rememberSent, runKey, saveRun, sentKeys, storedRuns } from '../store/runs.ts';
import { enqueueRun, pendingRun } from './run-queue.ts';

/**
 * Something happened to a note of the running account. Each automation runs by itself once for a note; after that the user
 * is asked. Settles when the runs are queued.
 */
export async function emitAutomationEvent(trigger: AutomationTrigger, noteId: string): Promise<void> {
  const waiting = listAutomations().filter((one) => one.enabled && one.trigger === trigger);
  if (waiting.length === 0) return;
  const note = await readNote(noteId);
  if (!note) return;
  const covering = await automationsCovering(waiting, note);

  // From here on without a pause: a second event for the note would else run them twice.
  const accountId = ownerId();
  const sent = new Set(sentKeys());
  const due: Automation[] = [];
  for (const automation of covering) {
    const { id: automationId, name: automationName } = automation;
    if (!sent.has(runKey(automationId, noteId))) due.push(automation);
    else if (!pendingRun(automationId, noteId)) {
      safeBroadcast('automations:resendOffer', { automationId, automationName, noteId, accountId });
    }
  }
  rememberSent(due.map(({ id }) => runKey(id, noteId)));
  const since = new Date().toISOString();
  const owed = due.map(({ id }) => ({
    automationId: id,
    accountId,
    noteId,
    noteTitle: note.title ?? '',
    since,
  }));
  if (owed.length > 0) rememberDue(owed);
  for (const [place, automation] of due.entries()) {
    const own = owed[place] as DueRun;
    enqueueRun(automation, noteId, 'auto')
      .then(
        (run) => followUp(automation, run),
        (error) => {
          console.error('[Automations] Run could not start:', error);
          saveRun(missedRun(own, automation));
        },
      )
      .catch((error) => console.error('[Automations] What follows a run failed:', error))
      .finally(() => forgetDue(own));
  }
}

function followUp(automation: Automation, run: AutomationRun): void {
  if (run.sentNothing) forgetSent(runKey(automation.id, run.noteId));
  if (run.status === 'failed' && isItsOwnFault(run)) checkFailing(automation.id);
}

/**
 * A service that has to be connected or takes no more for the moment, a lost network and a spent allowance are no faults of
 * the automation: after a night without a network it would be turned off.
 */
function isItsOwnFault(run: AutomationRun): boolean {
  const isElsewhere = (error: string) =>
    ['network', 'rate_limit'].includes(classifyAnalyticsError(error)) || wasNotSent(new Error(error));
  const errors = [run.error, ...run.results.map(({ error }) => error)];
  return !needsConnection(run) && !errors.some((error) => error && isElsewhere(error));
}

/** Failed runs in a row since the automation was last changed. */
function failingStreak({ id, updatedAt }: Automation): number {
  let streak = 0;
  for (const run of storedRuns()) {
    if (run.automationId !== id || run.source === 'test') continue;
    if (run.startedAt < updatedAt || run.status !== 'failed') break;
    if (isItsOwnFault(run)) streak++;
  }
  return streak;
}

function checkFailing(automationId: string): void {
  // As it is now: the run may have failed on what was mended since.
  const automation = findAutomation(automationId);
  if (!automation?.enabled) return;
  const streak = failingStreak(automation);
  // A retry that fails counts as well, and may have carried the streak past the limit.
  const turnedOff = streak >= FAILING_OFF_AFTER;
  if (turnedOff) turnOffAutomation(automationId, true);
  else if (streak !== FAILING_ASK_AFTER) return;
  const { name: automationName, accountId } = automation;
  safeBroadcast('automations:failing', { automationId, automationName, turnedOff, accountId });
}
