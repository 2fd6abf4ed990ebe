import { createHash } from 'node:crypto';
import { activeRowSql } from '#main/database/access-filters.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { readAll, sql, valuesSql } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { type NamespaceOptions, settingsStorage } from '#main/foundation/settings/store.ts';
import { deleteCodexThreads } from '#main/models/codex/thread-removal.ts';
import type { ChatHistory } from '../sessions/messages.ts';

/**
 * Codex keeps a conversation itself, with all that it was told. A chat goes on in the same one only while that is exactly
 * what the chat holds: no other model has answered since, nothing was taken back, and no note has become unreadable.
 */

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    /** By the ids of the chats. */
    codexThreads: Record<string, unknown>;
  }
}

export const CODEX_THREADS: NamespaceOptions<'codexThreads'> = {
  name: 'codexThreads',
  isCoreOnly: true,
  defaults: {},
};

/** Values of earlier forms name no thread. */
const PREFIX = 'history-1:';

interface KnownThread {
  /** Empty for the signed-out device. */
  readonly accountId: string;
  /** What the thread has seen. */
  readonly history: string;
  readonly threadId: string;
}

function readThread(sessionId: string): KnownThread | undefined {
  const value = settingsStorage.get('codexThreads', sessionId);
  if (typeof value !== 'string' || !value.startsWith(PREFIX)) return undefined;
  const [accountId = '', history = '', threadId = ''] = value.slice(PREFIX.length).split(':');
  return { accountId, history, threadId };
}

const fingerprint = ({ messages, hiddenSourceIds }: ChatHistory) =>
  createHash('sha256')
    .update(JSON.stringify([messages, hiddenSourceIds]))
    .digest('hex');

/** Undefined where a new one has to begin. */
export function findCodexThread(sessionId: string, history: ChatHistory): string | undefined {
  const thread = readThread(sessionId);
  return thread?.history === fingerprint(history) ? thread.threadId : undefined;
}

/** `history` is what the thread has seen by now; null while something is being said in it, which may never come to an end. */
export function rememberCodexThread(sessionId: string, threadId: string, history: ChatHistory | null): void {
  const before = readThread(sessionId);
  if (before && before.threadId !== threadId) void deleteCodexThreads([before.threadId]);
  const accountId = getAccountOperationContext()?.accountId ?? '';
  const value = [accountId, history ? fingerprint(history) : '', threadId].join(':');
  settingsStorage.set('codexThreads', sessionId, PREFIX + value);
}

/** With what Codex has written down of them. */
export async function forgetCodexThreads(sessionIds: readonly string[]): Promise<void> {
  const threads = sessionIds.flatMap((sessionId) => readThread(sessionId) ?? []);
  for (const sessionId of sessionIds) settingsStorage.delete('codexThreads', sessionId);
  if (threads.length > 0) await deleteCodexThreads(threads.map(({ threadId }) => threadId));
}

const sessionsWithThread = (accountId: string) =>
  Object.keys(settingsStorage.getAll('codexThreads')).filter(
    (sessionId) => readThread(sessionId)?.accountId === accountId,
  );

export const forgetCodexThreadsOfAccount = (accountId: string) =>
  forgetCodexThreads(sessionsWithThread(accountId));

/** Of the running account, whose chats may have been deleted on another device. */
export async function forgetCodexThreadsOfDeletedChats(): Promise<void> {
  const sessionIds = sessionsWithThread(getAccountOperationContext()?.accountId ?? '');
  if (sessionIds.length === 0) return;
  const sessions = await readAll<{ id: string }>(
    getDataStore(),
    sql`SELECT id FROM chat_sessions WHERE id IN ${valuesSql(sessionIds)} AND ${activeRowSql()}`,
  );
  const left = new Set(sessions.map(({ id }) => id));
  await forgetCodexThreads(sessionIds.filter((id) => !left.has(id)));
}
