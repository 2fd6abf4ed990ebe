/*
 * Gives the Spanish texts for the keys of enSync: sync status, rejected changes and their
 * comparison, account settings, saved files and the trash. The English object is imported only for
 * its type, so nothing here falls back to English through this module. esCommon spreads the table
 * after esGeneral, esCoreDialogs and esSettings, so a flat key shared with one of them takes its
 * value from here. The order of sections follows the English table, which lets the two be compared
 * side by side when a text changes.
 */
import type { Translation } from '../text-table.ts';
import type { enSync } from './en-sync.ts';

/**
 * Placeholders keep their English names while the words around them change: done 3 and total 10
 * give "3 de 10", and days 7 gives "Días restantes: 7". Some words depend on what they stand
 * beside. syncNone is feminine, "Ninguna", to agree with "cuenta", and deletedOn begins with
 * "Eliminada" to agree with "nota", so neither can be reused for a masculine noun. play is
 * "Jugar", which means playing a game; playing a recording would need a different verb. noteTrash
 * is nested, so its title and description stay apart from the top-level keys.
 */
export const esSync: Translation<typeof enSync> = {
  // Sync: heading and line of the status
  syncHeroTitle: 'Sincroniza tus notas',
  syncHeroSyncing: 'Sincronizando…',
  syncHeroClaiming: 'Preparando la sincronización…',
  syncHeroReconnecting: 'Reconectando…',
  syncHeroStalled: 'Algunos cambios están esperando',
  syncHeroPaused: 'La sincronización está en pausa',
  syncHeroBlocked: 'La sincronización se ha detenido',
  syncHeroDeleting: 'Eliminando tus datos de la nube…',
  syncHeroDeletePending: 'Tus datos de la nube aún no se han eliminado',
  syncUpToDate: 'Todo está sincronizado',
  syncUpToDateSubtitle: 'Tus notas son las mismas en todos tus dispositivos.',
  syncStartDescription: 'Ten tus notas al día en cada dispositivo en el que inicies sesión.',
  syncClaimingDescription: 'Las notas de este dispositivo se están añadiendo a tu cuenta.',
  syncReconnecting: 'Puedes seguir trabajando. Los cambios se sincronizarán cuando vuelvas a tener conexión.',
  syncDeletingDescription: 'Las notas de este dispositivo se quedan.',
  syncDeletePendingDescription: 'La eliminación se interrumpió. Vuelve a intentarlo para terminarla.',
  syncSyncingUploading: 'Enviando tus últimos cambios',
  syncSyncingDownloading: 'Recibiendo tus últimos archivos',
  syncStalledUploadDescription: 'No se pudieron enviar algunos cambios. Están a salvo en este dispositivo.',
  syncStalledDownloadDescription: 'No se pudieron recibir algunos cambios de tus otros dispositivos.',
  syncPillConnected: 'Conectado',
  syncPillReconnecting: 'Reconectando',
  syncPillStalled: 'Esperando',
  syncPillPaused: 'En pausa',
  syncPillBlocked: 'Detenido',

  // Sync: why it is paused or stopped
  syncError: 'Algo salió mal al sincronizar. Vuelve a intentarlo.',
  syncSignInRequired: 'Inicia sesión para sincronizar tus notas.',
  syncDifferentUser:
    'Las notas de este dispositivo pertenecen a otra cuenta. Inicia sesión en ella para sincronizarlas.',
  syncBackendMismatch: 'Las notas de este dispositivo se sincronizaron con otro servidor.',
  syncVersionUnsupported: 'Actualiza Orvo para seguir sincronizando.',

  // Sync: the page
  syncPageSubtitle: 'Tus notas, carpetas y archivos en todos tus dispositivos',
  syncAccount: 'Cuenta',
  syncNone: 'Ninguna',
  syncLastSynced: 'Última sincronización',
  syncLastSyncedNever: 'Nunca',
  syncPendingUploads: 'Pendiente de enviar',
  syncPendingUploadsCount: '{{count}}',
  syncProgressLabel: 'Archivos a este dispositivo',
  syncProgressUploadingNotes: 'Notas a tu cuenta',
  syncProgressUploadingFiles: 'Archivos a tu cuenta',
  syncProgressCount: '{{done}} de {{total}}',
  syncStartAction: 'Empezar a sincronizar',
  syncRetry: 'Volver a intentar',
  syncRetryDelete: 'Eliminar datos de la nube',
  syncPausePersonalAction: 'Dejar de sincronizar las notas personales',
  syncPausePersonalDescription:
    'Los cambios en las notas personales se quedan en este dispositivo. Las notas del equipo se siguen sincronizando.',
  syncPersonalOffTitle: 'Las notas personales no se están sincronizando',
  syncDisconnectDeleteTitle: '¿Dejar de sincronizar y eliminar tus datos de la nube?',
  syncDisconnectDeleteDescription:
    'Tus notas y archivos personales se eliminan de la nube y se quedan en este dispositivo. Esto no se puede deshacer.',
  syncDisconnectDeleteConfirm: 'Eliminar datos de la nube',
  syncDisconnectDeleteAction: 'Dejar de sincronizar y eliminar datos de la nube',

  // Sync: changes that the server did not take
  syncExcludedChanges: 'Cambios sin sincronizar: {{count}}',
  syncExcludedChangesDescription: 'Se guardan en este dispositivo para que puedas verlos y recuperarlos.',
  syncReviewChanges: 'Revisar cambios',
  syncReviewChangesDescription: 'Estos cambios se hicieron en este dispositivo, pero no están en tu cuenta.',
  syncNoExcludedChanges: 'Todos los cambios se sincronizaron',
  syncOlderChanges: 'Mostrar cambios anteriores',
  syncReadChangesFailed: 'No se pudieron cargar los cambios',
  syncRetryDescription: 'También puedes volver a enviar todas tus notas personales.',
  syncRetryPersonal: 'Volver a enviar las notas personales',
  syncRetryQueued: 'Tus notas personales se están enviando de nuevo.',
  syncRetryFailed: 'No se pudieron volver a enviar tus notas personales',
  syncRecoveryDescription:
    'Recupera un cambio como una nueva nota personal. Tus notas actuales se quedan como están.',
  syncRecoveryCreate: 'Recuperar como nota',
  syncRecoveryCreated: 'El cambio está en una nota nueva.',
  syncRecoveryFailed: 'No se pudo recuperar el cambio',
  syncRecoveryNoteTitle: 'Cambio recuperado',

  // Sync: comparing such a change with the note
  syncCompareText: 'Comparar con la nota',
  syncRefreshComparison: 'Volver a comparar',
  syncCompareTitle: 'Título',
  syncCompareBody: 'Texto',
  syncCompareSaved: 'Cambio sin sincronizar',
  syncCompareCurrent: 'Ahora en la nota',
  syncCompareSame: 'Igual',
  syncCompareDifferent: 'Diferente',
  syncCompareEmpty: 'Vacío',
  syncCompareNoValue: 'Sin texto',
  syncCompareOriginalUnavailable: 'La nota se ha eliminado desde entonces.',
  syncCompareLocalDescription: 'Comparado con la nota de este dispositivo.',
  syncCompareFailed: 'No se pudo comparar el cambio',

  // Account and integrations
  settingsSignedOutDescription: 'Inicia sesión para sincronizar tus notas y usar la IA en la nube.',
  settingsIntegrations: 'Servicios conectados',
  settingsIntegrationsDescription: 'Slack, Notion y otros a los que envías notas',
  settingsIntegrationsManage: 'Gestionar',
  localAccountDataUnsent:
    'Parte de esta cuenta solo está en este dispositivo. Inicia sesión en ella de nuevo y sincronízalo o elimínalo antes.',
  settingsAutomations: 'Automatizaciones',

  // About
  savedFiles: 'Archivos guardados',
  savedFilesDescription: 'La carpeta donde Orvo guarda tus grabaciones y archivos',
  openFolder: 'Abrir carpeta',
  play: 'Jugar',

  // Deleted notes
  noteTrash: {
    title: 'Notas eliminadas',
    description: 'Las notas eliminadas se quedan un tiempo en la papelera antes de desaparecer para siempre.',
    show: 'Mostrar',
    hide: 'Ocultar',
    empty: 'La papelera está vacía',
    deletedOn: 'Eliminada el {{date}}',
    daysLeft: 'Días restantes: {{days}}',
    restore: 'Restaurar',
    deletePermanently: 'Eliminar para siempre',
    deleteConfirmTitle: '¿Eliminar esta nota para siempre?',
    deleteConfirmDescription: 'Después no se podrán restaurar la nota, sus grabaciones ni sus archivos.',
    failed: 'No funcionó. Vuelve a intentarlo.',
  },
};
