import type { DesktopSyncClaimResult, DesktopSyncClaimState } from '#bridge/contract/desktop-sync.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import {
  countStoreSyncRows,
  rebuildClaimUploadQueue,
  waitForUploadQueueDrain,
} from '../claim/claim-queue.ts';
import type { DesktopSyncStore } from '../store/open-store.ts';
import { SET_META } from '../store/store-meta.ts';
import { clearSyncState } from '../store/sync-state.ts';
import { dropSentWrites } from '../upload/unapplied-writes.ts';
import { getDesktopSyncActionError } from './action-errors.ts';
import type { SyncConnection } from './connection.ts';
import type { SyncProfile } from './profile.ts';
import type { RemovalWatch } from './removal-watch.ts';
import type { SyncStatusReader } from './status.ts';

/**
 * Makes all that an account has on this device its notes in the cloud: every row is queued, sent, and counted. What stops
 * on the way goes on from there, also after a restart.
 */
export class Claiming {
  readonly #profile: SyncProfile;
  readonly #status: SyncStatusReader;
  readonly #connection: SyncConnection;
  readonly #removals: RemovalWatch;
  #running: Promise<DesktopSyncClaimResult> | null = null;
  #leaving = new AbortController();

  constructor(
    profile: SyncProfile,
    status: SyncStatusReader,
    connection: SyncConnection,
    removals: RemovalWatch,
  ) {
    this.#profile = profile;
    this.#status = status;
    this.#connection = connection;
    this.#removals = removals;
  }

  /** Whoever asks while one runs gets its answer. */
  claimLocalData(): Promise<DesktopSyncClaimResult> {
    this.#running ??= this.#claim().finally(() => {
      this.#running = null;
    });
    return this.#running;
  }

  /** The account is being left. It goes on with the next reconnection. */
  interrupt(): void {
    this.#leaving.abort();
    this.#leaving = new AbortController();
  }

  async #claim(): Promise<DesktopSyncClaimResult> {
    const profile = this.#profile;
    const { claims, options } = profile;
    const { signal } = this.#leaving;
    const attempt = { appVersion: options.appVersion, lastAttemptAt: new Date().toISOString() };
    const refuse = (error: string, update: Partial<DesktopSyncClaimState> | null, keep = true) => {
      profile.report(error, { keep });
      if (update) claims.write({ ...attempt, ...update, lastError: error });
      return this.#status.refuse(error);
    };

    if (profile.networkBlocked) return this.#status.refuseNetwork();
    if (!profile.enabled) return refuse('desktop_sync_disabled', null, false);
    const user = options.auth.getCurrentUserId();
    if (user === null) return refuse('desktop_sync_requires_authenticated_user', { status: 'paused' }, false);
    if (!profile.isVersionSupported) {
      return refuse('desktop_sync_version_unsupported', { status: 'blocked', userId: user });
    }
    if (profile.signedInUser() === null) {
      return this.#status.refuse('desktop_sync_claimed_for_different_user');
    }
    const claim = claims.read();
    if (profile.isClaimedByOther()) {
      return refuse('desktop_sync_claimed_for_different_user', {
        status: 'blocked',
        appVersion: claim.appVersion,
      });
    }
    // The cloud is deleting what would go up.
    if (profile.isDeleting) return this.#status.refuse('desktop_sync_busy');
    const isClaimed = claim.status === 'claimed';
    const enablesPersonal = isClaimed && claim.personalSyncEnabled === false;
    if (isClaimed && !enablesPersonal) return { ...(await this.#status.succeed()), upload: [] };

    claims.write({
      status: 'claiming',
      personalSyncEnabled: true,
      userId: user,
      ...attempt,
      lastError: null,
    });
    if (claim.status === 'never' || enablesPersonal) trackEvent('sync_enabled');
    const pause = (error: string) =>
      claims.write({ status: 'paused', userId: user, ...attempt, lastError: error });
    try {
      await this.#queueRows(profile.requireStore(), claim, enablesPersonal);
      const connected = await this.#connection.connect({ retryUploads: true });
      if (!connected.ok && !signal.aborted) {
        pause(connected.error ?? 'desktop_sync_connect_failed');
        return { ...connected, status: await this.#status.getStatus() };
      }
      return await this.#upload(profile.requireStore(), user, attempt, signal);
    } catch (error) {
      if (signal.aborted) return this.#status.refuse('desktop_sync_busy');
      console.error('[DesktopSync] claimLocalData failed:', error);
      const code = getDesktopSyncActionError(error);
      profile.report(code);
      pause(code);
      return this.#status.refuse(code);
    } finally {
      this.#status.claimUploadTotal = null;
      this.#status.claimRowsDrained = false;
    }
  }

  /** Once all rows are queued that is written down with them: what is missing from the queue then has gone up. */
  async #queueRows(
    store: DesktopSyncStore,
    claim: DesktopSyncClaimState,
    enablesPersonal: boolean,
  ): Promise<void> {
    const { dataStore } = store;
    await this.#connection.repair(store);
    const isQueued = await dataStore.getOptional(
      "SELECT 1 FROM __desktop_sync_store_meta WHERE key = 'claim_queued_at'",
    );
    const isResumed = claim.status === 'claiming' || claim.status === 'paused' || claim.status === 'blocked';
    if (isResumed && isQueued) return;
    // Team notes sync already, and the engine knows where it stands.
    const isAttached = enablesPersonal || (isResumed && claim.completedAt !== null);
    if (!isAttached) {
      this.#connection.release();
      await clearSyncState(store);
      await this.#removals.clearParked();
    }
    await dataStore.writeTransaction(async (transaction) => {
      await rebuildClaimUploadQueue(transaction, { personalOnly: isAttached });
      await transaction.execute(SET_META, ['claim_queued_at', new Date().toISOString()]);
    });
  }

  async #upload(
    store: DesktopSyncStore,
    user: string,
    attempt: Pick<DesktopSyncClaimState, 'appVersion' | 'lastAttemptAt'>,
    signal: AbortSignal,
  ): Promise<DesktopSyncClaimResult> {
    const { claims, files } = this.#profile;
    this.#status.claimUploadTotal = (await this.#status.readUploadQueue())?.count ?? 0;
    await waitForUploadQueueDrain(store.database, { signal });
    this.#status.claimRowsDrained = true;
    signal.throwIfAborted();
    // All that has to go up may take hours. Others' files arrive meanwhile, and whoever leaves doesn't wait for it.
    files.start();
    const left = new Promise<never>((_, reject) =>
      signal.addEventListener('abort', () => reject(signal.reason), { once: true }),
    );
    const blobUpload = await Promise.race([files.uploadNow(), left]);
    const tableRows = await countStoreSyncRows(store.dataStore);
    const rowsClaimed = Object.values(tableRows).reduce((sum, count) => sum + count, 0);

    this.#profile.lastError = undefined;
    // First: a later claim must never take it for its own.
    await store.dataStore.execute("DELETE FROM __desktop_sync_store_meta WHERE key = 'claim_queued_at'");
    await dropSentWrites(store.dataStore);
    claims.write({
      status: 'claimed',
      userId: user,
      ...attempt,
      completedAt: new Date().toISOString(),
      lastError: null,
      personalSyncEnabled: true,
      // Its files and rows are there again; a deletion from before has nothing left to do.
      cloudDeletionPendingAt: null,
    });
    trackEvent('sync_claim_completed', { note_count: tableRows.lecture_notes });
    return { ...(await this.#status.succeed()), claim: { rowsClaimed, tableRows, blobUpload }, upload: [] };
  }
}
