/*
 * Loads an account's note and folder shares into one list sorted by creation time, and changes the
 * visibility of a note's link from that list. A load runs on mount and again whenever the bridge
 * reports a change; a counter lets just the latest load write state. A new visibility shows in the
 * list at once and is then settled or undone by the answer to the update.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { showErrorToast, showSuccessToast } from '#renderer/kit/toast.tsx';
import type { ListedFolderShare, ShareInfo, ShareVisibility } from '#shared/sharing/share-records.ts';

export type SharedEntry = ({ kind: 'note' } & ShareInfo) | ({ kind: 'folder' } & ListedFolderShare);

/** One without a valid time comes last. */
const timeOf = ({ createdAt }: SharedEntry) => Date.parse(createdAt) || 0;

/** What the account on screen shares, the newest first; undefined until it is known. */
export function useMyShares() {
  const { t } = useTranslation('share');
  const { shares } = useAccountDataApi();
  const [entries, setEntries] = useState<SharedEntry[]>();
  const [hasFailed, setFailed] = useState(false);
  const latestLoad = useRef(0);

  const load = useCallback(async () => {
    latestLoad.current += 1;
    const own = latestLoad.current;
    try {
      const { error, ...listed } = await shares.listAll();
      if (error) throw new Error(error);
      // Drops an answer that a newer load or the cleanup has overtaken: if load 1 returns after
      // load 2 began, own is 1 and the counter is 2.
      if (own !== latestLoad.current) return;
      const all: SharedEntry[] = [
        ...listed.shares.map((share) => ({ kind: 'note' as const, ...share })),
        ...listed.folders.map((share) => ({ kind: 'folder' as const, ...share })),
      ];
      setFailed(false);
      setEntries(all.sort((one, other) => timeOf(other) - timeOf(one)));
    } catch (error) {
      if (own !== latestLoad.current) return;
      console.error('Failed to load shared notes:', error);
      setFailed(true);
      // Empty rather than undefined, which would still mean waiting; hasFailed tells this from an
      // account that shares nothing.
      setEntries([]);
      showErrorToast(t('myShares.loadError'));
    }
  }, [shares, t]);

  useEffect(() => {
    void load();
    const stop = api.shares.onChanged(() => void load());
    return () => {
      // Makes a load still under way stale, so that it sets no state and shows no toast
      // afterwards.
      latestLoad.current += 1;
      stop();
    };
  }, [load]);

  const showVisibility = (token: string, visibility: ShareVisibility) =>
    setEntries((held) =>
      held?.map((entry) =>
        entry.kind === 'note' && entry.token === token ? { ...entry, visibility } : entry,
      ),
    );

  const changeVisibility = async (entry: ShareInfo, visibility: ShareVisibility) => {
    showVisibility(entry.token, visibility);
    try {
      const result = await shares.update(entry.token, { visibility });
      if (!result.success) throw new Error(result.error || 'Failed to update visibility');
      showVisibility(entry.token, result.visibility);
      showSuccessToast(t('myShares.visibilityChanged'));
    } catch (error) {
      console.error('Failed to update share visibility:', error);
      // The update in the list made a copy, so entry still holds the visibility from before.
      showVisibility(entry.token, entry.visibility);
      showErrorToast(t('myShares.visibilityUpdateFailed'));
    }
  };
  return { entries, hasFailed, changeVisibility };
}
