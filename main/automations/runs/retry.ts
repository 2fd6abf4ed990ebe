import { setTimeout as sleep } from 'node:timers/promises';
import { stepReads, type ToolStep } from '#shared/automations/program.ts';
import { RETRY_DELAYS_MS } from '../constants.ts';
import { isPassingFailure, wasNotSent } from '../services/failures.ts';

/**
 * Calls a tool again when it failed for a moment. One that may have sent something is only called again when that surely
 * didn't get there: a call that took too long may have been heard all the same.
 */
export async function withRetry<T>(step: ToolStep, work: () => Promise<T>, signal?: AbortSignal): Promise<T> {
  const mayRepeat = stepReads(step) ? isPassingFailure : wasNotSent;
  for (const delayMs of RETRY_DELAYS_MS) {
    try {
      return await work();
    } catch (error) {
      if (!mayRepeat(error) || signal?.aborted) throw error;
      const { message } = error as Error;
      const seconds = delayMs / 1000;
      console.warn(`[Automations] A step failed for a moment, trying again in ${seconds}s:`, message);
      await sleep(delayMs, undefined, { signal });
    }
  }
  return work();
}
