import type { TextLookup } from './text-lookup.ts';

/**
 * What stands in place of the list of the user's shares; nothing once there are some. A list that failed to load
 * says so: "nothing shared yet" would be untrue. `t` reads the `share` texts.
 */
export function sharesNotice(
  { shares, hasFailed }: { shares: readonly unknown[] | undefined; hasFailed: boolean },
  t: TextLookup,
): { title: string; description?: string } | undefined {
  if (shares && shares.length > 0) return undefined;
  if (hasFailed) return { title: t('myShares.loadError') };
  if (!shares) return { title: t('myShares.loading') };
  return { title: t('myShares.emptyTitle'), description: t('myShares.emptyDescription') };
}

const FOLDER_ERROR_CODES = [
  'not_authenticated',
  'folder_not_found',
  'no_data_to_share',
  'network_error',
] as const;

/** Why a folder wasn't shared. A server that refuses says so in its own words. */
export function folderShareErrorText(error: string | undefined, t: TextLookup): string {
  const code = FOLDER_ERROR_CODES.find((known) => known === error);
  return code ? t(`folderError.${code}`) : error || t('errorCreatingShare');
}
