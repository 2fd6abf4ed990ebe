import type {
  DesktopSyncActionResult,
  DesktopSyncClaimResult,
  DesktopSyncStatus,
  UnappliedWriteCursor,
  UnappliedWritePage,
  UnappliedWritePreview,
} from '#bridge/contract/desktop-sync.ts';
import { getDatabasePaths } from '#main/database/paths.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { enqueuePersonalSyncRetry } from '../claim/claim-queue.ts';
import type { DesktopSyncRecoveryBundle } from '../recovery/bundle-record.ts';
import { areNotesOnlyHere, keepPersonalNotes } from '../recovery/kept-personal-notes.ts';
import type { DesktopSyncRecoveryRequiredError } from '../recovery/recovery-bundle.ts';
import { quarantineDesktopSyncStore } from '../recovery/store-quarantine.ts';
import { DEFAULT_DESKTOP_SYNC_CLAIM_STATE } from '../settings.ts';
import type { PowerSyncDataStore } from '../store/power-sync-data-store.ts';
import { openAccountNotes } from '../store/take-over.ts';
import { createUnappliedRecoveryCopy, previewUnappliedRecovery } from '../upload/unapplied-recovery.ts';
import { listUnappliedWrites } from '../upload/unapplied-writes.ts';
import { NETWORK_BLOCKED_ERROR } from './action-errors.ts';
import { assertBackendBindingIsSafe } from './backend-binding.ts';
import { Claiming } from './claiming.ts';
import { SyncConnection } from './connection.ts';
import { migrateLegacyProfileStore, shouldMigrateAppDb } from './legacy-profile.ts';
import { SyncProfile, type SyncServiceOptions } from './profile.ts';
import { RemovalWatch } from './removal-watch.ts';
import { SyncStatusReader } from './status.ts';
import { TeamSync } from './team-sync.ts';

/**
 * The notes of one account, and what keeps them in step with the cloud. The device's own notes never sync; their service
 * opens nothing, and only tells how things stand.
 */
export class DesktopSyncService {
  readonly #profile: SyncProfile;
  readonly #status: SyncStatusReader;
  readonly #removals: RemovalWatch;
  readonly #connection: SyncConnection;
  readonly #claiming: Claiming;
  readonly #team: TeamSync;
  #transition: Promise<unknown> = Promise.resolve();

  constructor(options: SyncServiceOptions) {
    const profile = new SyncProfile(options);
    const status = new SyncStatusReader(profile);
    const removals = new RemovalWatch(profile);
    const connection = new SyncConnection(profile, status, {
      scheduleRemovalSweep: () => removals.scheduleSweep(),
      onConnected: () => {
        removals.askAgain();
        return this.#resumeClaim();
      },
    });
    this.#profile = profile;
    this.#status = status;
    this.#removals = removals;
    this.#connection = connection;
    this.#claiming = new Claiming(profile, status, connection, removals);
    this.#team = new TeamSync(profile, status, connection, removals);
  }

  get accountId(): string | null {
    return this.#profile.accountId;
  }

