import type { DesktopSyncActionResult } from '#bridge/contract/desktop-sync.ts';
import { runForNoPage } from '#bridge/server/events.ts';
import { runWithoutAccount } from '#main/database/operation-context.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { withTimeLimit } from '#main/foundation/time-limit.ts';
import { trackDiagnosticEvent, trackEvent } from '#main/telemetry/analytics.ts';
import { countStoreSyncRows } from '../claim/claim-queue.ts';
import { CONNECT_PATIENCE_MS, STREAM_RESUBSCRIBE_MIN_INTERVAL_MS } from '../constants.ts';
import { DesktopSyncStreams } from '../download/streams.ts';
import type { DesktopSyncStore } from '../store/open-store.ts';
import { repairFileReferenceScopes, repairMissingSyncIds } from '../store/store-repairs.ts';
import { OrvoPowerSyncConnector } from '../upload/connector.ts';
import { getDesktopSyncActionError } from './action-errors.ts';
import { CheckpointWatch } from './checkpoint-watch.ts';
import type { SyncProfile } from './profile.ts';
import type { SyncStatusReader } from './status.ts';

interface ConnectionNeeds {
  /** The cloud may have taken rows away while nobody listened. */
  scheduleRemovalSweep(): void;
  /** The network is back. */
  onConnected(): unknown;
}

/** Attaches the open store to the sync service. The engine then sends, receives and reconnects by itself. */
export class SyncConnection {
  readonly #profile: SyncProfile;
  readonly #status: SyncStatusReader;
  readonly #needs: ConnectionNeeds;
  readonly #streams = new DesktopSyncStreams();
  #connector: OrvoPowerSyncConnector | null = null;
  #stopListening: (() => void) | null = null;
  #isReported = false;
  #resubscribedAt = 0;
  #repairs: Promise<void> | null = null;
  readonly #checkpoints = new CheckpointWatch(() => this.renew());

  constructor(profile: SyncProfile, status: SyncStatusReader, needs: ConnectionNeeds) {
    this.#profile = profile;
    this.#status = status;
    this.#needs = needs;
  }

