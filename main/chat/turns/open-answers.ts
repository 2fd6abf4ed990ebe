import { activeRowSql } from '#main/database/access-filters.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { readFirst, sql } from '#main/database/store/sql.ts';
import { onStoreChange } from '#main/database/store/store-changes.ts';
import { captureDataStore } from '#main/database/store/swappable-data-store.ts';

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
  const store = captureDataStore();
  // Another device may delete the chat, and nobody can say yes any more.
  const unwatch = onStoreChange((change) => {
    if (change.accountId !== accountId || !change.tables.includes('chat_sessions')) return;
    readFirst(store, sql`SELECT 1 FROM chat_sessions WHERE id = ${sessionId} AND ${activeRowSql()}`).then(
      (found) => found ?? end.abort(),
      // The account has closed meanwhile, which ends it as well.
      () => {},
    );
  });
  end.signal.addEventListener('abort', () => {
    unwatch();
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
