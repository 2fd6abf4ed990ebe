import { useCallback } from 'react';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { useAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { dropPages, savePages } from '../page/open-pages.ts';

/** Deletes all pages and shows where a new wiki can be built; fails when they are still there. */
export function usePurgeWiki(): () => Promise<void> {
  const accountId = useAccountId();
  const { wiki } = useAccountDataApi();
  const { navigate } = useNavigation();
  return useCallback(async () => {
    await savePages(accountId);
    await wiki.purge();
    dropPages(accountId);
    navigate({ section: 'wiki' });
  }, [accountId, wiki, navigate]);
}
