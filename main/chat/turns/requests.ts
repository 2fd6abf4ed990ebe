import type { ChatStreamResult } from '#bridge/contract/chat.ts';
import {
  getAccountOperationContext,
  runAccountBackgroundOperation,
} from '#main/database/operation-context.ts';
import { failureAnswer } from '#shared/coded-error.ts';

/** The answers that are being written, or wait for their turn. */

type Turn = (signal: AbortSignal) => Promise<void>;

interface ActiveRequest {
  readonly accountId: string | null;
  readonly sessionId: string;
  readonly abortController: AbortController;
  /** Settles when the turn has ended, and with it the last write. It never fails. */
  readonly completion: Promise<void>;
}

/** By the id that the window has made up. */
const activeRequests = new Map<string, ActiveRequest>();
/** What each chat waits for last. */
const lastTurns = new Map<string, Promise<void>>();

const accountId = () => getAccountOperationContext()?.accountId ?? null;

/** Answers at once; the turn runs in the account of the caller, whatever is on screen then. */
export function startRequest(
  requestId: string,
  sessionId: string,
  { run, onFailure }: { run: Turn; onFailure(error: unknown): void },
): ChatStreamResult {
  if (activeRequests.has(requestId)) return failureAnswer('chat_request_active');
  const abortController = new AbortController();
  const { signal } = abortController;
  const completion = runAccountBackgroundOperation(() => inChatOrder(sessionId, () => run(signal)))
    .catch((error) => {
      console.error('[Chat] Background stream failed:', error);
      onFailure(error);
    })
    .finally(() => activeRequests.delete(requestId));
  activeRequests.set(requestId, { accountId: accountId(), sessionId, abortController, completion });
  return { success: true };
}

/** The turns of one chat run one after the other, however they end. */
async function inChatOrder(sessionId: string, run: () => Promise<void>): Promise<void> {
  const before = lastTurns.get(sessionId) ?? Promise.resolve();
  const turn = before.then(run);
  const settled = turn.catch(() => {});
  lastTurns.set(sessionId, settled);
  try {
    await turn;
  } finally {
    if (lastTurns.get(sessionId) === settled) lastTurns.delete(sessionId);
  }
}

/** False where there is none in the account of the caller. */
export async function abortRequest(requestId: string): Promise<boolean> {
  const request = activeRequests.get(requestId);
  if (!request || request.accountId !== accountId()) return false;
  console.log(`[Chat] Aborting UI stream request ${requestId}`);
  await end([request]);
  return true;
}

/** What was written by then is stored when this has settled. */
export const abortRequestsOfSession = (sessionId: string) =>
  end([...activeRequests.values()].filter((request) => request.sessionId === sessionId));

export const abortRequestsOfAccount = (account: string | null) =>
  end([...activeRequests.values()].filter((request) => request.accountId === account));

export const abortAllRequests = () => end([...activeRequests.values()]);

async function end(requests: readonly ActiveRequest[]): Promise<void> {
  for (const { abortController } of requests) abortController.abort();
  await Promise.all(requests.map(({ completion }) => completion));
}
