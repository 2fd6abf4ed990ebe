import type { SyncStatus } from '@powersync/common';
import type {
  DesktopSyncActionResult,
  DesktopSyncStatus,
  SyncProgress,
} from '#bridge/contract/desktop-sync.ts';
import {
  DATA_FLOW_ERROR_GRACE_MS,
  DESKTOP_SYNC_MIN_APP_VERSION,
  RECONNECTION_PAUSE_MS,
} from '../constants.ts';
import { getErrorMessage } from '../upload/sync-errors.ts';
import { countUnappliedWrites } from '../upload/unapplied-writes.ts';
import { NETWORK_BLOCKED_ERROR } from './action-errors.ts';
import type { SyncProfile } from './profile.ts';

/** What windows show of an account's sync. */
export class SyncStatusReader {
  readonly #profile: SyncProfile;
  /** Since then nothing flows though there is a connection. */
  #errorSince: number | null = null;
  /** Null while connected. */
  #disconnectedAt: number | null = 0;
  #uploadError: { readonly error: Error; readonly lastSyncedAt: number | undefined } | null = null;
  /** Changes that were queued when the rows of a claim began to go up. */
  claimUploadTotal: number | null = null;
  /** From then on the files follow, which queue a few changes again. */
  claimRowsDrained = false;

  constructor(profile: SyncProfile) {
    this.#profile = profile;
  }

  /**
   * Hears each change of the engine's status. It counts from here, not from the first look: who opens the settings is to
   * see at once that nothing has arrived for hours.
   */
  follow({ connected, dataFlowStatus, lastSyncedAt }: SyncStatus): void {
    const { downloadError, uploadError } = dataFlowStatus;
    const now = Date.now();
    if (!downloadError && !uploadError) this.#errorSince = null;
    else if (connected) {
      // What failed without a network may pass now.
      if (!this.#isOnlyPausing(now)) this.#errorSince = null;
      this.#errorSince ??= now;
    }
    if (connected) this.#disconnectedAt = null;
    else this.#disconnectedAt ??= now;
    if (uploadError !== this.#uploadError?.error) {
      this.#uploadError = uploadError ? { error: uploadError, lastSyncedAt: lastSyncedAt?.getTime() } : null;
    }
  }

  /** The user has disconnected it: that nothing flows is what he wants. */
  rest(): void {
    this.#errorSince = null;
  }

  async getStatus(): Promise<DesktopSyncStatus> {
    const { store, claims, files, enabled, networkBlocked, lastError, options } = this.#profile;
    const uploadQueue = await this.readUploadQueue();
    const unappliedWriteCount = store ? await countUnappliedWrites(store.dataStore) : 0;
    const claimUpload = this.#readClaimUpload(uploadQueue);
    const dataFlowError = this.#readDataFlowError(uploadQueue);
    const lastSyncedAt = store?.database.currentStatus.lastSyncedAt;
    const { upload: blobUpload, download: blobReplication } = files.progress();
    return {
      enabled,
      ...(networkBlocked && { networkBlocked }),
      initialized: store !== null,
      connected: store !== null && (store.database.connected || dataFlowError !== undefined),
      dbPath: enabled && store ? store.storePath : null,
      appVersion: options.appVersion,
      claim: claims.read(),
      ...(lastError !== undefined && { lastError }),
      minSupportedAppVersion: DESKTOP_SYNC_MIN_APP_VERSION,
      ...(store && { sdkVersion: store.database.sdkVersion }),
      ...(uploadQueue && { uploadQueue }),
      ...(unappliedWriteCount > 0 && { unappliedWriteCount }),
      ...(blobReplication && { blobReplication }),
      ...(blobUpload && { blobUpload }),
      ...(claimUpload && { claimUpload }),
      ...(lastSyncedAt && { lastSyncedAt: lastSyncedAt.toISOString() }),
      ...(dataFlowError && { dataFlowError }),
    };
  }

  async succeed(): Promise<DesktopSyncActionResult> {
    return { ok: true, status: await this.getStatus() };
  }

  async refuse(error: string): Promise<DesktopSyncActionResult> {
    return { ok: false, status: await this.getStatus(), error };
  }

  refuseNetwork(): Promise<DesktopSyncActionResult> {
    return this.refuse(NETWORK_BLOCKED_ERROR);
  }

  async readUploadQueue(): Promise<DesktopSyncStatus['uploadQueue']> {
    try {
      const stats = await this.#profile.store?.database.getUploadQueueStats();
      return stats && { count: stats.count, ...(stats.size !== null && { size: stats.size }) };
    } catch {
      return undefined;
    }
  }

  /**
   * A download that fails on a row is tried again for ever. The engine connects anew each time, and waits in between: it
   * isn't the connection that is missing.
   */
  #readDataFlowError(uploadQueue: DesktopSyncStatus['uploadQueue']): DesktopSyncStatus['dataFlowError'] {
    const status = this.#profile.store?.database.currentStatus;
    const now = Date.now();
    if (!status || this.#errorSince === null || now - this.#errorSince < DATA_FLOW_ERROR_GRACE_MS) {
      return undefined;
    }
    if (!this.#isOnlyPausing(now)) return undefined;
    const { downloadError } = status.dataFlowStatus;
    const uploadError = this.#isSentSince(status, uploadQueue)
      ? undefined
      : status.dataFlowStatus.uploadError;
    if (!downloadError && !uploadError) return undefined;
    return {
      ...(downloadError && { download: getErrorMessage(downloadError) }),
      ...(uploadError && { upload: getErrorMessage(uploadError) }),
    };
  }

  #isOnlyPausing(now: number): boolean {
    return this.#disconnectedAt === null || now - this.#disconnectedAt < RECONNECTION_PAUSE_MS;
  }

  /** The engine keeps an upload error until it has sent something again; with nothing left to send that may take days. */
  #isSentSince({ lastSyncedAt }: SyncStatus, uploadQueue: DesktopSyncStatus['uploadQueue']): boolean {
    return uploadQueue?.count === 0 && lastSyncedAt?.getTime() !== this.#uploadError?.lastSyncedAt;
  }

  #readClaimUpload(uploadQueue: DesktopSyncStatus['uploadQueue']): SyncProgress | undefined {
    const total = this.claimUploadTotal;
    if (total === null) return undefined;
    if (this.claimRowsDrained) return { total, done: total };
    // What the user writes meanwhile may make the queue longer than it was.
    return uploadQueue && { total, done: Math.max(0, total - uploadQueue.count) };
  }
}
