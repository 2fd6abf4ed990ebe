/*
 * Lays out the chat page and gives its parts one shared chat state through `GlobalChatProvider`.
 * The width of the container, not of the window, decides whether recent chats stand at the side or
 * a header stands above the chat. `Pane` creates the ref of the composer's field through
 * `useNewChatKeys` and hands it to the pane, so that the shortcut and a change of session can both
 * reach the field.
 */
import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useKeyboardShortcut } from '#renderer/foundation/keyboard/use-keyboard-shortcut.ts';
import { ChatHeader } from './chat-header.tsx';
import { ChatPane, EmptyChat } from './chat-pane.tsx';
import { useFocusOn } from './composer/composer.tsx';
import { RecentChats } from './recent-chats.tsx';
import type { ChatScope } from './state/chat-list.ts';
import { GlobalChatProvider, useGlobalChat } from './state/global-chat.tsx';

/** The page of the main window on which one asks all notes, those of a workspace, or some. */
export function GlobalChatView(scope: Pick<ChatScope, 'workspaceId' | 'sourceScope'>) {
  // The header and the pane are components of their own because `useGlobalChat` has to be called
  // below the provider.
  return (
    <GlobalChatProvider {...scope}>
      <div className="@container flex h-full min-h-0">
        <aside className="@3xl:block hidden w-60 shrink-0 border-r">
          <RecentChats />
        </aside>
        <div className="flex min-w-0 flex-1 flex-col">
          <div className="@3xl:hidden">
            <Header />
          </div>
          <Pane />
        </div>
      </div>
    </GlobalChatProvider>
  );
}

function Header() {
  const { startNewChat } = useGlobalChat();
  // The wrapper keeps arguments of the callback, such as a click event, from reaching
  // `startNewChat`.
  return <ChatHeader onNewChat={() => startNewChat()} />;
}

function Pane() {
  const { t } = useTranslation('chat');
  const { isWiki, currentSessionId } = useGlobalChat();
  const field = useNewChatKeys();
  useFocusOn(currentSessionId, field);
  return (
    <ChatPane
      fieldRef={field}
      placeholder={t(isWiki ? 'wikiPlaceholder' : 'placeholder')}
      empty={
        <EmptyChat
          title={t(isWiki ? 'wikiEmptyTitle' : 'emptyTitle')}
          description={t(isWiki ? 'wikiEmptyDescription' : 'emptyDescription')}
        />
      }
    />
  );
}

/** Begins a new chat from anywhere in the window. Answers what the composer's field is to be given. */
export function useNewChatKeys() {
  // Whoever calls this hook must be below the provider as well.
  const { startNewChat } = useGlobalChat();
  const field = useRef<HTMLTextAreaElement>(null);
  const begin = () => {
    startNewChat();
    // Does nothing as long as the ref hasn't been given to a mounted field.
    field.current?.focus();
  };
  useKeyboardShortcut([{ key: 'o', shiftKey: true, handler: begin }], false);
  return field;
}
