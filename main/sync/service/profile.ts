import type { WorkerOpener } from '@powersync/node';
import type { DesktopSyncErrorCode } from '#bridge/contract/desktop-sync.ts';
import type { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import { getAudioRecordingService } from '#main/audio/encoding/live-encoder.ts';
import type { CareOptions } from '#main/database/copies/care.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import { isSupportedDesktopSyncVersion } from '../app-version.ts';
import { DesktopSyncClaimStateStore } from '../claim/claim-state.ts';
import {
  currentBackendFingerprint,
  isDesktopSyncEnabled,
  isDesktopSyncNetworkBlocked,
} from '../configuration.ts';
import { DesktopSyncBlobClient } from '../files/blob-client.ts';
import { FileReplication } from '../files/replication.ts';
import type { DesktopSyncStore } from '../store/open-store.ts';
import type { ReplacedText } from '../store/power-sync-data-store.ts';
import type { AccountNotes } from '../store/take-over.ts';
import { classifyDesktopSyncAnalyticsError } from './action-errors.ts';

export interface SyncServiceOptions {
  /** Null is the device itself, whose notes never sync. */
  readonly accountId: string | null;
  readonly auth: AuthService;
  /** The whole path of the account's notes. */
  readonly storePath: string;
  /** Its folders of files, and of what belongs to them. */
  readonly storageRoot: string;
  readonly appVersion: string;
  /** Absent: the engine starts its threads itself. */
  readonly openWorker?: WorkerOpener;
  readonly care?: CareOptions;
  /** Runs work inside the account, while its notes are open. */
  run<T>(work: () => T | Promise<T>): Promise<T>;
  /** Others wrote into notes that may be open here. */
  onTextsReplaced?(texts: readonly ReplacedText[]): Promise<void>;
  /** Something was fetched, and may wait until all is sent that was written here. */
  onFetched?(): void;
  /** A channel was closed to the user, and what the cloud never got of it is in personal notes now. */
  onUnsentKept?(): void;
  /** At each new connection: the account may be in other workspaces now. */
  onAccessRefresh?(): unknown;
}

/** What the parts of one account's sync service share. */
export class SyncProfile {
  readonly options: SyncServiceOptions;
  readonly claims: DesktopSyncClaimStateStore;
  readonly enabled = isDesktopSyncEnabled();
  readonly networkBlocked = isDesktopSyncNetworkBlocked();
  readonly backendFingerprint = currentBackendFingerprint();
  readonly files: FileReplication;
  notes: AccountNotes | null = null;
  /** Of the last action that the user should know of. */
  lastError: string | undefined;
  /** A deletion of the cloud's data is running. */
  isDeleting = false;

  constructor(options: SyncServiceOptions) {
    this.options = options;
    this.claims = new DesktopSyncClaimStateStore(options.accountId);
    this.files = new FileReplication({
      client: new DesktopSyncBlobClient(options.auth),
      recorder: getAudioRecordingService(),
      storageRoot: options.storageRoot,
      run: options.run,
      signedInUser: () => this.signedInUser(),
      isPersonalSyncEnabled: () => this.isPersonalSyncEnabled(),
    });
  }

  get accountId(): string | null {
    return this.options.accountId;
  }

  get store(): DesktopSyncStore | null {
    return this.notes?.synced ?? null;
  }

  requireStore(): DesktopSyncStore {
    if (!this.store) throw new Error('PowerSync store is not initialized');
    return this.store;
  }

  /** The account that is signed in where this service works for it; null also where somebody else is. */
  signedInUser(): string | null {
    const user = this.options.auth.getCurrentUserId();
    return user !== null && user === this.accountId ? user : null;
  }

  isClaimedByOther(): boolean {
    const { userId } = this.claims.read();
    return userId !== null && userId !== this.options.auth.getCurrentUserId();
  }

  get isVersionSupported(): boolean {
    return isSupportedDesktopSyncVersion(this.options.appVersion);
  }

  /** Both ways. Nobody's own notes go up before that was asked for, also when team spaces are connected first. */
  isPersonalSyncEnabled(): boolean {
    const { status, personalSyncEnabled } = this.claims.read();
    return status !== 'never' && personalSyncEnabled !== false;
  }

  /** Counts a refusal or failure, and shows it in the status when it is to be kept. */
  report(error: DesktopSyncErrorCode | string, { keep = true } = {}): void {
    if (keep) this.lastError = error;
    trackEvent('sync_error', {
      code: error.slice(0, 100),
      error_type: classifyDesktopSyncAnalyticsError(error),
    });
  }
}
