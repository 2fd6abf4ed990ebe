import { isDeepStrictEqual } from 'node:util';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import type { Automation, AutomationRun, RunSource, StepResult } from '#shared/automations/runs.ts';
import { RunHalted } from '../program/workers.ts';
import { findAutomation } from '../store/automations.ts';
import { ownerId } from '../store/owner.ts';
import { runKey } from '../store/runs.ts';
import { executeRun } from './execute-run.ts';

interface PendingRun {
  readonly accountId: string | null;
  readonly automation: Automation;
  readonly key: string;
  /** Ends it, or keeps it from starting. */
  readonly life: AbortController;
  /** The user has asked for it, or waits for it since. */
  isWanted: boolean;
  readonly finished: Promise<AutomationRun>;
}

/** All runs on finished notes, of all accounts: one after the other. */
let last: Promise<unknown> = Promise.resolve();
const pending = new Set<PendingRun>();

export function pendingRun(automationId: string, noteId: string): Promise<AutomationRun> | undefined {
  const key = runKey(automationId, noteId);
  return [...pending].find((run) => run.key === key)?.finished;
}

/** Answers the finished run. Whoever asks for one that waits already gets that one. */
export async function enqueueRun(
  automation: Automation,
  noteId: string,
  source: RunSource,
  carried?: readonly StepResult[],
): Promise<AutomationRun> {
  if (automation.trigger === 'recording.live') {
    throw new Error('A while-recording automation runs only while recording');
  }
  const key = runKey(automation.id, noteId);
  const isWanted = source !== 'auto';
  const same = [...pending].find(
    (run) => run.key === key && isDeepStrictEqual(run.automation.program, automation.program),
  );
  if (same) {
    same.isWanted ||= isWanted;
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
      const request = { automation, noteId, source, carried, isWanted: () => run.isWanted, signal };
      // The user may have turned it off, or deleted it, while it waited.
      const isOff = !run.isWanted && !findAutomation(automation.id)?.enabled;
      return isOff ? withoutRun(automation, noteId) : executeRun(request);
    });
  });
  const finished = Promise.race([turn, cancelled.promise]);
  const run: PendingRun = { accountId: ownerId(), automation, key, life, isWanted, finished };
  pending.add(run);
  const settled = () => void pending.delete(run);
  finished.then(settled, settled);
  last = turn.then(settled, settled);
  return finished;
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
