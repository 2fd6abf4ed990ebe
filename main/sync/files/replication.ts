import type { FileSyncProgress } from '#bridge/contract/desktop-sync.ts';
import { runForNoPage } from '#bridge/server/events.ts';
import { runWithoutAccount } from '#main/database/operation-context.ts';
import type { DesktopSyncStore } from '../store/open-store.ts';
import { type FileTransferNeeds, FileTransfers } from './file-transfers.ts';

const NOTHING: FileSyncProgress = { total: 0, done: 0, failed: 0 };

/** Moves the files of an account's notes while its store is open; the rows move without it. */
export class FileReplication {
  readonly #needs: FileTransferNeeds;
  #store: DesktopSyncStore | null = null;
  #transfers: FileTransfers | null = null;

  constructor(needs: FileTransferNeeds) {
    this.#needs = needs;
  }

  /** Knows the store from now on, and moves nothing yet. */
  attach(store: DesktopSyncStore): void {
    if (store === this.#store) return;
    void this.close();
    this.#store = store;
    this.#transfers = new FileTransfers(store, this.#needs);
  }

  /** Both ways, until it is closed. */
  start(): void {
    this.#detached(() => this.#transfers?.start());
  }

  async close(): Promise<void> {
    const transfers = this.#transfers;
    this.#store = null;
    this.#transfers = null;
    await transfers?.stop();
  }

  /** The cloud has taken rows, and their files may follow. */
  continueUploads(): void {
    this.#detached(() => this.#transfers?.continueUploads());
  }

  /** Never fails: what couldn't be sent is counted and tried again. */
  async uploadNow(): Promise<FileSyncProgress> {
    return (await this.#detached(() => this.#transfers?.uploadAll())) ?? NOTHING;
  }

  /** Each is absent until there was anything to do. */
  progress(): { upload?: FileSyncProgress; download?: FileSyncProgress } {
    return this.#transfers?.progress ?? {};
  }

  /** What begins here goes on for long; it belongs to no window and to no work of an account. */
  #detached<T>(work: () => T): T {
    return runWithoutAccount(() => runForNoPage(work));
  }
}
