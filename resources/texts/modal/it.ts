/*
 * Holds the Italian wording for the new-note fields and for the web build's offer to download the
 * desktop app.
 */
import type { Translation } from '../text-table.ts';
import type { enModal } from './en.ts';

/**
 * The import of enModal is type-only and erased, so this table brings in no English text at run
 * time. A key without a translation would therefore not be filled in from here.
 */
export const itModal: Translation<typeof enModal> = {
  titleDefault: 'Nuova nota',
  locationLabel: 'Posizione',
  rootOption: 'Radice (livello principale)',
  dateLabel: 'Data',
  changeDateTitle: 'Cambia data',
  // The web build's offer of the desktop app
  webAppTitle: 'Scarica l’app Orvo',
  webAppBody: 'Leggere le note, registrare e modificare si fa nell’app Orvo.',
  webAppDownload: 'Scarica l’app',
  webDownloadStartedTitle: 'Il download è iniziato',
  webDownloadRetryPrompt: 'Il download non è partito?',
  webDownloadRetry: 'Riprova',
  webDownloadMore: 'Altri dispositivi',
  webOfferContinue: 'Continua sul web',
  webDownloadMac: 'Scarica per macOS',
  webDownloadWindows: 'Scarica per Windows',
  webRequirementMac: 'macOS 14.4 o successivo',
  webRequirementWindows: 'Consigliato Intel di 11ª gen. o successiva, AMD in beta',
};
