/*
 * Holds the German wording for the new-note fields and for the web build's offer to download the
 * desktop app.
 */
import type { Translation } from '../text-table.ts';
import type { enModal } from './en.ts';

/**
 * The English table has literal types, so Translation must accept other strings for the same keys,
 * or 'Neue Notiz' could not stand for 'New note'. The texts address the user with the informal du.
 */
export const deModal: Translation<typeof enModal> = {
  titleDefault: 'Neue Notiz',
  locationLabel: 'Ort',
  rootOption: 'Hauptverzeichnis',
  dateLabel: 'Datum',
  changeDateTitle: 'Datum ändern',
  // The web build's offer of the desktop app
  webAppTitle: 'Lade die Orvo-App herunter',
  webAppBody: 'Notizen lesen, aufnehmen und bearbeiten geht in der Orvo-App.',
  webAppDownload: 'App herunterladen',
  webDownloadStartedTitle: 'Der Download hat begonnen',
  webDownloadRetryPrompt: 'Download nicht gestartet?',
  webDownloadRetry: 'Erneut versuchen',
  webDownloadMore: 'Andere Geräte',
  webOfferContinue: 'Im Web weiter',
  webDownloadMac: 'Für macOS herunterladen',
  webDownloadWindows: 'Für Windows herunterladen',
  webRequirementMac: 'macOS 14.4 oder neuer',
  webRequirementWindows: 'Intel ab 11. Generation empfohlen, AMD in der Beta',
};
