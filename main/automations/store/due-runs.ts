import { randomUUID } from 'node:crypto';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { Automation, AutomationRun } from '#shared/automations/runs.ts';

/**
 * Runs that Orvo owes a note until they have ended. One that waits for its turn, or is at its first step, stands in no
 * history yet: whoever quits then would never hear that nothing was sent.
 */
export interface DueRun {
  readonly automationId: string;
  readonly accountId: string | null;
  readonly noteId: string;
  readonly noteTitle: string;
  readonly since: string;
}

const isSame = (one: DueRun, other: DueRun) =>
  one.automationId === other.automationId && one.noteId === other.noteId;

function store(change: (due: readonly DueRun[]) => DueRun[]): void {
  try {
    settingsStorage.set('automationsDue', 'due', change(settingsStorage.get('automationsDue', 'due')));
  } catch (error) {
    // The runs themselves go on.
    console.error('[Automations] What is due could not be stored:', error);
  }
}

export const rememberDue = (runs: readonly DueRun[]): void => store((due) => [...due, ...runs]);

export const forgetDue = (run: DueRun): void => store((due) => due.filter((one) => !isSame(one, run)));

export const forgetDueOf = (accountId: string): void =>
  store((due) => due.filter((one) => one.accountId !== accountId));

/** It says in the history that it didn't come about, and can be made up for there. */
export const missedRun = (
  { automationId, accountId, noteId, noteTitle, since }: DueRun,
  { name, program }: Automation,
): AutomationRun => ({
  id: randomUUID(),
  automationId,
  automationName: name,
  accountId,
  noteId,
  noteTitle,
  source: 'auto',
  status: 'interrupted',
  startedAt: since,
  finishedAt: new Date().toISOString(),
  results: [],
  program,
});

/** What the last session has left undone, as far as the history doesn't tell of it. The latest comes first. */
export function missedRuns(
  automations: readonly Automation[],
  runs: readonly AutomationRun[],
): AutomationRun[] {
  return settingsStorage
    .get('automationsDue', 'due')
    .flatMap((due) => {
      const automation = automations.find(({ id }) => id === due.automationId);
      const isTold = runs.some((run) => isSame({ ...due, ...run }, due) && run.startedAt >= due.since);
      return automation && !isTold ? [missedRun(due, automation)] : [];
    })
    .reverse();
}
