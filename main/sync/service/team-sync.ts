import type { DesktopSyncActionResult } from '#bridge/contract/desktop-sync.ts';
import { buildSyncBlobR2KeyPrefix, LOCAL_SYNC_BLOB_USER } from '#main/foundation/records/blob-keys.ts';
import { DesktopSyncBlobClient } from '../files/blob-client.ts';
import { clearSyncState } from '../store/sync-state.ts';
import { getDesktopSyncActionError } from './action-errors.ts';
import type { SyncConnection } from './connection.ts';
import type { SyncProfile } from './profile.ts';
import type { RemovalWatch } from './removal-watch.ts';
import type { SyncStatusReader } from './status.ts';

/** Team spaces sync on every device of their members, whether or not their personal notes do. */
export class TeamSync {
  readonly #profile: SyncProfile;
  readonly #status: SyncStatusReader;
  readonly #connection: SyncConnection;
  readonly #removals: RemovalWatch;
  #activating: Promise<DesktopSyncActionResult> | null = null;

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

  /** Several ask at the same moment; a second activation would drop what was written since the first. */
  ensureTeamspaceSync(): Promise<DesktopSyncActionResult> {
    this.#activating ??= this.#activate().finally(() => {
      this.#activating = null;
    });
    return this.#activating;
  }

  /** An activation sets the whole sync up anew; nothing else may do so meanwhile. */
  async activationEnded(): Promise<void> {
    while (this.#activating) await this.#activating;
  }

  async #activate(): Promise<DesktopSyncActionResult> {
    const profile = this.#profile;
    const { claims, files, options } = profile;
    if (profile.networkBlocked) return this.#status.refuseNetwork();
    if (!profile.enabled) return this.#status.refuse('desktop_sync_disabled');
    const user = options.auth.getCurrentUserId();
    if (user === null) return this.#status.refuse('desktop_sync_requires_authenticated_user');
    if (!profile.isVersionSupported) return this.#status.refuse('desktop_sync_version_unsupported');
    if (profile.isClaimedByOther() || profile.signedInUser() === null) {
      return this.#status.refuse('desktop_sync_claimed_for_different_user');
    }
    if (profile.isDeleting) return this.#status.refuse('desktop_sync_busy');
    const { status, lastError } = claims.read();
    if (status === 'blocked') return this.#status.refuse(lastError ?? 'desktop_sync_blocked');
    if (status !== 'never') {
      const result = await this.#connection.connect();
      if (result.ok) files.start();
      return result;
    }

    try {
      // What was written until now is personal, and stays here until the user wants it to sync.
      this.#connection.release();
      await clearSyncState(profile.requireStore(), { keepTeamChanges: true });
    } catch (error) {
      console.error('[DesktopSync] teamspace sync activation failed:', error);
      profile.lastError = getDesktopSyncActionError(error);
      return this.#status.refuse(profile.lastError);
    }
    const connected = await this.#connection.connect();
    if (!connected.ok) return connected;
    const now = new Date().toISOString();
    claims.write({
      status: 'claimed',
      userId: user,
      appVersion: options.appVersion,
      completedAt: now,
      lastAttemptAt: now,
      lastError: null,
      personalSyncEnabled: false,
    });
    files.start();
    return this.#status.succeed();
  }

  /** Deletes the account's personal data in the cloud. All that is on this device stays. */
  async disconnectAndDeleteCloud(): Promise<DesktopSyncActionResult> {
    await this.activationEnded();
    const profile = this.#profile;
    const { claims, options } = profile;
    const refuse = (error: string) => {
      profile.report(error, { keep: false });
      return this.#status.refuse(error);
    };
    if (profile.networkBlocked) return this.#status.refuseNetwork();
    if (!profile.enabled) return refuse('desktop_sync_disabled');
    const claim = claims.read();
    if (claim.status === 'claiming') return refuse('desktop_sync_claim_in_progress');
    if (options.auth.getCurrentUserId() === null) return refuse('desktop_sync_requires_authenticated_user');
    if (profile.signedInUser() === null || profile.isClaimedByOther()) {
      return refuse('desktop_sync_claimed_for_different_user');
    }
    if (profile.isDeleting) return refuse('desktop_sync_busy');

    profile.isDeleting = true;
    try {
      // Only a device that stands apart since then may leave it out: else it would follow the cloud and delete its notes.
      if (!claim.cloudDeletionPendingAt || claim.status !== 'never') await this.#tearDown();
      await new DesktopSyncBlobClient(options.auth).deleteAllCloudData();
      profile.lastError = undefined;
      claims.write({ userId: null, lastError: null, cloudDeletionPendingAt: null });
    } catch (error) {
      console.error('[DesktopSync] disconnectAndDeleteCloud failed:', error);
      const code = getDesktopSyncActionError(error);
      profile.report(code);
      claims.write({ lastError: code });
      return await this.#status.refuse(code);
    } finally {
      profile.isDeleting = false;
    }
    await this.#reactivate();
    return this.#status.succeed();
  }

  /** Before the deletion: its removals must find nobody who listens. */
  async #tearDown(): Promise<void> {
    const { claims, files, options, accountId } = this.#profile;
    const store = this.#profile.requireStore();
    await files.close();
    // The bytes are about to leave the cloud. Those of team spaces stay there.
    await store.dataStore.execute(
      `UPDATE file_refs SET r2_key = ? || id WHERE channel_id IS NULL AND substr(r2_key, 1, ?) <> ?`,
      [LOCAL_PREFIX, LOCAL_PREFIX.length, LOCAL_PREFIX],
    );
    this.#connection.release();
    await clearSyncState(store, { keepTeamChanges: true });
    await this.#removals.clearParked();
    files.attach(store);
    const now = new Date().toISOString();
    claims.write({
      status: 'never',
      userId: accountId,
      appVersion: options.appVersion,
      completedAt: null,
      lastAttemptAt: now,
      lastError: null,
      cloudDeletionPendingAt: now,
    });
  }

  /** The account may still be in team spaces. */
  async #reactivate(): Promise<void> {
    const failed = (reason: unknown) =>
      console.error('[DesktopSync] teamspace sync reactivation failed:', reason);
    try {
      const { dataStore } = this.#profile.requireStore();
      if (!(await dataStore.getOptional('SELECT 1 FROM channels LIMIT 1'))) return;
      const result = await this.ensureTeamspaceSync();
      if (!result.ok) failed(result.error ?? 'unknown');
    } catch (error) {
      failed(error);
    }
  }
}

/** Of files that are only on a device. */
const LOCAL_PREFIX = buildSyncBlobR2KeyPrefix(LOCAL_SYNC_BLOB_USER);
