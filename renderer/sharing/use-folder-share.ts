/*
 * Keeps the state of a folder's link for its dialog and carries out sharing, updating and
 * stopping. On mount it looks for a sharing that is already running and follows it to its end,
 * then loads the saved link and settings. Work passes through `whileBusy`, which sets the busy
 * state and catches failures; `tellResult` turns the answer into a link or an error. The `isOpen`
 * ref tells work that outlasts the dialog where its messages belong.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import {
  DEFAULT_SHARE_SELECTION,
  type FolderShareInfo,
  type FolderShareProgress,
  type FolderShareResult,
  type ShareComponentSelection,
  type ShareVisibility,
} from '#shared/sharing/share-records.ts';

/**
 * Just the two fields that both a loaded share and the result of a new one can supply; visibility
 * has its own state.
 */
type Link = Pick<FolderShareInfo, 'folderShareToken' | 'shareUrl'>;

export interface FolderShare {
  isChecking: boolean;
  /** It is known how the folder is shared. Sharing it before could open a private link. */
  isReady: boolean;
  isBusy: boolean;
  link: Link | null;
  progress: FolderShareProgress | null;
  selection: ShareComponentSelection;
  setSelection(selection: ShareComponentSelection): void;
  visibility: ShareVisibility;
  setVisibility(visibility: ShareVisibility): void;
  error: string | null;
  share(): Promise<void>;
  stopSharing(): Promise<void>;
}

const FOLDER_ERRORS = ['not_authenticated', 'folder_not_found', 'no_data_to_share', 'network_error'] as const;

/** The link of a folder while its dialog is open. Sharing goes on without the dialog, which then finds it again. */
export function useFolderShare(accountId: AccountId, folderId: string): FolderShare {
  const { t } = useTranslation('share');
  const { shares } = useAccountDataApi(accountId);
  const [link, setLink] = useState<Link | null>(null);
  const [isChecking, setChecking] = useState(true);
  const [isReady, setReady] = useState(false);
  const [isBusy, setBusy] = useState(false);
  const [progress, setProgress] = useState<FolderShareProgress | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [selection, setSelection] = useState(DEFAULT_SHARE_SELECTION);
  const [visibility, setVisibility] = useState<ShareVisibility>('unlisted');
  // A ref, because work that started earlier must see after its awaits whether the dialog is still
  // there. A state value would stay as it was when the work began.
  const isOpen = useRef(true);

  const describe = useCallback(
    (code: string) => {
      // A listed code is translated, another one such as "quota" is shown as it came, and an empty
      // one gives the general message.
      const known = FOLDER_ERRORS.find((one) => one === code);
      return known ? t(`folderError.${known}`) : code || t('errorCreatingShare');
    },
    [t],
  );

  /** Sharing a folder takes long, and the dialog may be closed by then. */
  const tellError = useCallback((text: string) => {
    if (isOpen.current) setError(text);
    else showErrorToast(text);
  }, []);

  const load = useCallback(async () => {
    // Both reads come before the first setter, so the form never shows a new link beside old
    // choices. An error throws and leaves `isReady` false, which keeps the share button away.
    const found = await shares.getFolder(folderId);
    if (found.error) throw new Error(found.error);
    const shown = found.exists ? await shares.getFolderSelection(folderId) : null;
    if (!isOpen.current) return;
    setLink(found.share);
    setVisibility(found.share?.visibility ?? 'unlisted');
    setSelection(shown ?? DEFAULT_SHARE_SELECTION);
    setReady(true);
  }, [shares, folderId]);

  const tellResult = useCallback(
    async (result: FolderShareResult) => {
      if (!result.success) return tellError(describe(result.error));
      const { folderShareToken, folderShareUrl, failedNoteIds = [] } = result;
      // The result may lack the URL, which is then read again. If that finds none either, the link
      // stays unchanged.
      const shareUrl = folderShareUrl ?? (await shares.getFolder(folderId)).share?.shareUrl;
      if (shareUrl) setLink({ folderShareToken, shareUrl });
      // Notes that failed don't undo the link: the sharing counts as done, and a toast gives their
      // number.
      if (failedNoteIds.length > 0)
        showErrorToast(t('folderSharePartialFail', { count: failedNoteIds.length }));
    },
    [shares, folderId, describe, tellError, t],
  );

  const whileBusy = useCallback(
    async (work: () => Promise<void>) => {
      setBusy(true);
      setError(null);
      try {
        // Failures end here, so `open` still goes on to `load` after a sharing it followed has
        // failed.
        await work();
      } catch (failure) {
        console.error('Folder share failed:', failure);
        tellError(t('errorCreatingShare'));
      } finally {
        setBusy(false);
        setProgress(null);
      }
    },
    [tellError, t],
  );

  useEffect(() => {
    // Set again on each run, because the cleanup of the run before has set it to false.
    isOpen.current = true;
    // Subscribed before the current progress is asked for, so that no step in between is missed.
    // The events cover other folders too, hence the comparison.
    const stop = shares.onFolderProgress((one) => {
      if (one.rootFolderId === folderId) setProgress(one);
    });
    const open = async () => {
      const running = await shares.getFolderProgress(folderId);
      if (running) {
        setProgress(running);
        // Following can take long, and the spinner of the check would otherwise turn beside the
        // progress until the end.
        setChecking(false);
        await whileBusy(async () => {
          const result = await shares.followFolder(folderId);
          if (result && isOpen.current) await tellResult(result);
        });
      }
      // Comes after following, so that it reads the link and settings as that sharing left them.
      if (isOpen.current) await load();
    };
    open()
      .catch((failure) => {
        console.error('Failed to load folder share:', failure);
        setError(t('folderError.network_error'));
      })
      .finally(() => setChecking(false));
    return () => {
      isOpen.current = false;
      stop();
    };
  }, [shares, folderId, load, whileBusy, tellResult, t]);

  return {
    isChecking,
    isReady,
    isBusy,
    link,
    progress,
    selection,
    setSelection,
    visibility,
    setVisibility,
    error,
    share: () =>
      whileBusy(async () =>
        tellResult(await shares.createFolder(folderId, { visibility, selectedComponents: selection })),
      ),
    stopSharing: () =>
      whileBusy(async () => {
        // Without a link there is no token to delete by. After a success the choices stay, ready
        // for sharing the folder again.
        if (!link) return;
        const result = await shares.deleteFolder(link.folderShareToken);
        if (result.success) setLink(null);
        else tellError(describe(result.error));
      }),
  };
}
