/*
 * Turns the raw sync status of an account into what the settings display. deriveSyncView counts
 * the waiting work and settles on one presentation; the caller then hands status and view to
 * syncTitle, syncSubtitle and deriveSyncProgress for the words and the progress rows. SYNC_LOOKS
 * holds the fixed part of each presentation, while the functions add what depends on the status.
 * Nothing here keeps state, so the same status gives the same result.
 */
import type { DesktopSyncStatus, SyncProgress } from '#bridge/contract/desktop-sync.ts';
import type { enSync } from '#resources/texts/common/en-sync.ts';

/** How an account's sync stands, in the words that the user reads. */
export type SyncPresentation =
  | 'signedOut'
  | 'deletePending'
  | 'never'
  | 'claiming'
  | 'paused'
  | 'blocked'
  | 'reconnecting'
  | 'stalled'
  | 'syncing'
  | 'upToDate'
  | 'deleting';

export interface SyncView {
  presentation: SyncPresentation;
  /** Files that still come to this device, and those that go up. */
  blobPending: number;
  blobUploadPending: number;
  /** Changes of notes and folders that wait. */
  pendingUploads: number;
}

export interface SyncProgressRow extends SyncProgress {
  labelKey: SyncText;
}

/**
 * Just the text keys that start with "sync", so a misspelt or removed key fails at compile time.
 */
export type SyncText = Extract<keyof typeof enSync, `sync${string}`>;
export type SyncTone = 'success' | 'active' | 'warning' | 'muted';

interface SyncLook {
  title: SyncText;
  subtitle: SyncText;
  /**
   * Absent where the presentation has no pill.
   */
  pill?: SyncText;
  tone: SyncTone;
}

/**
 * The Record type demands an entry for each presentation, so a new one doesn't compile without a
 * look. syncSubtitle reads the subtitle from here only for presentations that its switch has no
 * case for.
 */
export const SYNC_LOOKS: Readonly<Record<SyncPresentation, SyncLook>> = {
  signedOut: { title: 'syncHeroTitle', subtitle: 'syncSignInRequired', tone: 'muted' },
  deletePending: {
    title: 'syncHeroDeletePending',
    subtitle: 'syncDeletePendingDescription',
    tone: 'warning',
  },
  never: { title: 'syncHeroTitle', subtitle: 'syncStartDescription', tone: 'muted' },
  claiming: { title: 'syncHeroClaiming', subtitle: 'syncClaimingDescription', tone: 'active' },
  paused: { title: 'syncHeroPaused', subtitle: 'syncError', pill: 'syncPillPaused', tone: 'warning' },
  blocked: { title: 'syncHeroBlocked', subtitle: 'syncError', pill: 'syncPillBlocked', tone: 'warning' },
  reconnecting: {
    title: 'syncHeroReconnecting',
    subtitle: 'syncReconnecting',
    pill: 'syncPillReconnecting',
    tone: 'muted',
  },
  stalled: { title: 'syncHeroStalled', subtitle: 'syncError', pill: 'syncPillStalled', tone: 'warning' },
  syncing: { title: 'syncHeroSyncing', subtitle: 'syncError', pill: 'syncPillConnected', tone: 'active' },
  upToDate: {
    title: 'syncUpToDate',
    subtitle: 'syncUpToDateSubtitle',
    pill: 'syncPillConnected',
    tone: 'success',
  },
  deleting: { title: 'syncHeroDeleting', subtitle: 'syncDeletingDescription', tone: 'active' },
};

/**
 * Keyed by plain strings because the error codes are open-ended: a code without an entry yields
 * undefined, and each lookup supplies its own fallback.
 */
const ERRORS: Readonly<Record<string, SyncText>> = {
  desktop_sync_requires_authenticated_user: 'syncSignInRequired',
  desktop_sync_version_unsupported: 'syncVersionUnsupported',
  desktop_sync_claimed_for_different_user: 'syncDifferentUser',
  desktop_sync_backend_mismatch: 'syncBackendMismatch',
};

/** What a failed file waits for is another try, so it counts: not all is the same on all devices yet. */
const pendingOf = (progress?: SyncProgress) => (progress ? Math.max(0, progress.total - progress.done) : 0);

