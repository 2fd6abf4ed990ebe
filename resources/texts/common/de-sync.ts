/*
 * Holds the German wording for synchronisation, the account and connected services, saved files
 * and the trash for deleted notes. The sync texts follow a note's changes through their possible
 * outcomes: being sent or fetched, waiting, held up by a named cause, or left out and then
 * compared, sent again or brought back as a new note. Headline, explanation and short status label
 * are separate keys, so one state can be shown at different lengths. The trash texts are nested
 * under noteTrash, while the other groups are flat keys. The table contains strings only and
 * leaves the choice between states to its users.
 */
import type { Translation } from '../text-table.ts';
import type { enSync } from './en-sync.ts';

/**
 * Three halted states need distinct words: stalled means some changes still wait, paused is
 * "angehalten", and blocked is "steht still"; the Hero and Pill texts of each must agree. The
 * deletion texts promise different things: ending sync removes personal notes from the cloud but
 * keeps them on the device, while deletePermanently in noteTrash leaves nothing to restore.
 * Pausing covers personal notes only, and team notes go on syncing. Counts follow a colon so that
 * one form fits any number: days 1 gives "Verbleibende Tage: 1". deletedOn expects a formatted
 * calendar date, because "am" doesn't fit a phrase like "gestern".
 */
export const deSync: Translation<typeof enSync> = {
  // Sync: heading and line of the status
  syncHeroTitle: 'Notizen synchronisieren',
  syncHeroSyncing: 'Wird synchronisiert…',
  syncHeroClaiming: 'Synchronisierung wird eingerichtet…',
  syncHeroReconnecting: 'Verbindung wird wiederhergestellt…',
  syncHeroStalled: 'Einige Änderungen warten noch',
  syncHeroPaused: 'Die Synchronisierung ist angehalten',
  syncHeroBlocked: 'Die Synchronisierung steht still',
  syncHeroDeleting: 'Deine Cloud-Daten werden gelöscht…',
  syncHeroDeletePending: 'Deine Cloud-Daten sind noch nicht gelöscht',
  syncUpToDate: 'Alles ist synchronisiert',
  syncUpToDateSubtitle: 'Deine Notizen sind auf allen deinen Geräten gleich.',
  syncStartDescription: 'Halte deine Notizen auf jedem Gerät aktuell, auf dem du angemeldet bist.',
  syncClaimingDescription: 'Die Notizen dieses Geräts kommen in dein Konto.',
  syncReconnecting:
    'Du kannst weiterarbeiten. Änderungen werden synchronisiert, sobald du wieder online bist.',
  syncDeletingDescription: 'Die Notizen auf diesem Gerät bleiben.',
  syncDeletePendingDescription: 'Das Löschen wurde unterbrochen. Versuche es erneut, um es abzuschließen.',
  syncSyncingUploading: 'Deine letzten Änderungen werden gesendet',
  syncSyncingDownloading: 'Deine neuesten Dateien werden geholt',
  syncStalledUploadDescription:
    'Einige Änderungen konnten nicht gesendet werden. Auf diesem Gerät sind sie sicher.',
  syncStalledDownloadDescription: 'Einige Änderungen deiner anderen Geräte sind nicht angekommen.',
  syncPillConnected: 'Verbunden',
  syncPillReconnecting: 'Verbindet sich',
  syncPillStalled: 'Wartet',
  syncPillPaused: 'Angehalten',
  syncPillBlocked: 'Steht still',

  // Sync: why it is paused or stopped
  syncError: 'Beim Synchronisieren ist etwas schiefgegangen. Versuche es erneut.',
  syncSignInRequired: 'Melde dich an, um deine Notizen zu synchronisieren.',
  syncDifferentUser:
    'Die Notizen auf diesem Gerät gehören zu einem anderen Konto. Melde dich dort an, um sie zu synchronisieren.',
  syncBackendMismatch: 'Die Notizen auf diesem Gerät wurden mit einem anderen Server synchronisiert.',
  syncVersionUnsupported: 'Aktualisiere Orvo, damit die Synchronisierung weitergeht.',

  // Sync: the page
  syncPageSubtitle: 'Deine Notizen, Ordner und Dateien auf allen deinen Geräten',
  syncAccount: 'Konto',
  syncNone: 'Keines',
  syncLastSynced: 'Zuletzt synchronisiert',
  syncLastSyncedNever: 'Noch nie',
  syncPendingUploads: 'Wartet aufs Senden',
  syncPendingUploadsCount: '{{count}}',
  syncProgressLabel: 'Dateien auf dieses Gerät',
  syncProgressUploadingNotes: 'Notizen in dein Konto',
  syncProgressUploadingFiles: 'Dateien in dein Konto',
  syncProgressCount: '{{done}} von {{total}}',
  syncStartAction: 'Synchronisierung starten',
  syncRetry: 'Erneut versuchen',
  syncRetryDelete: 'Cloud-Daten löschen',
  syncPausePersonalAction: 'Persönliche Notizen nicht mehr synchronisieren',
  syncPausePersonalDescription:
    'Änderungen an persönlichen Notizen bleiben auf diesem Gerät. Notizen des Teams werden weiter synchronisiert.',
  syncPersonalOffTitle: 'Persönliche Notizen werden nicht synchronisiert',
  syncDisconnectDeleteTitle: 'Synchronisierung beenden und Cloud-Daten löschen?',
  syncDisconnectDeleteDescription:
    'Deine persönlichen Notizen und Dateien werden aus der Cloud gelöscht und bleiben auf diesem Gerät. Das lässt sich nicht rückgängig machen.',
  syncDisconnectDeleteConfirm: 'Cloud-Daten löschen',
  syncDisconnectDeleteAction: 'Synchronisierung beenden und Cloud-Daten löschen',

  // Sync: changes that the server did not take
  syncExcludedChanges: 'Nicht synchronisierte Änderungen: {{count}}',
  syncExcludedChangesDescription:
    'Sie sind auf diesem Gerät aufbewahrt. Du kannst sie ansehen und zurückholen.',
  syncReviewChanges: 'Änderungen ansehen',
  syncReviewChangesDescription:
    'Diese Änderungen sind auf diesem Gerät entstanden, aber nicht in deinem Konto.',
  syncNoExcludedChanges: 'Jede Änderung wurde synchronisiert',
  syncOlderChanges: 'Ältere Änderungen anzeigen',
  syncReadChangesFailed: 'Die Änderungen konnten nicht geladen werden',
  syncRetryDescription: 'Du kannst auch alle deine persönlichen Notizen noch einmal senden.',
  syncRetryPersonal: 'Persönliche Notizen noch einmal senden',
  syncRetryQueued: 'Deine persönlichen Notizen werden noch einmal gesendet.',
  syncRetryFailed: 'Deine persönlichen Notizen konnten nicht noch einmal gesendet werden',
  syncRecoveryDescription:
    'Hole eine Änderung als neue persönliche Notiz zurück. Deine vorhandenen Notizen bleiben, wie sie sind.',
  syncRecoveryCreate: 'Als Notiz zurückholen',
  syncRecoveryCreated: 'Die Änderung steht in einer neuen Notiz.',
  syncRecoveryFailed: 'Die Änderung konnte nicht zurückgeholt werden',
  syncRecoveryNoteTitle: 'Zurückgeholte Änderung',

  // Sync: comparing such a change with the note
  syncCompareText: 'Mit der Notiz vergleichen',
  syncRefreshComparison: 'Noch einmal vergleichen',
  syncCompareTitle: 'Titel',
  syncCompareBody: 'Text',
  syncCompareSaved: 'Nicht synchronisierte Änderung',
  syncCompareCurrent: 'Jetzt in der Notiz',
  syncCompareSame: 'Gleich',
  syncCompareDifferent: 'Verschieden',
  syncCompareEmpty: 'Leer',
  syncCompareNoValue: 'Kein Text',
  syncCompareOriginalUnavailable: 'Die Notiz wurde inzwischen gelöscht.',
  syncCompareLocalDescription: 'Verglichen mit der Notiz auf diesem Gerät.',
  syncCompareFailed: 'Die Änderung konnte nicht verglichen werden',

  // Account and integrations
  settingsSignedOutDescription:
    'Melde dich an, um deine Notizen zu synchronisieren und KI in der Cloud zu nutzen.',
  settingsIntegrations: 'Verbundene Dienste',
  settingsIntegrationsDescription: 'Slack, Notion und andere, an die du Notizen sendest',
  settingsIntegrationsManage: 'Verwalten',
  localAccountDataUnsent:
    'Einiges von diesem Konto gibt es nur auf diesem Gerät. Melde dich wieder an und synchronisiere oder lösche es zuerst.',
  settingsAutomations: 'Automationen',

  // About
  savedFiles: 'Gespeicherte Dateien',
  savedFilesDescription: 'Der Ordner, in dem Orvo deine Aufnahmen und Dateien aufbewahrt',
  openFolder: 'Ordner öffnen',
  play: 'Spielen',

  // Deleted notes
  noteTrash: {
    title: 'Gelöschte Notizen',
    description: 'Gelöschte Notizen bleiben eine Weile im Papierkorb, bevor sie endgültig weg sind.',
    show: 'Anzeigen',
    hide: 'Ausblenden',
    empty: 'Der Papierkorb ist leer',
    deletedOn: 'Gelöscht am {{date}}',
    daysLeft: 'Verbleibende Tage: {{days}}',
    restore: 'Wiederherstellen',
    deletePermanently: 'Endgültig löschen',
    deleteConfirmTitle: 'Diese Notiz endgültig löschen?',
    deleteConfirmDescription:
      'Die Notiz, ihre Aufnahmen und ihre Dateien lassen sich danach nicht wiederherstellen.',
    failed: 'Das hat nicht geklappt. Versuche es erneut.',
  },
};
