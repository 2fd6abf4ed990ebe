/*
 * Draws an announcement in two forms: a row for the list, and a whole view with its own header.
 * The row lives on its props. The view starts from the same summary, so title and date are there
 * at once, while a query fetches the body and the pictures; until they come, skeletons hold their
 * place, and without a body the summary text stands in.
 */
import { useQuery } from '@tanstack/react-query';
import { ChevronLeft, type LucideIcon, Megaphone, Sparkles, TriangleAlert } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { IconButton } from '#renderer/kit/icon-button.tsx';
import { Skeleton } from '#renderer/kit/skeleton.tsx';
import { NoticePicture, RichText, type RichTextNode } from './rich-text.tsx';
import type { NotificationSummary } from './use-announcements.ts';

const ICONS: Readonly<Record<string, LucideIcon>> = {
  'release-note': Sparkles,
  announcement: Megaphone,
  'issue-alert': TriangleAlert,
};

const MINUTE_MS = 60_000;

/** As short as can be, and the same in every language. */
export function formatAge(dateText: string, now = Date.now()): string {
  const date = new Date(dateText);
  // Each unit is rounded down from the one before: 90 minutes are 1 hour and give "1h", 47 hours
  // are 1 day and give "1d". An unreadable date makes this NaN, which fails all comparisons below
  // and ends at the last line.
  const minutes = Math.floor((now - date.getTime()) / MINUTE_MS);
  // Also catches a date ahead of this device's clock, where the minutes are negative.
  if (minutes < 1) return 'just now';
  if (minutes < 60) return `${minutes}m`;
  const hours = Math.floor(minutes / 60);
  if (hours < 24) return `${hours}h`;
  const days = Math.floor(hours / 24);
  if (days < 30) return `${days}d`;
  // From 30 days on the date itself is shown, without its year, in the default locale of the
  // runtime.
  return date.toLocaleDateString(undefined, { month: 'short', day: 'numeric' });
}

export function NoticeItem({
  notice: { type, title, summary, publishedAt },
  isRead,
  onClick,
}: {
  notice: NotificationSummary;
  isRead: boolean;
  onClick: () => void;
}) {
  // A type that has no entry gives undefined, and the row is then drawn without an icon.
  const Icon = ICONS[type];
  return (
    <button
      type="button"
      className={cn(
        'flex w-full gap-3 px-4 py-3 text-left text-sm outline-none hover:bg-foreground/5 focus-visible:bg-foreground/5',
        isRead && 'text-muted-foreground',
      )}
      onClick={onClick}
    >
      {Icon && <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-muted-foreground" />}
      <span className="grid min-w-0 flex-1 grid-cols-1 gap-0.5">
        <span className="flex items-center gap-2">
          <span className={cn('min-w-0 flex-1 truncate', !isRead && 'font-medium')}>{title}</span>
          {!isRead && <span data-unread aria-hidden className="size-1.5 shrink-0 rounded-full bg-primary" />}
        </span>
        {summary && <span className="line-clamp-2 text-muted-foreground">{summary}</span>}
        <time dateTime={publishedAt} className="text-muted-foreground text-xs">
          {formatAge(publishedAt)}
        </time>
      </span>
    </button>
  );
}

/**
 * The shape is only asserted by a cast where the detail is fetched, so each field is optional and
 * the view copes without it.
 */
interface NoticeDetail {
  content?: { root?: RichTextNode } & RichTextNode;
  media?: { id: string; url: string; alt?: string }[];
  baseUrl?: string;
}

/** One notice, whole. */
export function NoticeView({
  notice,
  language,
  onBack,
}: {
  notice: NotificationSummary;
  language: string;
  onBack: () => void;
}) {
  const { t } = useTranslation('layout');
  // The language is part of the key, so each translation of a notice is held on its own and a
  // change of language asks again.
  const { data, isPending } = useQuery({
    queryKey: ['announcement', notice.id, language],
    queryFn: async () => (await api.notifications.fetchDetail(notice.id, language)) as NoticeDetail | null,
    meta: { failure: 'Failed to load notification detail:' },
  });
  // The content may wrap its tree in root or be the tree itself: { root: tree } gives the tree, a
  // bare node gives that node. A null answer gives undefined, which leads to the summary below.
  const content = data?.content?.root ?? data?.content;
  return (
    <>
      <header className="flex h-11 items-center gap-1 border-b px-2 text-sm">
        <IconButton label={t('goBack')} className="size-7" onClick={onBack}>
          <ChevronLeft aria-hidden />
        </IconButton>
        <p className="truncate font-medium">{notice.title}</p>
      </header>
      <article className="grid max-h-[432px] grid-cols-1 gap-4 overflow-y-auto p-4 text-sm">
        <h2 className="font-semibold text-base">{notice.title}</h2>
        {isPending && <Skeleton className="aspect-video w-full" />}
        {data?.media?.map(({ id, url, alt }) => (
          <NoticePicture key={id} url={completeAddress(url, data.baseUrl)} alt={alt} />
        ))}
        <time dateTime={notice.publishedAt} className="text-muted-foreground text-xs">
          {new Date(notice.publishedAt).toLocaleDateString(undefined, { dateStyle: 'long' })}
        </time>
        {isPending ? (
          [1, 2, 3].map((line) => <Skeleton key={line} className="h-3 w-full" />)
        ) : content ? (
          <RichText node={content} />
        ) : (
          <p>{notice.summary}</p>
        )}
      </article>
    </>
  );
}

/**
 * A path such as /media/a.png is joined to the base, while a complete address ignores it.
 * URL.parse gives null instead of throwing when nothing can be made of the two, as for a path
 * without a base; the address then stays as it came.
 */
const completeAddress = (address: string, base: string | undefined): string =>
  URL.parse(address, base)?.href ?? address;
