import { isDeepStrictEqual } from 'node:util';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import type { Automation, AutomationRun, RunSource } from '#shared/automations/runs.ts';
import { RunHalted } from '../program/workers.ts';
import { findAutomation } from '../store/automations.ts';
import { ownerId } from '../store/owner.ts';
import { type CarriedRun, runKey } from '../store/runs.ts';
import { executeRun } from './execute-run.ts';

interface PendingRun {
  readonly accountId: string | null;
  readonly noteId: string;
  automation: Automation;
  /** It has begun, or the user tries just these steps. Else it runs the automation as that is saved when its turn comes. */
  isFixed: boolean;
  /** Ends it, or keeps it from starting. */
  readonly life: AbortController;
  /** The user has asked for it, or waits for it since. */
  isWanted: boolean;
  readonly finished: Promise<AutomationRun>;
}

/** All runs on finished notes, of all accounts: one after the other. */
let last: Promise<unknown> = Promise.resolve();
const pending = new Set<PendingRun>();

const pendingRuns = (automationId: string, noteId: string) => {
  const key = runKey(automationId, noteId);
  return [...pending].filter((run) => runKey(run.automation.id, run.noteId) === key);
};

export const pendingRun = (automationId: string, noteId: string): Promise<AutomationRun> | undefined =>
  pendingRuns(automationId, noteId)[0]?.finished;

const currentOf = ({ automation, isFixed }: PendingRun): Automation =>
  (!isFixed && findAutomation(automation.id)) || automation;

function fix(run: PendingRun): void {
  run.automation = currentOf(run);
  run.isFixed = true;
}

/** Answers the finished run. Whoever asks for one that waits already gets that one. */
export async function enqueueRun(
  automation: Automation,
  noteId: string,
  source: RunSource,
  carried?: CarriedRun,
): Promise<AutomationRun> {
  if (automation.trigger === 'recording.live') {
    throw new Error('A while-recording automation runs only while recording');
  }
  const isWanted = source !== 'auto';
  const isTry = source === 'test';
  const same = pendingRuns(automation.id, noteId).find((run) =>
    isDeepStrictEqual(currentOf(run).program, automation.program),
  );
  if (same) {
    same.isWanted ||= isWanted;
    if (isTry) fix(same);
    return same.finished;
  }

  const context = getAccountOperationContext();
  const inAccount = context?.runBackground ?? (<T>(work: () => T | Promise<T>) => Promise.resolve(work()));
  const life = new AbortController();
  const { signal } = life;
  const cancelled = Promise.withResolvers<never>();
  const cancel = () => cancelled.reject(signal.reason);
  signal.addEventListener('abort', cancel);
  const turn = last.then(() => {
    signal.throwIfAborted();
    context?.leaving?.throwIfAborted();
    // From now on it ends by itself, and tells how far it got.
    signal.removeEventListener('abort', cancel);
    return inAccount(() => {
      if (!run.isWanted && !isStillDue(automation)) return withoutRun(automation, noteId);
      fix(run);
      const isAsked = () => run.isWanted;
      return executeRun({ automation: run.automation, noteId, source, carried, isWanted: isAsked, signal });
    });
  });
  const finished = Promise.race([turn, cancelled.promise]);
  const run: PendingRun = {
    accountId: ownerId(),
    noteId,
    automation,
    isFixed: isTry,
    life,
    isWanted,
    finished,
  };
  pending.add(run);
  const settled = () => void pending.delete(run);
  finished.then(settled, settled);
  last = turn.then(settled, settled);
  return finished;
}

/** The user may have turned it off, deleted it or given it other notes while it waited. */
function isStillDue({ id, trigger, scope }: Automation): boolean {
  const saved = findAutomation(id);
  return Boolean(saved?.enabled && saved.trigger === trigger && isDeepStrictEqual(saved.scope, scope));
}

/** As if its first filter had stopped it: nothing is stored, and the next event for the note runs it. */
function withoutRun({ id, name, accountId, program }: Automation, noteId: string): AutomationRun {
  const now = new Date().toISOString();
  return {
    id: '',
    automationId: id,
    automationName: name,
    accountId,
    noteId,
    noteTitle: '',
    source: 'auto',
    status: 'success',
    startedAt: now,
    finishedAt: now,
    results: [],
    program,
    sentNothing: true,
  };
}

/** Of one account, or all. What runs ends as interrupted; what waits never starts. */
export async function endRuns(accountId?: string): Promise<void> {
  const ended = [...pending].filter((run) => accountId === undefined || run.accountId === accountId);
  for (const { life } of ended) life.abort(new RunHalted('The account is being left'));
  await Promise.allSettled(ended.map(({ finished }) => finished));
}
