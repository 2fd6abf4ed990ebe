import { useChat } from '@ai-sdk/react';
import { useEffect, useMemo, useSyncExternalStore } from 'react';
import { useStoreChangeRefetch } from '#renderer/foundation/reads/use-store-change-refetch.ts';
import type { Conversation } from './conversation.ts';
import { openConversation } from './conversations.ts';
import type { GlobalChat } from './global-chat.tsx';

/** Faster than this nobody reads, and every drawing takes time from what is typed meanwhile. */
const DRAWING_PAUSE_MS = 60;

export function useCurrentConversation({
  accountId,
  currentSessionId,
}: GlobalChat): Conversation | undefined {
  return useMemo(
    () => (currentSessionId === null ? undefined : openConversation(accountId, currentSessionId)),
    [accountId, currentSessionId],
  );
}

/** What a screen shows of a chat, as it is written and as others change it. */
export function useConversation(conversation: Conversation) {
  const state = useSyncExternalStore(conversation.subscribe, conversation.getState);
  const { messages, status } = useChat({
    chat: conversation.chat,
    experimental_throttle: DRAWING_PAUSE_MS,
  });
  useEffect(() => void conversation.refresh(), [conversation]);
  useStoreChangeRefetch(['chat_messages'], () => conversation.refresh());
  return { ...state, messages, isAnswering: status === 'submitted' || status === 'streaming' };
}
