/*
 * Keeps the announcements for this window's language and the ids of those the user has read. The
 * list is fetched into the query cache, and newly published notices are put in front of it there;
 * a reconnection has it fetched again. The read ids live outside React in one module-wide set,
 * backed by localStorage, so all users of the hook agree. The hook joins the two and counts the
 * unread.
 */
import { useQuery } from '@tanstack/react-query';
import { useEffect, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { api, bootstrap } from '#bridge/client/window.ts';
import type { Announcement } from '#bridge/contract/notifications.ts';
import { reads } from '#renderer/foundation/reads/reads.ts';

/** A notice of the cloud's editors, as the list has it. */
export interface NotificationSummary {
  id: string;
  type: string;
  title: string;
  summary?: string | null;
  publishedAt: string;
}

/**
 * Only this first page is asked for, so a fetch brings 50 notices at most.
 */
const PAGE = 1;
const PAGE_SIZE = 50;

/** Notices are written in these; everybody else reads the English ones. */
const WRITTEN_LANGUAGES = ['en', 'ko', 'de'];

export function feedLanguage(language: string): string {
  // The region is cut off before the lookup: "ko-KR" gives "ko", while "fr-FR" gives "fr", which
  // isn't in the list and becomes "en".
  const [base = ''] = language.split('-', 1);
  return WRITTEN_LANGUAGES.includes(base) ? base : 'en';
}

/** What is told of a new notice has its language behind the id; null when it isn't for this window. */
export function summaryOfPublished(
  published: Announcement,
  { language, platform }: { language: string; platform: string },
): NotificationSummary | null {
  const { id, locale, platforms } = published;
  const isForUs =
    locale === language && Array.isArray(platforms) && platforms.includes(platform) && typeof id === 'string';
  if (!isForUs) return null;
  // For the locale "ko" the id "spring-ko" loses its last three characters and becomes "spring".
  // The bare id is what the list is searched for, so a leftover ending would let the same notice
  // in twice.
  const ending = `-${locale}`;
  return {
    ...(published as unknown as NotificationSummary),
    id: id.endsWith(ending) ? id.slice(0, -ending.length) : id,
  };
}

/**
 * The fetch, the pushed notices and the reconnection must all use this key, or they would work on
 * different lists.
 */
const announcementsKey = (language: string) => ['announcements', language];

/** The notices for this window, the latest first. Those that are there stay while the service can't be reached. */
export function useAnnouncements() {
  const { i18n } = useTranslation();
  const language = feedLanguage(i18n.resolvedLanguage ?? i18n.language);
  const queryKey = announcementsKey(language);
  const { data = NONE, isPending } = useQuery({
    queryKey,
    enabled: bootstrap.services.has('announcements'),
    async queryFn() {
      const answer = await api.notifications.fetch(language, bootstrap.platform, PAGE, PAGE_SIZE);
      if (answer.ok) return answer.docs as unknown as NotificationSummary[];
      console.debug('[Notifications] Preserving existing list due to unavailable network');
      // An answer that isn't ok counts as a success with the notices already held, or with none at
      // the first fetch.
      return reads.getQueryData<NotificationSummary[]>(queryKey) ?? [];
    },
  });
  // Runs again when the language changes: the old listeners are stopped and new ones write under
  // the new key.
  useEffect(() => {
    const key = announcementsKey(language);
    const stops = [
      api.notifications.onPublished((published) => {
        const summary = summaryOfPublished(published, { language, platform: bootstrap.platform });
        if (!summary) return;
        // Nothing may be held yet when a notice arrives, hence the empty default. A notice whose
        // id is already there leaves the list as it is.
        reads.setQueryData<NotificationSummary[]>(key, (held = []) =>
          held.some(({ id }) => id === summary.id) ? held : [summary, ...held],
        );
      }),
      api.notifications.onReconnected(() => void reads.invalidateQueries({ queryKey: key })),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [language]);
  const readIds = useReadIds();
  // A query that isn't enabled stays pending, so without the service isPending alone would show
  // skeletons forever.
  return {
    announcements: data,
    language,
    isLoading: bootstrap.services.has('announcements') && isPending,
    readIds,
    unreadCount: data.filter(({ id }) => !readIds.has(id)).length,
  };
}

/**
 * One shared array, so the list keeps its identity between renders while there is no data.
 */
const NONE: NotificationSummary[] = [];

const READ_IDS_KEY = 'notification-read-ids';

function storedReadIds(): ReadonlySet<string> {
  try {
    // Nothing stored reads as an empty list, and so does a value that isn't an array. Broken JSON
    // throws and ends in the catch.
    const stored: unknown = JSON.parse(localStorage.getItem(READ_IDS_KEY) ?? '[]');
    return new Set(Array.isArray(stored) ? stored : []);
  } catch {
    return new Set();
  }
}

let readIds: ReadonlySet<string> | undefined;
const listeners = new Set<() => void>();

function useReadIds(): ReadonlySet<string> {
  // The snapshot must be the same object until something changes. A new set at each call would
  // look like a change each time and make React render without end.
  return useSyncExternalStore(subscribe, () => {
    readIds ??= storedReadIds();
    return readIds;
  });
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function markAsRead(ids: readonly string[]): void {
  // The union is a new set, which is how React notices the change; adding to the old one would go
  // unseen. Ids that are already in it do no harm.
  readIds = (readIds ?? storedReadIds()).union(new Set(ids));
  try {
    localStorage.setItem(READ_IDS_KEY, JSON.stringify([...readIds]));
  } catch (error) {
    console.warn('[Notifications] What was read is remembered only for now:', error);
  }
  // Outside the try, so the screens follow even when the ids couldn't be stored.
  for (const tell of listeners) tell();
}
