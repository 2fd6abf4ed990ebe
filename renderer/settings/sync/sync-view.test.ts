/*
 * Checks how a sync status becomes what the settings show: a presentation, its title and subtitle,
 * and the progress rows. The table cases build a status with statusOf, run it through
 * deriveSyncView and pass the resulting view on to syncSubtitle or deriveSyncProgress, so the
 * functions are tested as a chain. Expected values are text keys, not translated texts.
 */
import { expect, test } from 'vitest';
import type { DesktopSyncStatus } from '#bridge/contract/desktop-sync.ts';
import { deriveSyncProgress, deriveSyncView, syncSubtitle, syncTitle } from './sync-view.ts';

type Claim = Partial<DesktopSyncStatus['claim']>;

const on: Claim = { status: 'claimed', personalSyncEnabled: true };
const off: Claim = { status: 'claimed', personalSyncEnabled: false };
/**
 * One of four is done, so three count as pending; the failed one is among them.
 */
const files = { total: 4, done: 1, failed: 1 };
const done = { total: 4, done: 4, failed: 0 };

/**
 * Connected unless a case says otherwise, since more is spread last. The cast lets a case name
 * just the fields that matter to it.
 */
const statusOf = (claim: Claim, more: Partial<DesktopSyncStatus> = {}) =>
  ({ connected: true, claim, ...more }) as DesktopSyncStatus;

// Several rows carry the signs of two presentations to pin down which one wins: the first is
// signed out with a deletion pending, and the reconnecting one has a data flow error as well.
test.each<[string, string, DesktopSyncStatus, isSignedOut?: true]>([
  ['signedOut', 'syncSignInRequired', statusOf({ ...on, cloudDeletionPendingAt: 'now' }), true],
  ['deletePending', 'syncDeletePendingDescription', statusOf({ ...off, cloudDeletionPendingAt: 'now' })],
  ['never', 'syncStartDescription', statusOf({ status: 'never' })],
  ['never', 'syncPausePersonalDescription', statusOf(off)],
  ['paused', 'syncError', statusOf({ status: 'paused', lastError: 'desktop_sync_unheard_of' })],
  [
    'blocked',
    'syncVersionUnsupported',
    statusOf({ status: 'blocked', lastError: 'desktop_sync_version_unsupported' }),
  ],
  ['reconnecting', 'syncReconnecting', statusOf(on, { connected: false, dataFlowError: { upload: 'x' } })],
  [
    'stalled',
    'syncStalledDownloadDescription',
    statusOf(on, { dataFlowError: { upload: 'x', download: 'y' } }),
  ],
  ['stalled', 'syncStalledUploadDescription', statusOf(on, { dataFlowError: { upload: 'x' } })],
  [
    'syncing',
    'syncSyncingDownloading',
    statusOf(on, { blobReplication: files, uploadQueue: { count: 2, size: 9 } }),
  ],
  [
    'syncing',
    'syncSyncingUploading',
    statusOf({ status: 'claimed' }, { uploadQueue: { count: 2, size: 9 } }),
  ],
  ['upToDate', 'syncUpToDateSubtitle', statusOf(on, { blobReplication: done, blobUpload: done })],
])('%s, with the line %s', (presentation, subtitle, status, isSignedOut) => {
  const view = deriveSyncView(status, !isSignedOut);
  expect(view.presentation).toBe(presentation);
  expect(syncSubtitle(status, view.presentation, view)).toBe(subtitle);
});

test('notes that the user keeps from syncing have a title of their own', () => {
  expect(syncTitle(statusOf(off), 'never')).toBe('syncPersonalOffTitle');
  expect(syncTitle(statusOf({ status: 'never' }), 'never')).toBe('syncHeroTitle');
});

// While claiming, finished uploads stay listed as 4 of 4, but a total of 0 gives no row. Once
// claimed, claimUpload is left out even with three still open.
test.each<[string[], DesktopSyncStatus]>([
  [
    ['syncProgressUploadingNotes', 'syncProgressUploadingFiles'],
    statusOf({ status: 'claiming' }, { claimUpload: done, blobUpload: done, blobReplication: done }),
  ],
  [[], statusOf({ status: 'claiming' }, { claimUpload: { total: 0, done: 0 } })],
  [['syncProgressLabel'], statusOf(on, { claimUpload: files, blobUpload: done, blobReplication: files })],
  [[], statusOf(on, { connected: false, blobReplication: files })],
])('shows the progress %j', (labels, status) => {
  const rows = deriveSyncProgress(status, deriveSyncView(status, true));
  expect(rows.map(({ labelKey }) => labelKey)).toEqual(labels);
});