export function deriveSyncView(status: DesktopSyncStatus, isSignedIn: boolean): SyncView {
  // A total of 4 with 1 done leaves 3 pending. Missing progress or a missing queue counts as 0,
  // and done above total can't push the count below 0.
  const pending = {
    blobPending: pendingOf(status.blobReplication),
    blobUploadPending: pendingOf(status.blobUpload),
    pendingUploads: status.uploadQueue?.count ?? 0,
  };
  const hasPending = Object.values(pending).some((count) => count > 0);
  // Being signed out outranks whatever the status says, yet the counts are still filled in.
  return { ...pending, presentation: isSignedIn ? presentationOf(status, hasPending) : 'signedOut' };
}

/**
 * The order of the checks is the order of precedence, and the first match wins. Moving one changes
 * what the user sees when several conditions hold together.
 */
function presentationOf(status: DesktopSyncStatus, hasPending: boolean): SyncPresentation {
  const { claim, connected, dataFlowError } = status;
  if (claim.cloudDeletionPendingAt) return 'deletePending';
  // Every claim status but 'claimed' is passed through as the presentation, so such a status must
  // also be a member of SyncPresentation.
  if (claim.status !== 'claimed') return claim.status;
  if (isPersonalSyncOff(status)) return 'never';
  if (!connected) return 'reconnecting';
  // Comes after the connection check, so an error of the data flow while offline shows as
  // reconnecting; it comes before the pending count, so stuck files don't show as syncing.
  if (dataFlowError) return 'stalled';
  return hasPending ? 'syncing' : 'upToDate';
}

/** The user has turned it off on this device; absent in old records, where it is on. */
const isPersonalSyncOff = ({ claim }: DesktopSyncStatus) => claim.personalSyncEnabled === false;

/** Whether the account's own notes are in the cloud and follow it. */
export const syncsPersonalNotes = (status: DesktopSyncStatus) =>
  status.claim.status === 'claimed' && !isPersonalSyncOff(status) && !status.claim.cloudDeletionPendingAt;

/**
 * 'never' stands for two situations: sync was not set up, or the user keeps personal notes out of
 * it. The second gets its own title.
 */
export function syncTitle(status: DesktopSyncStatus, presentation: SyncPresentation): SyncText {
  if (presentation === 'never' && isPersonalSyncOff(status)) return 'syncPersonalOffTitle';
  return SYNC_LOOKS[presentation].title;
}

export function syncSubtitle(
  status: DesktopSyncStatus,
  presentation: SyncPresentation,
  { blobPending }: SyncView,
): SyncText {
  switch (presentation) {
    case 'paused':
    case 'blocked':
      // A code without a text of its own, or no code, ends in the general 'syncError'.
      return ERRORS[status.claim.lastError ?? ''] ?? 'syncError';
    // Reads the error of the status itself, whereas paused and blocked read the one of the claim.
    case 'reconnecting':
      // Nobody gets back online with what the cloud refuses.
      return ERRORS[status.lastError ?? ''] ?? 'syncReconnecting';
    case 'syncing':
      // Downloads are named first: with 3 files to come and 2 changes in the queue the line speaks
      // of downloading.
      return blobPending > 0 ? 'syncSyncingDownloading' : 'syncSyncingUploading';
    case 'stalled':
      return status.dataFlowError?.download
        ? 'syncStalledDownloadDescription'
        : 'syncStalledUploadDescription';
    case 'never':
      return isPersonalSyncOff(status) ? 'syncPausePersonalDescription' : 'syncStartDescription';
    default:
      return SYNC_LOOKS[presentation].subtitle;
  }
}

/** What is on its way, while sync is set up or has something to do. */
export function deriveSyncProgress(
  { claimUpload, blobUpload, blobReplication }: DesktopSyncStatus,
  { presentation, blobPending, blobUploadPending }: SyncView,
): SyncProgressRow[] {
  // Claiming lists uploads even when they are complete; syncing lists just what still has
  // something pending.
  const isClaiming = presentation === 'claiming';
  if (!isClaiming && presentation !== 'syncing') return [];
  // Gives an array of one row or none, so that the spreads below leave out what doesn't apply. A
  // total of 0 is dropped too, as there is no share to show.
  const row = (labelKey: SyncText, progress: SyncProgress | undefined, isShown: boolean) =>
    progress && progress.total > 0 && isShown
      ? [{ labelKey, done: progress.done, total: progress.total }]
      : [];
  return [
    ...row('syncProgressUploadingNotes', claimUpload, isClaiming),
    ...row('syncProgressUploadingFiles', blobUpload, isClaiming || blobUploadPending > 0),
    ...row('syncProgressLabel', blobReplication, blobPending > 0),
  ];
}
