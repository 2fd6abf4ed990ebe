/*
 * Holds the French wording for the new-note fields and for the web build's offer to download the
 * desktop app.
 */
import type { Translation } from '../text-table.ts';
import type { enModal } from './en.ts';

/**
 * The typographic apostrophe in words such as l’app doesn't end a single-quoted string, so it
 * needs no escape; a straight one would. The texts address the user as vous, as in Téléchargez.
 */
export const frModal: Translation<typeof enModal> = {
  titleDefault: 'Nouvelle note',
  locationLabel: 'Emplacement',
  rootOption: 'Racine (premier niveau)',
  dateLabel: 'Date',
  changeDateTitle: 'Changer la date',
  // The web build's offer of the desktop app
  webAppTitle: 'Téléchargez l’app Orvo',
  webAppBody: 'Lire les notes, enregistrer et modifier se fait dans l’app Orvo.',
  webAppDownload: 'Télécharger l’app',
  webDownloadStartedTitle: 'Le téléchargement a commencé',
  webDownloadRetryPrompt: 'Le téléchargement n’a pas démarré ?',
  webDownloadRetry: 'Réessayer',
  webDownloadMore: 'Autres appareils',
  webOfferContinue: 'Continuer sur le web',
  webDownloadMac: 'Télécharger pour macOS',
  webDownloadWindows: 'Télécharger pour Windows',
  webRequirementMac: 'macOS 14.4 ou version ultérieure',
  webRequirementWindows: 'Intel 11e génération ou plus recommandé, AMD en bêta',
};