  /** Opens the notes. Fails with a `DesktopSyncRecoveryRequiredError` when they belong to another cloud. */
  initializeStore(): Promise<void> {
    return this.#enqueueTransition(async () => {
      const { accountId, options, backendFingerprint, notes } = this.#profile;
      if (accountId === null || notes) return;
      migrateLegacyProfileStore(options.storePath, accountId);
      if (backendFingerprint !== null) await assertBackendBindingIsSafe(this.#profile, backendFingerprint);
      await this.#openNotes(accountId);
    });
  }

  /**
   * The user has agreed: the notes of the other cloud go into their bundle, and the account begins anew with this one. What
   * was in no cloud stays.
   */
  recoverBackendMismatch({
    bundle,
    mismatch,
  }: DesktopSyncRecoveryRequiredError): Promise<DesktopSyncRecoveryBundle> {
    return this.#enqueueTransition(async () => {
      const { accountId, options, backendFingerprint, claims, notes } = this.#profile;
      if (!bundle) throw new Error('Desktop sync recovery backups are incomplete');
      if (accountId === null || mismatch.expectedFingerprint !== backendFingerprint || notes) {
        throw new Error('Desktop sync recovery state is no longer current');
      }
      const { directory, movedFiles } = quarantineDesktopSyncStore(options.storePath, bundle);
      console.log(`[DesktopSync] Quarantined ${movedFiles.length} sync store file(s) at ${directory}`);
      if (bundle.storeDatabaseBackupPath && areNotesOnlyHere(claims.read())) {
        keepPersonalNotes(bundle.storeDatabaseBackupPath, options.storePath);
      }
      // From here on the next start finds nothing wrong any more.
      claims.write({
        ...DEFAULT_DESKTOP_SYNC_CLAIM_STATE,
        backendFingerprint,
        appVersion: options.appVersion,
      });
      await this.#openNotes(accountId);
      return bundle;
    });
  }

  /** An upload that is under way is given up, and made again after the next opening. */
  close(): Promise<void> {
    return this.#enqueueTransition(async () => {
      const profile = this.#profile;
      await profile.files.close();
      this.#connection.close();
      await this.#removals.close();
      const { notes } = profile;
      await notes?.close();
      profile.notes = null;
    });
  }

  /** The account is being left, or Orvo ends: nobody shall wait for the cloud. All goes on next time. */
  endLongWork(): void {
    this.#claiming.interrupt();
    this.#connection.interrupt();
  }

  getDataStore(): DataStore | null {
    return this.#profile.notes?.dataStore ?? null;
  }

  getStatus(): Promise<DesktopSyncStatus> {
    return this.#status.getStatus();
  }

  connect(options?: { retryUploads?: boolean }): Promise<DesktopSyncActionResult> {
    return this.#connection.connect(options);
  }

  disconnect(): Promise<DesktopSyncActionResult> {
    return this.#connection.disconnect();
  }

  /** Personal notes don't sync on this device any more. Nothing is deleted, and team spaces go on. */
  async pausePersonalSync(): Promise<DesktopSyncActionResult> {
    const { claims, files, networkBlocked } = this.#profile;
    const user = this.#profile.signedInUser();
    const claim = claims.read();
    if (user === null || claim.userId !== user) {
      return this.#status.refuse('desktop_sync_claimed_for_different_user');
    }
    if (claim.status !== 'claimed' || claim.cloudDeletionPendingAt)
      return this.#status.refuse('desktop_sync_busy');
    claims.write({ personalSyncEnabled: false });
    await files.close();
    const disconnected = await this.disconnect();
    if (!disconnected.ok || networkBlocked) return disconnected;
    const connected = await this.connect();
    if (connected.ok) files.start();
    return connected;
  }

  /** After the start, a sign-in, or when the account may see other team spaces. Never fails. */
  async autoReconnect(): Promise<void> {
    const { enabled, networkBlocked, files, claims } = this.#profile;
    if (
      !enabled ||
      networkBlocked ||
      this.#profile.signedInUser() === null ||
      this.#profile.isClaimedByOther()
    )
      return;
    try {
      const { status } = claims.read();
      if (status === 'claimed') {
        const { ok } = await this.connect();
        if (ok) files.start();
      }
      if (status === 'claiming' || status === 'paused') await this.claimLocalData();
    } catch (error) {
      console.warn('[DesktopSync] reconnecting failed:', error);
    }
  }

  /** The computer has slept, or has a network again. Never fails. */
  async renewConnection(): Promise<void> {
    await this.#connection
      .renew()
      .catch((error) => console.warn('[DesktopSync] renewing the connection failed:', error));
    await this.autoReconnect();
  }

  async claimLocalData(): Promise<DesktopSyncClaimResult> {
    await this.#team.activationEnded();
    return this.#claiming.claimLocalData();
  }

  ensureTeamspaceSync(): Promise<DesktopSyncActionResult> {
    return this.#team.ensureTeamspaceSync();
  }

  disconnectAndDeleteCloud(): Promise<DesktopSyncActionResult> {
    return this.#team.disconnectAndDeleteCloud();
  }

  /** Sends all personal rows once more; nobody knows yet whether the cloud takes them now. */
  async retryPersonalSync(): Promise<{ queued: number }> {
    const profile = this.#profile;
    if (profile.networkBlocked) throw new Error(NETWORK_BLOCKED_ERROR);
    const user = profile.signedInUser();
    const claim = profile.claims.read();
    if (!profile.enabled || !profile.store || user === null || claim.userId !== user) {
      throw new Error('desktop_sync_recovery_auth_required');
    }
    if (!profile.isVersionSupported) throw new Error('desktop_sync_version_unsupported');
    if (claim.status !== 'claimed' || claim.personalSyncEnabled === false || claim.cloudDeletionPendingAt) {
      throw new Error('desktop_sync_personal_sync_required');
    }
    const queued = await enqueuePersonalSyncRetry(profile.store.dataStore, user);
    await this.connect({ retryUploads: true });
    return { queued };
  }

  async listUnappliedWrites(cursor?: UnappliedWriteCursor | null): Promise<UnappliedWritePage> {
    const { store } = this.#profile;
    if (!store) throw new Error('Account sync store is unavailable');
    return listUnappliedWrites(store.dataStore, cursor);
  }

  async previewUnappliedWrite(id: string): Promise<UnappliedWritePreview> {
    const { store, user } = this.#requireOwnStore();
    return previewUnappliedRecovery(store, user, id);
  }

  async recoverUnappliedWrite(id: string, title: string): Promise<{ noteId: string }> {
    const { store, user } = this.#requireOwnStore();
    return createUnappliedRecoveryCopy(store, user, id, title);
  }

  /**
   * Whether notes that move into this account must be known to be in the cloud before they go from where they were. May
   * change at any time, so each step of a move asks again.
   */
  requiresTransferRemoteConfirmation(spaceId: string | null): boolean {
    if (spaceId !== null) return true;
    if (this.accountId === null) return false;
    const { status, personalSyncEnabled, cloudDeletionPendingAt } = this.#profile.claims.read();
    if (cloudDeletionPendingAt || status === 'claiming') return true;
    return status === 'claimed' && personalSyncEnabled !== false;
  }

  canVerifyTransfersRemotely(): boolean {
    const { enabled, networkBlocked } = this.#profile;
    return enabled && !networkBlocked && this.#profile.signedInUser() !== null;
  }

  async #openNotes(accountId: string): Promise<void> {
    const profile = this.#profile;
    const { options, backendFingerprint, claims } = profile;
    const { storePath, care, openWorker, onTextsReplaced, onFetched } = options;
    profile.notes = await openAccountNotes({
      storePath,
      backendFingerprint,
      owner: { accountId, onTextsReplaced, onFetched },
      ...(shouldMigrateAppDb(storePath, accountId) && { copiedDatabase: getDatabasePaths().dbPath }),
      ...(openWorker && { openWorker }),
      ...(care && { care }),
    });
    if (backendFingerprint !== null && claims.read().backendFingerprint !== backendFingerprint) {
      claims.write({ backendFingerprint });
    }
    const { store } = profile;
    if (!store) return;
    // A copy from before sync was put back: what it holds may not be in the cloud.
    if (
      profile.notes.isNewToEngine &&
      claims.read().status === 'claimed' &&
      profile.isPersonalSyncEnabled()
    ) {
      claims.write({ status: 'claiming', completedAt: null });
    }
    profile.files.attach(store);
    this.#removals.listen(store);
    this.#connection.listen(store);
    await store.dataStore.tellTextsLeft();
  }

  #requireOwnStore(): { store: PowerSyncDataStore; user: string } {
    const user = this.#profile.signedInUser();
    const { store } = this.#profile;
    if (!store || user === null) throw new Error('desktop_sync_recovery_auth_required');
    return { store: store.dataStore, user };
  }

  /** One that waited too long for the network goes on once it is back. */
  #resumeClaim(): void {
    if (['paused', 'claiming'].includes(this.#profile.claims.read().status)) void this.claimLocalData();
  }

  #enqueueTransition<T>(transition: () => Promise<T>): Promise<T> {
    const result = this.#transition.then(transition);
    this.#transition = result.catch(() => {});
    return result;
  }
}
