/*
 * Holds the English texts for the sync status and page, for changes the server did not take, for
 * account and saved-file settings, and for the trash. Nearly all keys are flat, so after enCommon
 * spreads them they share one namespace with the other parts; only the trash texts form a nested
 * group. The type of this object is what the Spanish sync table is written against. Texts with a
 * value in them carry names in double braces, and those names are a contract with whoever fills
 * them and with the translations.
 */
import type { TextTable } from '../text-table.ts';

/**
 * A count follows a colon, so one string fits every number: 1 gives "Changes that weren't synced:
 * 1" and 5 gives "Changes that weren't synced: 5", with no plural form to choose.
 * syncProgressCount takes two values; done 3 and total 10 read "3 of 10". syncPendingUploadsCount
 * is the bare number, as its label is the separate syncPendingUploads. Short keys without a
 * prefix, such as play and openFolder, are the likeliest to meet a key of the same name in another
 * part, and enAutomations, spread later in enCommon, would then win.
 */
export const enSync = {
  // Sync: heading and line of the status
  syncHeroTitle: 'Sync your notes',
  syncHeroSyncing: 'Syncing…',
  syncHeroClaiming: 'Setting up sync…',
  syncHeroReconnecting: 'Reconnecting…',
  syncHeroStalled: 'Some changes are waiting',
  syncHeroPaused: 'Sync is paused',
  syncHeroBlocked: 'Sync has stopped',
  syncHeroDeleting: 'Deleting your cloud data…',
  syncHeroDeletePending: "Your cloud data isn't deleted yet",
  syncUpToDate: 'Everything is synced',
  syncUpToDateSubtitle: 'Your notes are the same on all your devices.',
  syncStartDescription: 'Keep your notes up to date on every device you sign in to.',
  syncClaimingDescription: 'The notes on this device are being added to your account.',
  syncReconnecting: "You can keep working. Changes sync once you're back online.",
  syncDeletingDescription: 'The notes on this device stay.',
  syncDeletePendingDescription: 'The deletion was interrupted. Try again to finish it.',
  syncSyncingUploading: 'Sending your latest changes',
  syncSyncingDownloading: 'Getting your latest files',
  syncStalledUploadDescription: "Some changes couldn't be sent. They're safe on this device.",
  syncStalledDownloadDescription: "Some changes from your other devices couldn't be received.",
  syncPillConnected: 'Connected',
  syncPillReconnecting: 'Reconnecting',
  syncPillStalled: 'Waiting',
  syncPillPaused: 'Paused',
  syncPillBlocked: 'Stopped',

  // Sync: why it is paused or stopped
  syncError: 'Something went wrong while syncing. Try again.',
  syncSignInRequired: 'Sign in to sync your notes.',
  syncDifferentUser:
    'The notes on this device belong to another account. Sign in to that account to sync them.',
  syncBackendMismatch: 'The notes on this device were synced with a different server.',
  syncVersionUnsupported: 'Update Orvo to keep syncing.',

  // Sync: the page
  syncPageSubtitle: 'Your notes, folders, and files on all your devices',
  syncAccount: 'Account',
  syncNone: 'None',
  syncLastSynced: 'Last synced',
  syncLastSyncedNever: 'Never',
  syncPendingUploads: 'Waiting to be sent',
  syncPendingUploadsCount: '{{count}}',
  syncProgressLabel: 'Files to this device',
  syncProgressUploadingNotes: 'Notes to your account',
  syncProgressUploadingFiles: 'Files to your account',
  syncProgressCount: '{{done}} of {{total}}',
  syncStartAction: 'Start syncing',
  syncRetry: 'Try again',
  syncRetryDelete: 'Delete cloud data',
  syncPausePersonalAction: 'Stop syncing personal notes',
  syncPausePersonalDescription:
    'Personal notes stay on this device and in the cloud, but changes no longer sync. Team notes keep syncing.',
  syncPersonalOffTitle: "Personal notes aren't syncing",
  syncDisconnectDeleteTitle: 'Stop syncing and delete your cloud data?',
  syncDisconnectDeleteDescription:
    "Your personal notes and files are deleted from the cloud and stay on this device. This can't be undone.",
  syncDisconnectDeleteConfirm: 'Delete cloud data',
  syncDisconnectDeleteAction: 'Stop syncing and delete cloud data',

  // Sync: changes that the server did not take
  syncExcludedChanges: "Changes that weren't synced: {{count}}",
  syncExcludedChangesDescription: "They're kept on this device, so you can look at them and bring them back.",
  syncReviewChanges: 'Review changes',
  syncReviewChangesDescription: "These changes were made on this device, but they aren't in your account.",
  syncNoExcludedChanges: 'Every change was synced',
  syncOlderChanges: 'Show older changes',
  syncReadChangesFailed: "Couldn't load the changes",
  syncRetryDescription: 'You can also send all your personal notes again.',
  syncRetryPersonal: 'Send personal notes again',
  syncRetryQueued: 'Your personal notes are being sent again.',
  syncRetryFailed: "Couldn't send your personal notes again",
  syncRecoveryDescription:
    'Bring a change back as a new personal note. Your existing notes stay as they are.',
  syncRecoveryCreate: 'Bring back as a note',
  syncRecoveryCreated: 'A new note holds the change.',
  syncRecoveryFailed: "Couldn't bring the change back",
  syncRecoveryNoteTitle: 'Recovered change',

  // Sync: comparing such a change with the note
  syncCompareText: 'Compare with the note',
  syncRefreshComparison: 'Compare again',
  syncCompareTitle: 'Title',
  syncCompareBody: 'Text',
  syncCompareSaved: "Change that wasn't synced",
  syncCompareCurrent: 'Now in the note',
  syncCompareSame: 'Same',
  syncCompareDifferent: 'Different',
  syncCompareEmpty: 'Empty',
  syncCompareNoValue: 'No text',
  syncCompareOriginalUnavailable: 'The note has been deleted since.',
  syncCompareLocalDescription: 'Compared with the note on this device.',
  syncCompareFailed: "Couldn't compare the change",

  // Account and integrations
  settingsSignedOutDescription: 'Sign in to sync your notes and to use AI in the cloud.',
  settingsIntegrations: 'Connected services',
  settingsIntegrationsDescription: 'Slack, Notion, and others that you send notes to',
  settingsIntegrationsManage: 'Manage',
  localAccountDataUnsent:
    'Some of this account is only on this device. Sign in to it again, and sync or delete that first.',
  settingsAutomations: 'Automations',

  // About
  savedFiles: 'Saved files',
  savedFilesDescription: 'The folder where Orvo keeps your recordings and files',
  openFolder: 'Open folder',
  play: 'Play',

  // Deleted notes
  noteTrash: {
    title: 'Deleted notes',
    description: "Deleted notes stay in the trash for a while before they're gone for good.",
    show: 'Show',
    hide: 'Hide',
    empty: 'The trash is empty',
    deletedOn: 'Deleted on {{date}}',
    daysLeft: 'Days left: {{days}}',
    restore: 'Restore',
    deletePermanently: 'Delete for good',
    deleteConfirmTitle: 'Delete this note for good?',
    deleteConfirmDescription: "The note, its recordings, and its files can't be restored afterwards.",
    failed: "That didn't work. Try again.",
  },
} as const satisfies TextTable;
