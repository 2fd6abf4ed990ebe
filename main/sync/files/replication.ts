import type { FileSyncProgress } from '#bridge/contract/desktop-sync.ts';
import type { DesktopSyncStore } from '../store/open-store.ts';

/** What moves the files of an account's notes; the rows move without it. */
export interface FileReplication {
  /** Knows the store from now on, and moves nothing yet. */
  attach(store: DesktopSyncStore): void;
  /** Both ways, until it is closed. */
  start(): void;
  close(): Promise<void>;
  /** Rows went up, and their files may follow. */
  scheduleUpload(): void;
  /** Never fails: what couldn't be sent is counted and tried again. */
  uploadNow(): Promise<FileSyncProgress>;
  downloadNow(): Promise<FileSyncProgress>;
  /** Absent until there was anything to do. */
  progress(): { upload?: FileSyncProgress; download?: FileSyncProgress };
}
