import type { ReactNode } from 'react';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';

export interface ShareNote {
  /** Absent where notes can't be shared; menus then have no entry for it. */
  openShareDialog?: (noteId: string, title: string, accountId?: AccountId) => void;
  /** Drawn once by the caller. */
  ShareDialog: ReactNode;
}

/** No sharing service is connected yet. */
export function useShareNote(): ShareNote {
  return { ShareDialog: null };
}
