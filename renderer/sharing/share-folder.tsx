/*
 * Gives menus a way to open the folder share dialog, and other views the folder's current link.
 * `useShareFolder` joins the opener's state to a dialog whose code is loaded on first use;
 * `useFolderShareUrl` reads the link through the query cache, which a change of shares marks as
 * outdated.
 */
import { queryOptions, useQuery } from '@tanstack/react-query';
import { lazy, type ReactNode, Suspense } from 'react';
import { api } from '#bridge/client/window.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { reads } from '#renderer/foundation/reads/reads.ts';
import { availableFeatures } from '#renderer/foundation/settings/available-features.ts';
import { keyOfTarget, type ShareOpener, useShareOpener } from './use-share-opener.ts';

/**
 * `lazy` expects a module with a default export, so the named one is put in its place.
 */
const ShareFolderDialog = lazy(async () => ({
  default: (await import('./share-folder-dialog.tsx')).ShareFolderDialog,
}));

export interface ShareFolder {
  /** Absent where folders can't be shared; menus then have no entry for it. */
  openShareFolderDialog: ShareOpener['open'];
  /** Drawn once by the caller. */
  ShareFolderDialogElement: ReactNode;
}

export function useShareFolder(): ShareFolder {
  const { open, target, isOpen, setOpen, moveConfirmation } = useShareOpener('folder');
  return {
    openShareFolderDialog: open,
    ShareFolderDialogElement: (
      <>
        {moveConfirmation}
        {target && (
          <Suspense fallback={null}>
            <ShareFolderDialog
              key={keyOfTarget(target)}
              accountId={target.accountId}
              folderId={target.id}
              folderName={target.name}
              open={isOpen}
              onOpenChange={setOpen}
            />
          </Suspense>
        )}
      </>
    ),
  };
}

const FOLDER_SHARES = ['folderShares'];
// Registered once, when the module loads. Query keys match by their beginning, so this one call
// reaches the reads of every folder in every account.
api.shares.onChanged(() => void reads.invalidateQueries({ queryKey: FOLDER_SHARES }));

const folderShareRead = (accountId: AccountId, folderId: string) =>
  queryOptions({
    queryKey: [...FOLDER_SHARES, accountId, folderId],
    queryFn: () => getAccountDataApi(accountId).shares.getFolder(folderId),
    // Another device may have shared it.
    staleTime: 0,
  });

/** The public link of a folder as it is now; null for one that isn't shared. */
export function useFolderShareUrl(wanted: AccountId, folderId: string): string | null {
  const screenAccount = useAccountId();
  // Only undefined falls back to the account on screen. `??` would replace null too, which must
  // stay null to switch the read off below.
  const accountId = wanted === undefined ? screenAccount : wanted;
  const { data } = useQuery({
    ...folderShareRead(accountId, folderId),
    enabled: availableFeatures.sharing && accountId !== null,
  });
  // Also null while the first read is still running.
  return data?.share?.shareUrl ?? null;
}
