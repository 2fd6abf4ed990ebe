import { useEffect, useMemo } from 'react';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import type { WikiTreeNode } from '#shared/wiki/records.ts';
import { findDefaultWikiFilePath, listPages } from './page-links.ts';
import { useWikiTree } from './wiki-reads.ts';

/** Where one was last, by account: who comes back finds the page again. */
const lastPages = new Map<AccountId, string>();

interface WikiPlace {
  /** Nothing before it is known. */
  tree: readonly WikiTreeNode[] | undefined;
  pages: readonly string[] | undefined;
  /** The page that is shown; it may have been deleted. */
  page: string | undefined;
  /** What is shown instead: where the wiki is built. */
  isBuildPanel: boolean;
}

/** What the wiki's section shows at the current place. */
export function useWikiPlace(): WikiPlace {
  const { currentLocation: place } = useNavigation();
  const accountId = useAccountId();
  const tree = useWikiTree();
  const pages = useMemo(() => tree && listPages(tree), [tree]);
  const { page: wanted, panel = undefined } = place.section === 'wiki' ? place : {};
  const isBuildPanel = panel === 'build' || pages?.length === 0;
  const last = lastPages.get(accountId);
  const page = wanted ?? (last && pages?.includes(last) ? last : findDefaultWikiFilePath(pages ?? []));
  useEffect(() => {
    if (page) lastPages.set(accountId, page);
  }, [accountId, page]);
  return { tree, pages, page: isBuildPanel ? undefined : page, isBuildPanel };
}
