import { settleWithTimeout } from '#main/foundation/time-limit.ts';

/** What takes longer than this while a recording ends is left behind, and ends by itself or never. */
export const RECOVERY_STEP_TIMEOUT_MS = 5_000;
/** When Orvo quits: with the recording's own end it has to fit into the time that clean-ups get. */
export const LIVE_ENDINGS_TIMEOUT_MS = 2_000;

/**
 * When a step that was left behind means that Orvo has to be started anew.
 * - "on_timeout": at once; the recogniser's library hangs.
 * - "on_timeout_or_rejection": when it takes too long, and for good when it then fails.
 */
export type RestartPolicy = 'never' | 'on_timeout' | 'on_timeout_or_rejection';

/** A step that still runs: the recording isn't over before it has ended. */
export interface RecoveryBlocker {
  readonly operation: Promise<unknown>;
  readonly restartPolicy: RestartPolicy;
}

const timedOut = (label: string) => `${label} timed out after ${RECOVERY_STEP_TIMEOUT_MS}ms`;

/** Fails when the step takes too long, and leaves it to the forced clean-up that then follows. */
export async function waitForStopStep<T>(
  blockers: RecoveryBlocker[],
  label: string,
  operation: Promise<T>,
  restartPolicy: RestartPolicy = 'never',
): Promise<T> {
  if ((await settleWithTimeout(operation, RECOVERY_STEP_TIMEOUT_MS)) === 'settled') return operation;
  blockers.push({ operation, restartPolicy });
  throw new Error(timedOut(label));
}

/** Undefined when the step failed or takes too long. */
export async function waitForOptionalStopStep<T>(
  label: string,
  operation: Promise<T>,
): Promise<T | undefined> {
  if ((await waitForRecoveryStep(label, operation)) === 'settled') return operation;
  return undefined;
}

export async function waitForRecoveryStep(
  label: string,
  operation: Promise<unknown>,
): Promise<'settled' | 'failed' | 'timed-out'> {
  let hasFailed = false;
  const settled = operation.catch((error) => {
    hasFailed = true;
    console.error(`[Orchestrator] ${label} failed:`, error);
  });
  if ((await settleWithTimeout(settled, RECOVERY_STEP_TIMEOUT_MS)) === 'timed-out') {
    console.error(`[Orchestrator] ${timedOut(label)}`);
    return 'timed-out';
  }
  return hasFailed ? 'failed' : 'settled';
}
