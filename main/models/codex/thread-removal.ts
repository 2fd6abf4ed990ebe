import { settleWithTimeout } from '#main/foundation/time-limit.ts';
import { THREAD_REMOVAL_TIMEOUT_MS } from '../constants.ts';
import { getCodexServer } from './app-server.ts';
import { removeThreadFiles } from './home.ts';
import { isCodexEnabled } from './status.ts';

/**
 * Codex keeps of each conversation all that was said in it, in a file and in databases of its own. Never fails: a Codex that
 * can't be asked any more leaves at least the file to Orvo.
 */
export async function deleteCodexThreads(threadIds: readonly string[]): Promise<void> {
  if (threadIds.length === 0) return;
  if (isCodexEnabled()) {
    const deletion = getCodexServer()
      .deleteThreads(threadIds)
      .catch((error) => console.warn('[codex] Conversations could not be forgotten:', error));
    await settleWithTimeout(deletion, THREAD_REMOVAL_TIMEOUT_MS);
  }
  await removeThreadFiles(threadIds);
}
