import { useQuery } from '@tanstack/react-query';
import { useEffect, useMemo, useSyncExternalStore } from 'react';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { accountRead, changeAnswer } from '#renderer/foundation/reads/reads.ts';
import type { ChatContextConfig, ChatSession } from '#shared/chat/session.ts';
import { type ChatSourceScope, chatSourceScopeKey, getChatSourceScope } from '#shared/chat/source-scope.ts';
import { accountKey, forgetConversation } from './conversations.ts';
import { emptyDraft, moveDraft, readDraft } from './drafts.ts';

/** What the chats of a screen are about. Without any of these: all of the user's own notes. */
export interface ChatScope {
  workspaceId?: string | undefined;
  sourceScope?: ChatSourceScope | undefined;
  /** A personal note: its latest chat is opened, and a new chat is about it. The others are listed, too. */
  contextNoteId?: string | undefined;
  /** A note of a team space, which has chats of its own. */
  teamNoteId?: string | undefined;
}

type ChatMode = 'general' | 'wiki';

/** Null for a new chat, which has none until its first question. */
interface Choice {
  sessionId: string | null;
  mode: ChatMode;
}

/** What was looked at last, by account and scope: who comes back finds it again. */
const choices = new Map<string, Choice>();
const listeners = new Set<() => void>();

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

function choose(key: string, choice: Choice): void {
  choices.set(key, choice);
  for (const listener of listeners) listener();
}

/** Has the page of the account's chats begin with a new question to the wiki. */
export function beginWikiChat(accountId: AccountId): void {
  choose(keyOf(accountId, {}), { sessionId: null, mode: 'wiki' });
}

const keyOf = (accountId: AccountId, { workspaceId, sourceScope, contextNoteId, teamNoteId }: ChatScope) =>
  accountKey(accountId, workspaceId, chatSourceScopeKey(sourceScope), contextNoteId, teamNoteId);

const sessionsRead = (accountId: AccountId, { workspaceId, teamNoteId }: ChatScope) =>
  accountRead(accountId, {
    key: ['chats', teamNoteId ?? null, workspaceId ?? null],
    tables: ['chat_sessions'],
    read: ({ chat }) => chat.getSessions(teamNoteId ?? null, workspaceId),
  });

/** The chats of a scope, the one that is shown, and what a new one gets. */
export function useChatList(scope: ChatScope) {
  const accountId = useAccountId();
  const { workspaceId, sourceScope, contextNoteId, teamNoteId } = scope;
  const scopeKey = chatSourceScopeKey(sourceScope);
  const key = keyOf(accountId, scope);
  const read = sessionsRead(accountId, scope);
  const { data, isError, refetch } = useQuery(read);
  const sessions = useMemo(
    () => (data ?? []).filter(({ context_config }) => scopeKeyOf(context_config) === scopeKey),
    [data, scopeKey],
  );
  const choice = useSyncExternalStore(subscribe, () => choices.get(key));
  const isScoped = workspaceId !== undefined || sourceScope !== undefined;

  const latest = sessions.find(({ note_id }) => !contextNoteId || note_id === contextNoteId);
  const firstId = (!isScoped && latest?.id) || null;
  const isKnown = data !== undefined;
  useEffect(() => {
    if (isKnown && !choices.has(key)) choose(key, { sessionId: firstId, mode: 'general' });
  }, [isKnown, key, firstId]);

  const currentSessionId = choice?.sessionId ?? null;
  const isGone = isKnown && currentSessionId !== null && !sessions.some(({ id }) => id === currentSessionId);
  useEffect(() => {
    if (isGone) choose(key, { sessionId: null, mode: 'general' });
  }, [isGone, key]);

  const newDraftKey = accountKey(accountId, 'new', key);
  const draftKeyOf = (id: string | null) => (id === null ? newDraftKey : accountKey(accountId, id));
  return {
    accountId,
    sessions,
    hasLoadedSessions: isKnown || isError,
    hasListFailed: isError,
    readListAgain: () => void refetch(),
    currentSessionId,
    /** Of a new chat; that of another one stands in its configuration. */
    newChatMode: choice?.mode ?? 'general',
    draftKey: draftKeyOf(currentSessionId),
    draftKeyOf,
    selectSession: (sessionId: string) => choose(key, { sessionId, mode: 'general' }),
    startNewChat: (mode: ChatMode = 'general') => choose(key, { sessionId: null, mode }),
    /** Makes the chat for a first question, with what is being written for it. */
    async createSession(title: string, isWiki: boolean): Promise<ChatSession> {
      const config: ChatContextConfig = {
        availableContexts: [],
        ...(isWiki && { mode: 'wiki' }),
        ...(workspaceId && { workspaceId }),
        ...(sourceScope && { sourceScope }),
      };
      const noteId = teamNoteId ?? (isWiki ? undefined : contextNoteId) ?? null;
      const session = await getAccountDataApi(accountId).chat.createSession(noteId, title, config);
      changeAnswer(read, (held) => [session, ...held.filter(({ id }) => id !== session.id)]);
      moveDraft(newDraftKey, draftKeyOf(session.id));
      // The user may look at another chat by now.
      if (choices.get(key)?.sessionId === null) choose(key, { sessionId: session.id, mode: 'general' });
      return session;
    },
    async deleteSession(sessionId: string): Promise<void> {
      await getAccountDataApi(accountId).chat.deleteSession(sessionId);
      forgetConversation(accountId, sessionId);
      emptyDraft(draftKeyOf(sessionId), readDraft(draftKeyOf(sessionId)));
      changeAnswer(read, (held) => held.filter(({ id }) => id !== sessionId));
    },
  };
}

/** Undefined for a chat whose configuration can't be understood: it belongs to no scope. */
function scopeKeyOf(configuration: string): string | undefined {
  try {
    return chatSourceScopeKey(getChatSourceScope(configuration));
  } catch {
    return undefined;
  }
}
