/*
 * Draws the sidebar row with its badge and the popover beside it, which holds either the list or
 * one whole notice. Announcements and invitations come from their own hooks, and this component
 * adds what is open and which notice is shown. Choosing a notice marks it as read and swaps the
 * list for its view; going back or closing returns to the list. Other code can open the popover by
 * leaving a wish, which is taken up here.
 */
import { Bell, Check } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '#renderer/kit/popover.tsx';
import { SidebarMenuButton, SidebarMenuItem } from '#renderer/kit/sidebar.tsx';
import { Skeleton } from '#renderer/kit/skeleton.tsx';
import { badgeCount } from '#shared/texts/badge-count.ts';
import { InvitationItems } from './invitation-items.tsx';
import { useInvitations } from './invitations.ts';
import { NoticeItem, NoticeView } from './notice-items.tsx';
import { onOpenInbox, takeInboxWish } from './open-inbox.ts';
import { markAsRead, type NotificationSummary, useAnnouncements } from './use-announcements.ts';

/** Invitations to all accounts, and what is new: a row of the sidebar that opens beside it. */
export function NotificationInbox() {
  const { t } = useTranslation('layout');
  const [isOpen, setOpen] = useState(false);
  // Null stands for the list. The notice itself is held, not its id, so the view doesn't depend on
  // the feed still containing it.
  const [shown, setShown] = useState<NotificationSummary | null>(null);
  const feed = useAnnouncements();
  const invitations = useInvitations();
  // Invitations have no read state: each counts for as long as it is in the list, while an
  // announcement counts until it is marked as read.
  const badge = badgeCount(feed.unreadCount, invitations.length);
  // Closing also drops the shown notice, so the next opening starts with the list. The popover and
  // an accepted invitation both close through here.
  const change = (open: boolean) => {
    setOpen(open);
    if (!open) setShown(null);
  };
  useEffect(() => {
    const open = () => takeInboxWish() && setOpen(true);
    // A wish made before this component was mounted sent its event when nobody here listened, so
    // the flag is looked at once by hand. Later wishes come through the listener. Taking a wish
    // clears it, so a second call for the same wish opens nothing.
    open();
    return onOpenInbox(open);
  }, []);
  // The text for an empty inbox needs three things: loading is over, there are no announcements,
  // and there are no invitations. With one invitation and no announcements, the invitation stands
  // alone. Invitations don't wait for the feed: they are drawn above its skeletons.
  return (
    <SidebarMenuItem>
      <Popover open={isOpen} onOpenChange={change}>
        <PopoverTrigger asChild>
          <SidebarMenuButton isActive={isOpen}>
            <Bell aria-hidden className="text-muted-foreground" strokeWidth={1.75} />
            {t('notifications')}
            {badge && (
              <span className="ml-auto rounded-full bg-primary px-1.5 py-0.5 font-medium text-[11px] text-primary-foreground tabular-nums leading-none">
                {badge}
              </span>
            )}
          </SidebarMenuButton>
        </PopoverTrigger>
        <PopoverContent
          side="right"
          align="start"
          sideOffset={8}
          collisionPadding={16}
          aria-label={t('notifications')}
          className="max-h-[min(480px,var(--radix-popover-content-available-height))] w-[380px] p-0"
        >
          {shown ? (
            <NoticeView notice={shown} language={feed.language} onBack={() => setShown(null)} />
          ) : (
            <>
              <header className="flex h-11 items-center justify-between border-b pr-2 pl-4 text-sm">
                <h2 className="font-medium">{t('notifications')}</h2>
                {feed.unreadCount > 0 && (
                  <Button
                    variant="ghost"
                    size="sm"
                    className="h-7 text-xs"
                    onClick={() => markAsRead(feed.announcements.map(({ id }) => id))}
                  >
                    <Check aria-hidden />
                    {t('markAllRead')}
                  </Button>
                )}
              </header>
              <div className="max-h-[400px] overflow-y-auto">
                <InvitationItems invitations={invitations} onAccepted={() => change(false)} />
                {feed.isLoading && [1, 2, 3].map((row) => <Skeleton key={row} className="mx-4 my-3 h-12" />)}
                {!feed.isLoading && feed.announcements.length === 0 && invitations.length === 0 && (
                  <p className="grid justify-items-center gap-2 py-16 text-muted-foreground text-sm">
                    <Bell aria-hidden className="size-6 opacity-40" />
                    {t('noNotifications')}
                  </p>
                )}
                <div className="divide-y">
                  {feed.announcements.map((notice) => (
                    <NoticeItem
                      key={notice.id}
                      notice={notice}
                      isRead={feed.readIds.has(notice.id)}
                      onClick={() => {
                        // Marked on opening, whether or not the detail can then be fetched. The
                        // dot and the badge follow from the changed set of read ids.
                        markAsRead([notice.id]);
                        setShown(notice);
                      }}
                    />
                  ))}
                </div>
              </div>
            </>
          )}
        </PopoverContent>
      </Popover>
    </SidebarMenuItem>
  );
}
