import { accountData } from './operation.ts';

/** So far this domain only tells things. */
export const desktopSyncOperations = accountData({});

/** A committed write changed these tables of one account's store (null: the device's own). */
export interface DesktopSyncStoreChange {
  accountId: string | null;
  tables: string[];
  /** Whose rows in `lecture_notes` and `note_components` were written. Absent: it may be any note's. */
  noteIds?: string[];
  /** The window that hears this has asked for the write itself, and the answer that follows tells what came of it. */
  isOwn?: boolean;
}

export interface DesktopSyncEvents {
  storeChanged: DesktopSyncStoreChange;
}
