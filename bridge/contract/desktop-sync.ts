/** A committed write changed these tables of one account's store (null: the device's own). */
export interface DesktopSyncStoreChange {
  accountId: string | null;
  tables: string[];
}

export interface DesktopSyncEvents {
  storeChanged: DesktopSyncStoreChange;
}
