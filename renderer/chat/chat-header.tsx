/*
 * Draws the top bar of the chat with its title, a button for a new chat and, once there are
 * sessions, a list of recent ones. The list opens by hover or click, and choosing a row closes it.
 * Sessions come from the global chat state, while starting a new chat is left to the caller.
 */
import { History, SquarePen } from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { TooltipWithShortcut } from '#renderer/foundation/keyboard/tooltip-with-shortcut.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '#renderer/kit/popover.tsx';
import { ToolButton } from '#renderer/kit/tool-button.tsx';
import { ChatRows } from './chat-rows.tsx';
import { useGlobalChat } from './state/global-chat.tsx';

export const NEW_CHAT_KEYS = ['cmd', 'shift', 'O'];
/** The pointer may leave the list for so long on its way to it. */
const CLOSE_DELAY_MS = 150;

/** The title of the chat that is shown, and the ways to the others. */
export function ChatHeader({ onNewChat }: { onNewChat: () => void }) {
  const { t } = useTranslation('chat');
  const { session, sessions } = useGlobalChat();
  return (
    <header className="flex h-10 shrink-0 items-center gap-0.5 px-3">
      <h2 className="min-w-0 flex-1 truncate font-medium text-sm">{session?.title || t('newChat')}</h2>
      {sessions.length > 0 && <SessionList />}
      <TooltipWithShortcut text={t('newChat')} keys={NEW_CHAT_KEYS}>
        <ToolButton label={t('newChat')} title="" onClick={onNewChat}>
          <SquarePen aria-hidden />
        </ToolButton>
      </TooltipWithShortcut>
    </header>
  );
}

/** Opens under the pointer, or by a click. */
function SessionList() {
  const { t } = useTranslation('chat');
  const [isOpen, setOpen] = useState(false);
  // Kept in a ref so that the handlers of later renders can still clear a timer that an earlier
  // one has set.
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Button and list share these handlers. Leaving the button starts the timer, and reaching the
  // list within 150 ms clears it. Without that the list would close under the pointer.
  const hover = {
    onPointerEnter() {
      clearTimeout(timer.current);
      setOpen(true);
    },
    onPointerLeave() {
      timer.current = setTimeout(() => setOpen(false), CLOSE_DELAY_MS);
    },
  };
  // Focus is kept from moving into the list when it opens, since a mere hover must not take it
  // from where the user is typing.
  return (
    <Popover open={isOpen} onOpenChange={setOpen}>
      <PopoverTrigger asChild {...hover}>
        <ToolButton label={t('recentChats')} title="">
          <History aria-hidden />
        </ToolButton>
      </PopoverTrigger>
      <PopoverContent
        align="end"
        className="max-h-80 p-1"
        onOpenAutoFocus={(event) => event.preventDefault()}
        {...hover}
      >
        <ChatRows onSelect={() => setOpen(false)} />
      </PopoverContent>
    </Popover>
  );
}