  async connect({ retryUploads = false } = {}): Promise<DesktopSyncActionResult> {
    const profile = this.#profile;
    if (profile.networkBlocked) return this.#status.refuseNetwork();
    if (!profile.enabled) return this.#refuse('desktop_sync_disabled', { keep: false });
    if (!profile.isVersionSupported) return this.#refuse('desktop_sync_version_unsupported');
    if (profile.signedInUser() === null) {
      return this.#status.refuse('desktop_sync_claimed_for_different_user');
    }
    if (profile.isClaimedByOther()) return this.#refuse('desktop_sync_claimed_for_different_user');
    try {
      const store = profile.requireStore();
      // What the engine starts now goes on for long; it belongs to no window and to no work of an account.
      await runWithoutAccount(() => runForNoPage(() => this.#connect(store, retryUploads)));
      profile.files.attach(store);
      this.#needs.scheduleRemovalSweep();
      profile.lastError = undefined;
      return await this.#status.succeed();
    } catch (error) {
      console.error('[DesktopSync] connect failed:', error);
      return this.#refuse(getDesktopSyncActionError(error));
    }
  }

  async disconnect(): Promise<DesktopSyncActionResult> {
    try {
      const database = this.#profile.store?.database;
      // Also while it only tries to connect.
      if (database) {
        this.#connector?.abortInFlight();
        await database.disconnect();
        this.#status.rest();
      }
      this.#profile.lastError = undefined;
      return await this.#status.succeed();
    } catch (error) {
      return this.#refuse(getDesktopSyncActionError(error));
    }
  }

  /** What was connected over an earlier network is dead, which else would show only after minutes. */
  async renew(): Promise<void> {
    const { store } = this.#profile;
    if (!store || !this.#connector) return;
    this.#connector.abortInFlight();
    await store.database.disconnect();
    await this.connect({ retryUploads: true });
  }

  /** Hears of each new connection, for as long as the store is open. */
  listen(store: DesktopSyncStore): void {
    this.#isReported = store.database.connected;
    this.#status.follow(store.database.currentStatus);
    this.#stopListening = store.database.registerListener({
      statusChanged: (status) => {
        this.#status.follow(status);
        const { connected } = status;
        if (connected) void this.#checkpoints.look(store.dataStore);
        else this.#checkpoints.stop();
        if (connected && !this.#isReported) this.#onNewConnection(store);
        this.#isReported = connected === true;
      },
    });
  }

  /** Before any row is sent. */
  repair({ dataStore }: DesktopSyncStore): Promise<void> {
    this.#repairs ??= repairStore(dataStore, this.#profile.accountId);
    return this.#repairs;
  }

  /** Whoever waits for the cloud waits no longer; the engine tries again by itself. */
  interrupt(): void {
    this.#connector?.abortInFlight();
  }

  /** Before the store closes, or its sync state is cleared. */
  release(): void {
    this.#streams.dispose();
    this.#connector?.abortInFlight();
    this.#isReported = false;
  }

  close(): void {
    this.#stopListening?.();
    this.#stopListening = null;
    this.#checkpoints.stop();
    this.release();
    this.#connector = null;
    this.#repairs = null;
  }

  async #connect(opened: DesktopSyncStore, retryUploads: boolean): Promise<void> {
    const { options, files } = this.#profile;
    const { database, dataStore } = opened;
    await this.repair(opened);
    await this.#streams.configure(database, this.#profile.isPersonalSyncEnabled());
    this.#connector ??= new OrvoPowerSyncConnector({
      auth: options.auth,
      store: dataStore,
      isPersonalSyncEnabled: () => this.#profile.isPersonalSyncEnabled(),
      hasSentAll: () => this.#profile.claims.read().completedAt !== null,
      onBatchAcknowledged: () => files.continueUploads(),
    });
    if (retryUploads) this.#connector.resetUploadRetry();
    // Its own attempts may be far apart.
    if (database.connected) return;
    const connecting = database.connect(this.#connector, { includeDefaultStreams: false });
    await withTimeLimit(connecting, CONNECT_PATIENCE_MS);
  }

  #refuse(error: string, options?: { keep: boolean }): Promise<DesktopSyncActionResult> {
    this.#profile.report(error, options);
    return this.#status.refuse(error);
  }

  #onNewConnection(store: DesktopSyncStore): void {
    this.#resubscribeLostStreams().catch((error) =>
      console.error('[DesktopSync] stream resubscription failed:', error),
    );
    void Promise.resolve(this.#profile.options.onAccessRefresh?.()).catch(() => {});
    void this.#reportConnection(store);
    this.#needs.onConnected();
  }

  async #reportConnection({ dataStore }: DesktopSyncStore): Promise<void> {
    const is_initial_sync = this.#profile.claims.read().status !== 'claimed';
    try {
      const { lecture_notes } = await countStoreSyncRows(dataStore);
      trackEvent('sync_connected', { is_initial_sync, note_count: lecture_notes });
    } catch (error) {
      console.error('[Analytics] Failed to count synced notes:', error);
    }
  }

  /** The rows of a stream that the engine has dropped would vanish here; each drop ends the connection. */
  async #resubscribeLostStreams(): Promise<void> {
    if (Date.now() - this.#resubscribedAt < STREAM_RESUBSCRIBE_MIN_INTERVAL_MS) return;
    const lost = await this.#streams.findLost();
    if (lost.length === 0) return;
    this.#resubscribedAt = Date.now();
    const names = lost.join(', ');
    console.warn(`[DesktopSync] sync engine dropped stream subscription(s): ${names}; resubscribing`);
    trackDiagnosticEvent('sync_stream_lost', { streams: lost.join(',') });
    await this.connect();
  }
}

/** Once for each opening. What can't be mended now syncs as it is. */
async function repairStore(store: DataStore, accountId: string | null): Promise<void> {
  try {
    await repairMissingSyncIds(store);
    await repairFileReferenceScopes(store, accountId);
  } catch (error) {
    console.error('[DesktopSync] Rows could not be made ready for sync:', error);
  }
}
