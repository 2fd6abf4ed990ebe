import { useSyncExternalStore } from 'react';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { Conversation } from './conversation.ts';

/** The chats that this window has read, the one that was opened last at the end. */
const conversations = new Map<string, Conversation>();
/** Of those that nobody looks at, so many needn't be read again. */
const KEPT = 10;

/** The chats that an answer is being written into. Another object with each change. */
let answering: ReadonlySet<string> = new Set();
const listeners = new Set<() => void>();

/** For whatever belongs to one account. */
export const accountKey = (accountId: AccountId, ...rest: readonly unknown[]) =>
  JSON.stringify([accountId === undefined ? 'selected' : { accountId }, ...rest]);

/** The same object for a chat, however many screens show it. */
export function openConversation(accountId: AccountId, sessionId: string): Conversation {
  const key = accountKey(accountId, sessionId);
  const conversation =
    conversations.get(key) ?? new Conversation(getAccountDataApi(accountId).chat, sessionId, tellActivity);
  conversations.delete(key);
  conversations.set(key, conversation);
  const idle = [...conversations].filter(([, { isInUse }]) => !isInUse);
  for (const [old] of idle.slice(0, -KEPT)) conversations.delete(old);
  return conversation;
}

export function forgetConversation(accountId: AccountId, sessionId: string): void {
  conversations.delete(accountKey(accountId, sessionId));
}

function tellActivity(): void {
  const busy = [...conversations.values()].filter(({ isAnswering }) => isAnswering);
  answering = new Set(busy.map(({ sessionId }) => sessionId));
  for (const listener of listeners) listener();
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export const useAnsweringSessions = (): ReadonlySet<string> =>
  useSyncExternalStore(subscribe, () => answering);
