import type { ReactNode } from 'react';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';

export interface ShareFolder {
  /** Absent where folders can't be shared; menus then have no entry for it. */
  openShareFolderDialog?: (folderId: string, name: string, accountId?: AccountId) => void;
  /** Drawn once by the caller. */
  ShareFolderDialogElement: ReactNode;
}

/** No sharing service is connected yet. */
export function useShareFolder(): ShareFolder {
  return { ShareFolderDialogElement: null };
}

/** The public link of a folder as it is now; null for one that isn't shared. */
export function useFolderShareUrl(_accountId: AccountId, _folderId: string): string | null {
  return null;
}
