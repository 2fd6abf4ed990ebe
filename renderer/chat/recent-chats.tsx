import { Library, LoaderCircle, MessageSquarePlus, Trash2 } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { useConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { getChatContextMode } from '#shared/chat/source-scope.ts';
import { parseSqliteDatetime } from '#shared/texts/dates.ts';
import { formatRelative } from '#shared/texts/relative-time.ts';
import { type ChatSession, useGlobalChat } from './global-chat.ts';

/** The chats around it, and two ways to a new one. */
export function RecentChats() {
  const { t } = useTranslation('chat');
  const chat = useGlobalChat();
  const { confirm, confirmDialog } = useConfirmDialog();
  const remove = async ({ id }: ChatSession) => {
    const isWanted = await confirm({
      title: t('deleteConfirm'),
      description: t('deleteConfirmDescription'),
      confirmLabel: t('delete'),
      variant: 'destructive',
    });
    if (isWanted) void chat.deleteSession(id);
  };
  return (
    <div className="flex h-full min-h-0 flex-col gap-2 p-2">
      <Button className="w-full" onClick={chat.startNewChat}>
        <MessageSquarePlus aria-hidden />
        {t('newChat')}
      </Button>
      <Button
        variant="outline"
        className="w-full"
        disabled={!chat.hasLoadedSessions}
        onClick={chat.startNewWikiChat}
      >
        {chat.hasLoadedSessions ? <Library aria-hidden /> : <Spinner />}
        {t('askWiki')}
      </Button>
      <div className="min-h-0 flex-1 overflow-y-auto">
        {chat.sessions.length === 0 && (
          <p className="py-4 text-center text-muted-foreground text-sm">{t('noRecentChats')}</p>
        )}
        {chat.sessions.map((session) => (
          <SessionRow
            key={session.id}
            session={session}
            isCurrent={session.id === chat.currentSessionId}
            isStreaming={chat.streamingSessionIds.has(session.id)}
            onSelect={() => chat.selectSession(session.id)}
            onDelete={() => void remove(session)}
          />
        ))}
      </div>
      {confirmDialog}
    </div>
  );
}

function SessionRow({
  session,
  isCurrent,
  isStreaming,
  onSelect,
  onDelete,
}: {
  session: ChatSession;
  isCurrent: boolean;
  isStreaming: boolean;
  onSelect: () => void;
  onDelete: () => void;
}) {
  const { t, i18n } = useTranslation('chat');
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
          {isStreaming ? (
            <LoaderCircle role="status" aria-label={t('thinking')} className="size-3.5 animate-spin" />
          ) : (
            formatRelative(changedAt, { justNow: t('justNow'), locale: i18n.language })
          )}
        </span>
      </button>
      <Button
        variant="ghost"
        size="icon"
        aria-label={t('delete')}
        onClick={onDelete}
        className="absolute right-1 size-6 text-muted-foreground opacity-0 focus-visible:opacity-100 group-hover/row:opacity-100"
      >
        <Trash2 aria-hidden />
      </Button>
    </div>
  );
}
