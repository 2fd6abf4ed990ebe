/*
 * Holds the Italian wording for syncing notes: the status heading, the reasons for a stop, the
 * page itself, changes the server did not take and their comparison with a note. It also carries a
 * few texts for the account, integrations, saved files and deleted notes. Both imports are types
 * only, so this module loads no English text and every value here is written out in Italian. The
 * table is spread into itCommon after the general, dialog and settings tables, where its top-level
 * keys share one namespace with theirs. That is why most keys carry a prefix such as sync or
 * settings.
 */
import type { Translation } from '../text-table.ts';
import type { enSync } from './en-sync.ts';

/**
 * Counts follow a colon, so one wording serves any number without a plural form: with count 1 or
 * 5, syncExcludedChanges reads "Modifiche non sincronizzate: 1" or "Modifiche non sincronizzate:
 * 5", and daysLeft works the same way. syncPendingUploadsCount is the number alone, as its label
 * is syncPendingUploads. With done 4 and total 12, syncProgressCount reads "4 di 12".
 * syncRetryDelete names the deletion itself instead of saying "Riprova", so the button tells what
 * it will do. The pause and deletion texts promise that notes stay on this device and that pausing
 * leaves team notes syncing; they must change if that behaviour does.
 */
export const itSync: Translation<typeof enSync> = {
  // Sync: heading and line of the status
  syncHeroTitle: 'Sincronizza le tue note',
  syncHeroSyncing: 'Sincronizzazione…',
  syncHeroClaiming: 'Preparazione della sincronizzazione…',
  syncHeroReconnecting: 'Riconnessione…',
  syncHeroStalled: 'Alcune modifiche sono in attesa',
  syncHeroPaused: 'La sincronizzazione è in pausa',
  syncHeroBlocked: 'La sincronizzazione si è fermata',
  syncHeroDeleting: 'Eliminazione dei tuoi dati nel cloud…',
  syncHeroDeletePending: 'I tuoi dati nel cloud non sono ancora stati eliminati',
  syncUpToDate: 'Tutto è sincronizzato',
  syncUpToDateSubtitle: 'Le tue note sono le stesse su tutti i tuoi dispositivi.',
  syncStartDescription: 'Tieni aggiornate le tue note su ogni dispositivo da cui accedi.',
  syncClaimingDescription: 'Le note di questo dispositivo vengono aggiunte al tuo account.',
  syncReconnecting: 'Puoi continuare a lavorare. Le modifiche si sincronizzano quando torni online.',
  syncDeletingDescription: 'Le note su questo dispositivo restano.',
  syncDeletePendingDescription: "L'eliminazione è stata interrotta. Riprova per completarla.",
  syncSyncingUploading: 'Invio delle tue ultime modifiche',
  syncSyncingDownloading: 'Ricezione dei tuoi ultimi file',
  syncStalledUploadDescription:
    'Alcune modifiche non sono state inviate. Sono al sicuro su questo dispositivo.',
  syncStalledDownloadDescription: 'Alcune modifiche dai tuoi altri dispositivi non sono arrivate.',
  syncPillConnected: 'Collegato',
  syncPillReconnecting: 'Riconnessione',
  syncPillStalled: 'In attesa',
  syncPillPaused: 'In pausa',
  syncPillBlocked: 'Fermo',

  // Sync: why it is paused or stopped
  syncError: 'Qualcosa è andato storto durante la sincronizzazione. Riprova.',
  syncSignInRequired: 'Accedi per sincronizzare le tue note.',
  syncDifferentUser:
    "Le note su questo dispositivo appartengono a un altro account. Accedi a quell'account per sincronizzarle.",
  syncBackendMismatch: 'Le note su questo dispositivo sono state sincronizzate con un altro server.',
  syncVersionUnsupported: 'Aggiorna Orvo per continuare a sincronizzare.',

  // Sync: the page
  syncPageSubtitle: 'Le tue note, cartelle e file su tutti i tuoi dispositivi',
  syncAccount: 'Account',
  syncNone: 'Nessuno',
  syncLastSynced: 'Ultima sincronizzazione',
  syncLastSyncedNever: 'Mai',
  syncPendingUploads: 'In attesa di invio',
  syncPendingUploadsCount: '{{count}}',
  syncProgressLabel: 'File verso questo dispositivo',
  syncProgressUploadingNotes: 'Note verso il tuo account',
  syncProgressUploadingFiles: 'File verso il tuo account',
  syncProgressCount: '{{done}} di {{total}}',
  syncStartAction: 'Avvia la sincronizzazione',
  syncRetry: 'Riprova',
  syncRetryDelete: 'Elimina i dati nel cloud',
  syncPausePersonalAction: 'Non sincronizzare più le note personali',
  syncPausePersonalDescription:
    'Le modifiche alle note personali restano su questo dispositivo. Le note del team continuano a sincronizzarsi.',
  syncPersonalOffTitle: 'Le note personali non si stanno sincronizzando',
  syncDisconnectDeleteTitle: 'Interrompere la sincronizzazione ed eliminare i tuoi dati nel cloud?',
  syncDisconnectDeleteDescription:
    "Le tue note e i tuoi file personali vengono eliminati dal cloud e restano su questo dispositivo. L'azione non può essere annullata.",
  syncDisconnectDeleteConfirm: 'Elimina i dati nel cloud',
  syncDisconnectDeleteAction: 'Interrompi la sincronizzazione ed elimina i dati nel cloud',

  // Sync: changes that the server did not take
  syncExcludedChanges: 'Modifiche non sincronizzate: {{count}}',
  syncExcludedChangesDescription: 'Sono conservate su questo dispositivo, così puoi guardarle e recuperarle.',
  syncReviewChanges: 'Guarda le modifiche',
  syncReviewChangesDescription:
    'Queste modifiche sono state fatte su questo dispositivo, ma non sono nel tuo account.',
  syncNoExcludedChanges: 'Tutte le modifiche sono state sincronizzate',
  syncOlderChanges: 'Mostra modifiche meno recenti',
  syncReadChangesFailed: 'Impossibile caricare le modifiche',
  syncRetryDescription: 'Puoi anche inviare di nuovo tutte le tue note personali.',
  syncRetryPersonal: 'Invia di nuovo le note personali',
  syncRetryQueued: 'Le tue note personali vengono inviate di nuovo.',
  syncRetryFailed: 'Impossibile inviare di nuovo le tue note personali',
  syncRecoveryDescription:
    'Recupera una modifica come nuova nota personale. Le note che hai restano come sono.',
  syncRecoveryCreate: 'Recupera come nota',
  syncRecoveryCreated: 'La modifica è in una nuova nota.',
  syncRecoveryFailed: 'Impossibile recuperare la modifica',
  syncRecoveryNoteTitle: 'Modifica recuperata',

  // Sync: comparing such a change with the note
  syncCompareText: 'Confronta con la nota',
  syncRefreshComparison: 'Confronta di nuovo',
  syncCompareTitle: 'Titolo',
  syncCompareBody: 'Testo',
  syncCompareSaved: 'Modifica non sincronizzata',
  syncCompareCurrent: 'Ora nella nota',
  syncCompareSame: 'Uguale',
  syncCompareDifferent: 'Diverso',
  syncCompareEmpty: 'Vuoto',
  syncCompareNoValue: 'Nessun testo',
  syncCompareOriginalUnavailable: 'Nel frattempo la nota è stata eliminata.',
  syncCompareLocalDescription: 'Confrontata con la nota su questo dispositivo.',
  syncCompareFailed: 'Impossibile confrontare la modifica',

  // Account and integrations
  settingsSignedOutDescription: "Accedi per sincronizzare le tue note e usare l'AI nel cloud.",
  settingsIntegrations: 'Servizi collegati',
  settingsIntegrationsDescription: 'Slack, Notion e gli altri a cui invii le note',
  settingsIntegrationsManage: 'Gestisci',
  localAccountDataUnsent:
    'Una parte di questo account esiste solo su questo dispositivo. Accedi di nuovo e prima sincronizzala o eliminala.',
  settingsAutomations: 'Automazioni',

  // About
  savedFiles: 'File salvati',
  savedFilesDescription: 'La cartella in cui Orvo conserva le tue registrazioni e i tuoi file',
  openFolder: 'Apri cartella',
  play: 'Gioca',

  // Deleted notes
  noteTrash: {
    title: 'Note eliminate',
    description: "Le note eliminate restano per un po' nel cestino prima di sparire per sempre.",
    show: 'Mostra',
    hide: 'Nascondi',
    empty: 'Il cestino è vuoto',
    deletedOn: 'Eliminata: {{date}}',
    daysLeft: 'Giorni rimasti: {{days}}',
    restore: 'Ripristina',
    deletePermanently: 'Elimina per sempre',
    deleteConfirmTitle: 'Eliminare questa nota per sempre?',
    deleteConfirmDescription:
      'Dopo non sarà più possibile ripristinare la nota, le sue registrazioni e i suoi file.',
    failed: 'Non ha funzionato. Riprova.',
  },
};
