import { setTimeout as sleep } from 'node:timers/promises';
import { hasCode } from '#shared/coded-error.ts';
import { runAccountBackgroundOperation } from './operation-context.ts';

/** A full disk is looked at again this often. */
const RETRY_MS = 2000;

/**
 * For what can't be made again and could not be saved: tries until it can be, as long as the account is open. Answers
 * whether it was saved.
 */
export async function saveLater(what: string, save: () => Promise<unknown>): Promise<boolean> {
  let told = '';
  for (;;) {
    await sleep(RETRY_MS, undefined, { ref: false });
    try {
      await runAccountBackgroundOperation(save);
      console.log(`[Database] ${what} could be saved after all`);
      return true;
    } catch (error) {
      if (hasCode(error, 'account_store_unavailable')) return false;
      const { message } = error as Error;
      if (message !== told) console.error(`[Database] ${what} still can't be saved:`, message);
      told = message;
    }
  }
}
