import * as v from 'valibot';
import { accountDomain, named, operation, unchecked } from './operation.ts';

/**
 * What became of turning sync on. `never`: not yet, or given up again. `claiming`: all rows are on their way up.
 * `paused`: that was interrupted and goes on later. `blocked`: refused until the user does something about it.
 */
export type DesktopSyncClaimStatus = 'never' | 'claiming' | 'claimed' | 'paused' | 'blocked';

export interface DesktopSyncClaimState {
  status: DesktopSyncClaimStatus;
  userId: string | null;
  appVersion: string | null;
  lastAttemptAt: string | null;
  completedAt: string | null;
  /** Mostly a `DesktopSyncErrorCode`. */
  lastError: string | null;
  /** False: only team spaces sync on this device. Absent in old records, where it is on. */
  personalSyncEnabled?: boolean;
  /** Names the cloud that the notes are bound to. */
  backendFingerprint: string | null;
  /** The user wants the personal data in the cloud deleted, and the cloud hasn't confirmed it yet. */
  cloudDeletionPendingAt: string | null;
}

export type DesktopSyncErrorCode =
  | 'desktop_sync_disabled'
  | 'desktop_sync_network_blocked'
  | 'desktop_sync_version_unsupported'
  | 'desktop_sync_claimed_for_different_user'
  | 'desktop_sync_busy'
  | 'desktop_sync_claim_in_progress'
  | 'desktop_sync_requires_authenticated_user'
  | 'desktop_sync_connect_failed'
  | 'desktop_sync_blocked'
  | 'desktop_sync_backend_mismatch'
  | 'desktop_sync_upload_timeout'
  | 'desktop_sync_recovery_auth_required'
  | 'desktop_sync_personal_sync_required';

export interface SyncProgress {
  total: number;
  done: number;
}

/** Of files on their way from or to the cloud. */
export interface FileSyncProgress extends SyncProgress {
  failed: number;
}

/** Parts that may be missing are absent then, not zero. */
export interface DesktopSyncStatus {
  /** Whether Orvo is set up to sync at all. The rest is about the notes that the call is for. */
  enabled: boolean;
  networkBlocked?: true;
  /** Their store is open. */
  initialized: boolean;
  connected: boolean;
  dbPath: string | null;
  appVersion: string;
  claim: DesktopSyncClaimState;
  lastError?: string;
  minSupportedAppVersion: string;
  sdkVersion?: string;
  /** Changes that wait for their upload. */
  uploadQueue?: { count: number; size?: number };
  /** Changes that the cloud didn't take, or wasn't to get: see `listUnappliedWrites`. */
  unappliedWriteCount?: number;
  blobReplication?: FileSyncProgress;
  blobUpload?: FileSyncProgress;
  /** The rows of a claim that runs. */
  claimUpload?: SyncProgress;
  /** ISO time. */
  lastSyncedAt?: string;
  /** What has kept data from flowing for a while, in the engine's words. */
  dataFlowError?: { download?: string; upload?: string };
}

export interface DesktopSyncActionResult {
  ok: boolean;
  /** After the action. */
  status: DesktopSyncStatus;
  /** With `ok` false: a `DesktopSyncErrorCode`, or the words of the failure. */
  error?: string;
}

export interface DesktopSyncClaimResult extends DesktopSyncActionResult {
  claim?: {
    rowsClaimed: number;
    tableRows: Record<string, number>;
    blobUpload: FileSyncProgress;
  };
  upload?: [];
}

/** A change of this device that isn't in the cloud. */
export interface UnappliedWrite {
  id: string;
  table: string;
  rowId: string;
  /** `personal_sync_disabled`, `stale_hlc` and others. */
  reason: string;
  createdAt: string;
  operationJson: string;
}

export interface UnappliedWriteCursor {
  createdAt: string;
  id: string;
}

/** At most 25, newest first. */
export interface UnappliedWritePage {
  items: UnappliedWrite[];
  nextCursor: UnappliedWriteCursor | null;
}

export interface UnappliedWritePreview {
  currentExists: boolean;
  currentDeleted: boolean;
  fields: { field: 'title' | 'content_text'; saved: string; current: string | null; matches: boolean }[];
}

const archiveId = named('archiveId', unchecked<string>());

export const desktopSync = accountDomain<DesktopSyncEvents>().operations({
  getStatus: operation([]).answers<DesktopSyncStatus>(),
  /** Also tries again at once what the cloud refused. */
  connect: operation([]).answers<DesktopSyncActionResult>(),
  disconnect: operation([]).answers<DesktopSyncActionResult>(),
  /** Turns sync on for the account's own notes; answers once they are in the cloud. */
  claimLocalData: operation([]).answers<DesktopSyncClaimResult>(),
  /** On this device; team spaces go on. */
  pausePersonalSync: operation([]).answers<DesktopSyncActionResult>(),
  /** Deletes the personal data in the cloud, which other devices may need. All that is on this device stays. */
  disconnectAndDelete: operation([]).answers<DesktopSyncActionResult>({ insideOnly: true }),
  /** Sends all personal notes again. */
  retryPersonalSync: operation([]).answers<{ queued: number }>(),
  listUnappliedWrites: operation([
    v.nullish(unchecked<UnappliedWriteCursor>()),
  ]).answers<UnappliedWritePage>(),
  previewUnappliedWrite: operation([archiveId]).answers<UnappliedWritePreview>(),
  /** Makes a note of it, under this title. The same change always answers the same note. */
  recoverUnappliedWrite: operation([archiveId, unchecked<string>()]).answers<{ noteId: string }>(),
});

/** A committed write changed these tables of one account's store (null: the device's own). */
export interface DesktopSyncStoreChange {
  accountId: string | null;
  tables: string[];
  /** Whose rows in `lecture_notes` and `note_components` were written. Absent: it may be any note's. */
  noteIds?: string[];
  /** The window that hears this has asked for the write itself, and the answer that follows tells what came of it. */
  isOwn?: boolean;
}

export interface DesktopSyncEvents {
  storeChanged: DesktopSyncStoreChange;
}
