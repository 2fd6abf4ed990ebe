/*
 * Holds the Italian wording for sharing notes and folders by link, for the list of shared items
 * and for what can fail. A note and a folder fail differently: the note's messages are separate
 * keys at the top level, while the folder's are grouped under `folderError` and keyed by error
 * code. Those codes, like the ones under `component`, are identifiers and not Italian text, so
 * they stay as they are when the wording changes. The type-only imports tie the table to the
 * English one at compile time.
 */
import type { Translation } from '../text-table.ts';
import type { enShare } from './en.ts';

/**
 * Strings with a straight apostrophe, such as `upToDate` and `outOfDate`, are in double quotes,
 * since the apostrophe would end a single-quoted string. Singular and plural differ in verb and
 * participle: "1 nota non è stata inclusa", but "3 note non sono state incluse".
 * `stopSharingDescription` has to mention both the folder's link and those of its notes, because
 * the user confirms the loss of both. With `processed` 3 and `total` 12, `folderProgress` reads "3
 * di 12 note".
 */
export const itShare: Translation<typeof enShare> = {
  // what is only on this device moves to an account before it is shared
  deviceShareTitle: 'Spostarlo prima nel tuo account?',
  deviceShareDescription:
    'È solo su questo dispositivo. Quando sarà nel tuo account, potrai condividerlo da lì.',
  copy: 'Copia link',
  copySuccess: 'Link copiato',

  // everything the user shares
  myShares: {
    loading: 'Caricamento di ciò che condividi',
    title: 'Note condivise',
    subtitle: 'Note e cartelle che condividi con un link',
    emptyTitle: 'Ancora niente di condiviso',
    emptyDescription: 'Qui compaiono le note e le cartelle che condividi.',
    noteCount_one: '{{count}} nota',
    noteCount_other: '{{count}} note',
    loadError: 'Impossibile caricare ciò che condividi',
    openFailed: 'Impossibile aprire il link',
    visibilityChanged: 'Visibilità cambiata',
    visibilityUpdateFailed: 'Impossibile cambiare la visibilità',
    moreActions: 'Altro',
    copyLink: 'Copia link',
    copied: 'Link copiato',
    copyFailed: 'Impossibile copiare il link',
    visibility: 'Visibilità',
    unlisted: 'Chiunque abbia il link',
    public: 'Pubblico',
    private: 'Solo tu',
    publicDescription: 'Chiunque può trovarlo, anche senza il link',
    cancel: 'Annulla',
    apply: 'Applica',
  },

  // the dialogs that share a note or a folder
  dialog: {
    shareNote: 'Condividi nota',
    shareFolder: 'Condividi cartella',
    loading: 'Preparazione della nota…',
    noteMissing: 'Questa nota non è più qui.',
    nothingToShare: 'Questa nota non ha ancora niente da condividere.',
    contents: 'Che cosa condividere',
    create: 'Crea link',
    creating: 'Creazione del link…',
    update: 'Aggiorna',
    updating: 'Aggiornamento…',
    upToDate: "Il link mostra l'ultima versione.",
    outOfDate: "La nota è cambiata da quando l'hai condivisa.",
    stopSharing: 'Smetti di condividere',
    stopSharingTitle: 'Smettere di condividere questa cartella?',
    stopSharingDescription: 'Il suo link e quelli delle sue note non funzioneranno più.',
    folderProgress: '{{processed}} di {{total}} note',
  },

  // parts of a note, by the codes that a share stores
  component: {
    transcript: 'Trascrizione',
    summary: 'Riassunto',
    slides: 'Slide',
    meeting_notes: 'Nota',
    memo: 'Memo',
    audio: 'Registrazione',
    slideAnnotations: 'Memo e commenti delle slide',
  },
  errorCollectingData: 'Impossibile caricare la nota. Riprova.',
  errorCreatingShare: 'Impossibile creare il link. Riprova.',
  errorUpdatingShare: 'Impossibile aggiornare il link. Riprova.',
  errorSlidesUpload: 'La nota è condivisa, ma non è stato possibile caricare le sue slide.',
  errorAudioUpload: 'La nota è condivisa, ma non è stato possibile caricare la sua registrazione.',
  errorImagesUpload: 'La nota è condivisa, ma non è stato possibile caricare le sue immagini.',
  folderSharePartialFail_one: 'La cartella è condivisa, ma {{count}} nota non è stata inclusa.',
  folderSharePartialFail_other: 'La cartella è condivisa, ma {{count}} note non sono state incluse.',

  // why a folder couldn't be shared, by error code
  folderError: {
    not_authenticated: 'Accedi per condividere questa cartella.',
    folder_not_found: 'Questa cartella non è più qui.',
    no_data_to_share: 'Questa cartella non ha ancora niente da condividere.',
    network_error: 'Impossibile condividere la cartella. Controlla la connessione a Internet e riprova.',
  },
};
