/*
 * Lists the chats of the surrounding provider below the buttons that start a new one. Both buttons
 * call the same startNewChat, with or without the wiki mode, and the provider's scope decides
 * whether the wiki is offered at all.
 */
import { Library, MessageSquarePlus } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { availableFeatures } from '#renderer/foundation/settings/available-features.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { ChatRows } from './chat-rows.tsx';
import { useGlobalChat } from './state/global-chat.tsx';

/** The chats around it, and two ways to a new one. */
export function RecentChats() {
  const { t } = useTranslation('chat');
  const { hasLoadedSessions, startNewChat, workspaceId, sourceScope } = useGlobalChat();
  // The wiki is made of all of the user's own notes.
  const hasWiki = availableFeatures.wiki && workspaceId === undefined && sourceScope === undefined;
  // The click handlers wrap startNewChat, or the click event would arrive as its mode. The wiki
  // button waits for the list; in useChatList a failed read counts as loaded too, so an error
  // doesn't block it for good.
  return (
    <div className="flex h-full min-h-0 flex-col gap-2 p-2">
      <Button variant="outline" className="w-full" onClick={() => startNewChat()}>
        <MessageSquarePlus aria-hidden />
        {t('newChat')}
      </Button>
      {hasWiki && (
        <Button
          variant="outline"
          className="w-full"
          disabled={!hasLoadedSessions}
          onClick={() => startNewChat('wiki')}
        >
          {hasLoadedSessions ? <Library aria-hidden /> : <Spinner />}
          {t('askWiki')}
        </Button>
      )}
      <div className="min-h-0 flex-1 overflow-y-auto">
        <ChatRows />
      </div>
    </div>
  );
}
