import { getAccountOperationContext } from '#main/database/operation-context.ts';

/**
 * An answer that waits for the user's yes isn't over when its turn is: a page that a server has opened for it has to be there
 * still for the approved click.
 */

interface OpenAnswer {
  readonly accountId: string | null;
  readonly end: AbortController;
}

/** By their chats. */
const openAnswers = new Map<string, OpenAnswer>();

/** Aborts when the answer is over. `isContinued`: it is the one that has waited in this chat. */
export function openAnswer(sessionId: string, isContinued: boolean): AbortController {
  const waiting = openAnswers.get(sessionId);
  if (waiting && isContinued) return waiting.end;
  waiting?.end.abort();
  const accountId = getAccountOperationContext()?.accountId ?? null;
  const end = new AbortController();
  openAnswers.set(sessionId, { accountId, end });
  end.signal.addEventListener('abort', () => {
    if (openAnswers.get(sessionId)?.end === end) openAnswers.delete(sessionId);
  });
  return end;
}

export const endAnswerOfSession = (sessionId: string): void => openAnswers.get(sessionId)?.end.abort();

/** Of all accounts, unless one is named. */
export function endOpenAnswers(accountId?: string | null): void {
  for (const answer of [...openAnswers.values()]) {
    if (accountId === undefined || answer.accountId === accountId) answer.end.abort();
  }
}
