/*
 * Holds the Italian wording for the general parts of the app, from shared buttons and error
 * notices to the recording chip, updates, usage, workspaces and agent apps. It is a table of texts
 * without functions: the keys are the same names as in the English table and only the values are
 * Italian. The table is spread first into itCommon, so its keys end up at the top level there,
 * beside those of the other Italian tables. Translation is imported as a type only, but enGeneral
 * is a real import, because workspaceUx copies English texts from it while this module loads.
 */
import type { Translation } from '../text-table.ts';
import { enGeneral } from './en-general.ts';

/**
 * Names in double braces are placeholders, so they stay untranslated and must keep their spelling:
 * with seconds 5, recordingChipStartsIn reads "La registrazione inizia tra 5 s". The percent sign
 * stands outside its placeholder, so the value is a bare number. Days 2 and hours 3 give "2 g 3
 * h", which fits {{duration}} in usageResetsIn. In workspaceUx the spread must come first, since
 * the later chooseNoteChannel replaces the English text; the other way round English would win.
 * Texts with an apostrophe are in double quotes, because a single-quoted string would end at it.
 * muteMicrophone names a state, not an action.
 */
export const itGeneral: Translation<typeof enGeneral> = {
  // Shared words and general notices
  cancel: 'Annulla',
  close: 'Chiudi',
  closeError: 'Chiudi questo messaggio',
  confirm: 'OK',
  completed: 'Fatto',
  delete: 'Elimina',
  dismiss: 'Ignora',
  more: 'Altro',
  retry: 'Riprova',
  save: 'Salva',
  saving: 'Salvataggio...',
  starting: 'Avvio...',
  loading: 'Caricamento...',
  title: 'Titolo',
  untitled: 'Senza titolo',
  language: 'Lingua',
  selectModel: 'Scegli un modello',
  continueResponse: 'Continua questa risposta',
  editedAgo: 'Modificato {{time}}',
  errorOccurred: 'Qualcosa è andato storto. Riprova.',
  loadPictureFrom: "Carica l'immagine da {{place}}",
  failedToLoad: 'Impossibile caricare il contenuto',
  onlyLetters:
    'Questo testo non può essere mostrato come è stato scritto. Qui puoi leggerne e copiarne le parole, ma non modificarle.',
  serverErrorDescription: 'Il server non ha potuto rispondere. Riprova tra un momento.',
  unknownError: 'Errore sconosciuto',
  unexpectedError: 'Qualcosa è andato storto',
  unexpectedErrorDescription:
    'Impossibile mostrare questa schermata. Riprova e riavvia Orvo se continua a succedere.',
  localModelTextTooLong:
    'Il testo è troppo lungo per il modello su questo computer. Scegli un altro modello o meno testo.',
  modelServerAway:
    'Il server di questo modello non risponde. Controlla che sia in funzione e raggiungibile da qui.',
  modelServerRefusedKey:
    'Il server di questo modello non accetta la chiave API. Forse è scaduta: inseriscine una nuova nelle impostazioni.',
  localModelReplyEndless:
    'Il modello su questo computer non è arrivato alla fine. Riprova o scegli un altro modello.',
  localModelStopped:
    'Il modello su questo computer si è fermato, forse per mancanza di memoria. Chiudi altri programmi e riprova, oppure scegli un altro modello.',
  modelRequired: 'Serve un modello. Scegline o scaricane prima uno.',
  signOutServerPending:
    'Hai effettuato la disconnessione su questo dispositivo. Il server la completerà appena sarà raggiungibile.',
  deleteChatConfirm: 'Eliminare questa chat?',
  deleteChatConfirmDescription: "Tutta la conversazione verrà eliminata. L'azione non può essere annullata.",
  squareZabbleGame: 'Gioco Zabble',

  // Microphone
  microphone: 'Microfono',
  selectMicrophone: 'Scegli un microfono',
  defaultMicrophone: 'Microfono predefinito',
  defaultMicrophoneWithName: 'Predefinito ({{name}})',
  loadingDevices: 'Ricerca dei microfoni...',
  noMicrophonesFound: 'Nessun microfono trovato',
  microphoneNotConnected: '{{name}} (non collegato)',
  muteMicrophone: 'Microfono disattivato',
  // The banner shows what stands between double asterisks in bold.
  micModeBannerTitle: 'Registrazioni più nitide',
  micModeBannerDescription:
    'Mentre registri, apri **Modalità microfono** nella barra dei menu e scegli **Standard**, così si sentono tutte le voci nella stanza.',

  // Floating recording chip, countdown and preview
  recordingChipAutoLanguage: 'Rileva lingua',
  recordingChipComputerAudioLabel: 'Audio del computer',
  recordingChipSpeakersLabel: 'Persone che parlano',
  recordingChipMeetingStartsIn: 'La riunione verrà registrata tra {{seconds}} s',
  recordingChipStartsIn: 'La registrazione inizia tra {{seconds}} s',
  recordingChipStartHeld: 'In attesa della tua scelta',
  recordingChipStarting: 'Avvio…',
  recordingChipStarted: 'Registrazione in corso',
  recordingChipOpenApp: 'Apri Orvo',
  recordingChipSettingFixed: 'Non modificabile durante la registrazione',
  recordingChipSettingOn: 'Attivo',
  recordingChipSettingOff: 'Disattivato',
  recordingChipSpeakerLabel: 'Voce {{number}}',

  // Media in a note
  editorMedia: {
    addImage: "Aggiungi un'immagine",
    addVideo: 'Aggiungi un video',
    addAudioFile: 'Aggiungi un file audio',
    addFile: 'Aggiungi un file',
    uploadFailed: 'Impossibile aggiungere il file',
    downloadFailed: 'Impossibile salvare il file',
    fileTooLarge: 'Troppo grande: {{files}}. Il limite è {{maxFileSize}}.',
    invalidFileSize: 'Impossibile controllare la dimensione di questi file: {{files}}',
    invalidFileType: 'Questo tipo di file non può essere aggiunto qui: {{files}}',
    tooFewFiles: 'Aggiungine almeno {{minFileCount}} (tipo di file: {{fileType}})',
    tooManyFiles: 'Puoi aggiungerne {{maxFileCount}} alla volta',
    tooManyFilesForType: 'Puoi aggiungerne {{maxFileCount}} alla volta (tipo di file: {{fileType}})',
  },

  // Updates and what's new
  updateDownloading: "Download dell'aggiornamento…",
  updateDownloadingVersion: 'Download di Orvo {{version}}…',
  updateDownloadingPercent: 'Download… {{percent}}%',
  updateReadyTitle: 'Orvo {{version}} è pronto',
  updateReadyTitleNoVersion: 'Un aggiornamento è pronto',
  updateReadyDescription: 'Riavvia Orvo per installarlo.',
  updateReadyStatus: 'La versione {{version}} è pronta',
  updateRestartNow: 'Riavvia ora',
  updateRestartToUpdate: 'Riavvia per aggiornare',
  updateRestartWhileRecording: 'Potrai riavviare al termine della registrazione',
  updateBannerTitle: "Orvo {{version}} è pronto per l'installazione",
  updateCheckForUpdates: 'Cerca aggiornamenti',
  updateChecking: 'Ricerca di aggiornamenti…',
  updateCheckFailed: 'Impossibile cercare aggiornamenti',
  updateTryAgain: 'Riprova',
  updateUpToDate: 'Orvo è aggiornato',
  updateSettingsLabel: 'Aggiornamenti',
  updateSettingsDescription: 'Hai la versione {{version}}',
  updateWhatsNew: 'Novità',
  updatedToVersion: 'Orvo è passato alla versione {{version}}',
  whatsNewTitle: 'Novità di Orvo',
  whatsNewLoading: 'Caricamento delle novità…',
  whatsNewUnavailable: 'Le novità non sono disponibili in questo momento.',
  whatsNewVersionTitle: 'Versione {{version}}',
  whatsNewView: 'Guarda',
  // Headings of a release note's sections
  whatsNewAdded: 'Nuovo',
  whatsNewImproved: 'Migliorato',
  whatsNewFixed: 'Corretto',

  // Usage quota
  usage: 'Utilizzo',
  aiUsage: "Utilizzo dell'AI",
  cloudTranscription: 'Trascrizione nel cloud',
  usageRemaining: '{{percentage}}% rimanente',
  usageLessThanOneRemaining: "Resta meno dell'1%",
  usageUnavailable: 'Non disponibile',
  unlimited: 'Illimitato',
  localTranscriptionUnlimited: 'La trascrizione sul tuo computer è illimitata',
  usageResetsIn: 'Si rinnova tra {{duration}}',
  usageResetsSoon: 'Si rinnova tra meno di un minuto',
  usageDurationDaysHours: '{{days}} g {{hours}} h',
  usageDurationHoursMinutes: '{{hours}} h {{minutes}} min',
  usageDurationMinutes: '{{minutes}} min',
  usageLoadError: 'Impossibile caricare il tuo utilizzo. Riprova',
  usageRetry: 'Riprova',
  signInForTranscription: 'Accedi per usarla',

  // New layout of an installed speech model
  modelMigration: {
    title: "C'è una nuova versione del tuo modello vocale",
    description:
      'A Orvo serve per trasformare la voce in testo su questo dispositivo. Il download sostituisce la versione precedente.',
    damaged:
      'Il modello vocale era danneggiato. Finché non lo scarichi di nuovo, uno più piccolo trasforma la voce in testo.',
    downloadNow: 'Scarica ora',
    downloadLater: 'Più tardi',
    downloading: 'Download del modello vocale...',
    downloadComplete: 'Il modello vocale è pronto',
    downloadFailed: 'Impossibile scaricare il modello vocale. Controlla la connessione a Internet e riprova.',
    recordingActive: 'Potrai scaricare il modello vocale al termine della registrazione.',
  },

  // Team workspaces
  workspaceUx: {
    // Still in English, except for the text below.
    ...enGeneral.workspaceUx,
    chooseNoteChannel: 'Scegli un canale per questa nota. Verrà condivisa con i membri del canale.',
  },
  workspacePrompts: {
    title: 'Prompt per i riassunti',
    description: 'Tutti in {{name}} possono riassumere le loro note con questi prompt.',
    common: 'Condivisi nello spazio di lavoro',
  },

  // Introduction of agent apps
  agentAppsIntroTitle: 'Lascia che le tue app AI usino le tue note',
  agentAppsIntroBody:
    'Fai domande sulle tue riunioni o chiedi un riassunto. Puoi disattivarlo quando vuoi nelle impostazioni.',
  agentAppsIntroNext: 'Consenti',
  agentAppsIntroLater: 'Non ora',
  agentAppsIntroDone: 'Fatto',
  agentAppsIntroDoneTitle: 'Tutto collegato',
  agentAppsIntroDoneOne: 'Ora {{app}} può usare le tue note. Prova a chiedere qualcosa.',
  agentAppsIntroDoneMany:
    'Ora le tue app AI possono usare le tue note. Prova a chiedere qualcosa a una di loro.',
  agentAppsIntroClaudeRestart: 'Se Claude è aperto, riavvialo una volta.',
  agentAppsIntroAntigravityHint:
    'Antigravity potrebbe chiedere prima di leggere le tue note. Scegli di consentirlo.',
  agentAppsIntroOffer: 'Ora posso leggere le tue note di Orvo. Che cosa vuoi sapere?',
  // Requests to try out in an agent app
  agentAppsTryDecisions: 'Che cosa abbiamo deciso nella mia ultima riunione?',
  agentAppsTryTasks: 'Elenca le mie attività dalle note di questa settimana',
  agentAppsTryDraft: 'Scrivi una bozza di email di riepilogo della riunione di oggi',
};
