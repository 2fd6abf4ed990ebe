import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { Spinner } from '#renderer/kit/spinner.tsx';
import type { WikiActivityEvent } from '#shared/wiki/records.ts';
import { appendActivityEvent } from './activity/feed.ts';
import { WikiStartPanel } from './build/build-panel.tsx';
import { WikiPage } from './page/wiki-page.tsx';
import { useWikiPlace } from './wiki-place.ts';

/** The wiki's section: a page to read and write, or where the wiki is built. */
export function WikiView() {
  const { t } = useTranslation('wiki');
  const { page, pages = [], isBuildPanel } = useWikiPlace();
  const { currentLocation, replace } = useNavigation();
  // So that the way back leads to this page, and not to the one that was open last.
  const isUnnamed = page !== undefined && currentLocation.section === 'wiki' && !currentLocation.page;
  useEffect(() => {
    if (isUnnamed) replace({ section: 'wiki', page });
  }, [isUnnamed, page, replace]);
  const feed = useActivityFeed();
  if (isBuildPanel) return <WikiStartPanel feed={feed} />;
  if (page) return <WikiPage key={page} path={page} pages={pages} />;
  return <Loading text={t('loadingWiki')} />;
}

export function Loading({ text }: { text: string }) {
  return (
    <p
      role="status"
      className="flex h-full items-center justify-center gap-2 p-6 text-muted-foreground text-sm"
    >
      <Spinner className="size-4" />
      {text}
    </p>
  );
}

/** What the agent does while this section is shown. */
function useActivityFeed(): readonly WikiActivityEvent[] {
  const { wiki } = useAccountDataApi();
  const [feed, setFeed] = useState<readonly WikiActivityEvent[]>([]);
  useEffect(() => {
    const stops = [
      wiki.onActivity(({ activity }) => setFeed((before) => appendActivityEvent(before, activity))),
      // The wiki was deleted.
      wiki.onProgress(({ progress }) => progress.state === 'idle' && setFeed([])),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [wiki]);
  return feed;
}
