/*
 * Holds the Spanish wording for the new-note fields and for the web build's offer to download the
 * desktop app.
 */
import type { Translation } from '../text-table.ts';
import type { enModal } from './en.ts';

/**
 * The two requirement texts differ in force: macOS 14.4 is stated as a minimum, while the Intel
 * generation is only recommended and AMD is marked as beta. Keep that difference when rewording.
 */
export const esModal: Translation<typeof enModal> = {
  titleDefault: 'Nueva nota',
  locationLabel: 'Ubicación',
  rootOption: 'Raíz (nivel superior)',
  dateLabel: 'Fecha',
  changeDateTitle: 'Cambiar fecha',
  // The web build's offer of the desktop app
  webAppTitle: 'Descarga la app de Orvo',
  webAppBody: 'Leer notas, grabar y editar se hace en la app de Orvo.',
  webAppDownload: 'Descargar la app',
  webDownloadStartedTitle: 'La descarga ha comenzado',
  webDownloadRetryPrompt: '¿No empezó la descarga?',
  webDownloadRetry: 'Volver a intentar',
  webDownloadMore: 'Otros dispositivos',
  webOfferContinue: 'Seguir en la web',
  webDownloadMac: 'Descargar para macOS',
  webDownloadWindows: 'Descargar para Windows',
  webRequirementMac: 'macOS 14.4 o posterior',
  webRequirementWindows: 'Se recomienda Intel de 11.ª gen. o superior; AMD en beta',
};
