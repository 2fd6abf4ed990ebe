/*
 * Lists the chats of the global chat state as rows that open a chat or delete it. ChatRows joins
 * each session with two facts from elsewhere, whether it is the current one and whether it is
 * being answered, and ChatRow draws them. The rows keep the order in which the state holds the
 * sessions; nothing is sorted here.
 */
import { Library, LoaderCircle, Trash2 } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { useNow } from '#renderer/kit/use-now.ts';
import type { ChatSession } from '#shared/chat/session.ts';
import { getChatContextMode } from '#shared/chat/source-scope.ts';
import { parseSqliteDatetime } from '#shared/texts/dates.ts';
import { formatRelative } from '#shared/texts/relative-time.ts';
import { useAnsweringSessions } from './state/conversations.ts';
import { useGlobalChat } from './state/global-chat.tsx';
import { useDeleteChat } from './use-delete-chat.tsx';

/** The chats of the scope, the latest first. */
export function ChatRows({ onSelect }: { onSelect?: () => void }) {
  const { t } = useTranslation('chat');
  const chat = useGlobalChat();
  // Covers chats besides the current one, so a row can show its spinner while another chat is
  // open.
  const answering = useAnsweringSessions();
  // The hook gives the function and the dialog that belongs to it. The dialog stands once below
  // the list and serves all rows; without it in the output it could not appear.
  const [remove, dialog] = useDeleteChat();
  return (
    <>
      {chat.sessions.length === 0 && !chat.hasListFailed && (
        <p className="py-4 text-center text-muted-foreground text-sm">{t('noRecentChats')}</p>
      )}
      {chat.sessions.map((session) => (
        <ChatRow
          key={session.id}
          session={session}
          isCurrent={session.id === chat.currentSessionId}
          isAnswering={answering.has(session.id)}
          onSelect={() => {
            // The chat is selected first, so onSelect needs no id and runs after the selection was
            // asked for.
            chat.selectSession(session.id);
            onSelect?.();
          }}
          onDelete={() => void remove(session.id)}
        />
      ))}
      {dialog}
    </>
  );
}

/**
 * The delete button is a sibling of the row's button, as HTML allows no button inside another. It
 * lies over the time, which is hidden on hover to make room, and it also shows when the keyboard
 * reaches it.
 */
function ChatRow({
  session,
  isCurrent,
  isAnswering,
  onSelect,
  onDelete,
}: {
  session: ChatSession;
  isCurrent: boolean;
  isAnswering: boolean;
  onSelect: () => void;
  onDelete: () => void;
}) {
  const { t, i18n } = useTranslation('chat');
  const now = useNow();
  // The relative time is counted from this value to the hook's now, so the label moves on when the
  // hook gives a new now, even if the session is unchanged.
  const changedAt = parseSqliteDatetime(session.updated_at).getTime();
  return (
    <div
      className={cn(
        'group/row relative flex h-8 items-center rounded-md hover:bg-sidebar-accent/60',
        isCurrent && 'bg-sidebar-accent',
      )}
    >
      <button
        type="button"
        aria-current={isCurrent || undefined}
        onClick={onSelect}
        className="flex h-full min-w-0 flex-1 items-center gap-2 rounded-md px-2 text-left text-sm outline-none focus-visible:ring-2 focus-visible:ring-ring"
      >
        {getChatContextMode(session.context_config) === 'wiki' && (
          <Library
            role="img"
            aria-label={t('wikiChat')}
            className="size-4 shrink-0 text-muted-foreground"
            strokeWidth={1.75}
          />
        )}
        <span className="min-w-0 flex-1 truncate">{session.title || t('newChat')}</span>
        <span className="shrink-0 text-muted-foreground text-xs group-hover/row:invisible">
          {isAnswering ? (
            <LoaderCircle role="status" aria-label={t('thinking')} className="size-3.5 animate-spin" />
          ) : (
            formatRelative(changedAt, { justNow: t('justNow'), locale: i18n.language, now })
          )}
        </span>
      </button>
      <Button
        variant="ghost"
        size="icon"
        aria-label={`${t('delete')}: ${session.title || t('newChat')}`}
        onClick={onDelete}
        className="absolute right-1 size-6 text-muted-foreground opacity-0 focus-visible:opacity-100 group-hover/row:opacity-100"
      >
        <Trash2 aria-hidden />
      </Button>
    </div>
  );
}
