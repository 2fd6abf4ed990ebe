import type {
  DesktopSyncActionResult,
  DesktopSyncStatus,
  SyncProgress,
} from '#bridge/contract/desktop-sync.ts';
import { DATA_FLOW_ERROR_GRACE_MS, DESKTOP_SYNC_MIN_APP_VERSION } from '../constants.ts';
import { getErrorMessage } from '../upload/sync-errors.ts';
import { countUnappliedWrites } from '../upload/unapplied-writes.ts';
import { NETWORK_BLOCKED_ERROR } from './action-errors.ts';
import type { SyncProfile } from './profile.ts';

/** What windows show of an account's sync. */
export class SyncStatusReader {
  readonly #profile: SyncProfile;
  /** The first look that found the present error. */
  #errorSince: number | null = null;
  /** Changes that were queued when the rows of a claim began to go up. */
  claimUploadTotal: number | null = null;
  /** From then on the files follow, which queue a few changes again. */
  claimRowsDrained = false;

  constructor(profile: SyncProfile) {
    this.#profile = profile;
  }

  async getStatus(): Promise<DesktopSyncStatus> {
    const { store, claims, files, enabled, networkBlocked, lastError, options } = this.#profile;
    const uploadQueue = await this.readUploadQueue();
    const unappliedWriteCount = store ? await countUnappliedWrites(store.dataStore) : 0;
    const claimUpload = this.#readClaimUpload(uploadQueue);
    const dataFlowError = this.#readDataFlowError();
    const lastSyncedAt = store?.database.currentStatus.lastSyncedAt;
    const { upload: blobUpload, download: blobReplication } = files.progress();
    return {
      enabled,
      ...(networkBlocked && { networkBlocked }),
      initialized: store !== null,
      connected: store?.database.connected ?? false,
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

  /** A download that fails on a row is tried again for ever, and the engine calls itself connected all the while. */
  #readDataFlowError(): DesktopSyncStatus['dataFlowError'] {
    const flow = this.#profile.store?.database.currentStatus.dataFlowStatus;
    if (!flow?.downloadError && !flow?.uploadError) {
      this.#errorSince = null;
      return undefined;
    }
    this.#errorSince ??= Date.now();
    if (Date.now() - this.#errorSince < DATA_FLOW_ERROR_GRACE_MS) return undefined;
    return {
      ...(flow.downloadError && { download: getErrorMessage(flow.downloadError) }),
      ...(flow.uploadError && { upload: getErrorMessage(flow.uploadError) }),
    };
  }

  #readClaimUpload(uploadQueue: DesktopSyncStatus['uploadQueue']): SyncProgress | undefined {
    const total = this.claimUploadTotal;
    if (total === null) return undefined;
    if (this.claimRowsDrained) return { total, done: total };
    // What the user writes meanwhile may make the queue longer than it was.
    return uploadQueue && { total, done: Math.max(0, total - uploadQueue.count) };
  }
}
