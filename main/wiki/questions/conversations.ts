import { type NamespaceOptions, settingsStorage } from '#main/foundation/settings/store.ts';
import { deleteCodexThreads } from '#main/models/codex/thread-removal.ts';

/**
 * The conversations with the wikis' agents. Each knows the pages as they were when it read them, so it lasts until they
 * change, at most until the program ends.
 */

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    wikiThreads: { begun: string[] };
  }
}

/** What Codex still keeps of them. */
export const WIKI_THREADS: NamespaceOptions<'wikiThreads'> = {
  name: 'wikiThreads',
  isCoreOnly: true,
  defaults: { begun: [] },
};

interface Conversation {
  readonly accountId: string | null;
  readonly threadId: string;
  /** What was said in it, where somebody else keeps that and may take some of it back. */
  readonly history: string;
}

/** By the chat, or by the account for the questions of its wiki page. */
const conversations = new Map<string, Conversation>();

/** How often the pages have changed. */
const changes = new Map<string | null, number>();
const changesOf = (accountId: string | null) => changes.get(accountId) ?? 0;

/** For one question: the thread to go on with, and what becomes of the one that has answered. */
export function openConversation(key: string, accountId: string | null, history = '') {
  const before = changesOf(accountId);
  const known = conversations.get(key);
  return {
    threadId: known?.history === history ? known.threadId : undefined,
    /** The next question goes on from here. */
    async keep(threadId: string, newHistory = ''): Promise<void> {
      const replaced = conversations.get(key);
      const isCurrent = changesOf(accountId) === before;
      if (isCurrent) conversations.set(key, { accountId, threadId, history: newHistory });
      if (!isCurrent) await forgetThreads([threadId]);
      else if (replaced && replaced.threadId !== threadId) await forgetThreads([replaced.threadId]);
    },
  };
}

/** The next questions begin anew, since the pages have changed. A turn that runs goes on. */
export function forgetConversations(accountId: string | null): void {
  changes.set(accountId, changesOf(accountId) + 1);
  const old = [...conversations].filter(([, conversation]) => conversation.accountId === accountId);
  for (const [key] of old) conversations.delete(key);
  void forgetThreads(old.map(([, { threadId }]) => threadId));
}

/** Those of this run of the program. */
const ownThreads = new Set<string>();

const storedThreads = () => settingsStorage.get('wikiThreads', 'begun');

/** Before anything is said in it: Codex keeps all of that, and whatever ends the program, it has to be forgotten. */
export function noteThread(threadId: string): void {
  ownThreads.add(threadId);
  const stored = storedThreads();
  if (!stored.includes(threadId)) settingsStorage.set('wikiThreads', 'begun', [...stored, threadId]);
}

export async function forgetThreads(threadIds: readonly string[]): Promise<void> {
  if (threadIds.length === 0) return;
  await deleteCodexThreads(threadIds);
  const left = storedThreads().filter((id) => !threadIds.includes(id));
  settingsStorage.set('wikiThreads', 'begun', left);
}

/** What the last run of the program has left. */
export const forgetLeftThreads = () => forgetThreads(storedThreads().filter((id) => !ownThreads.has(id)));
