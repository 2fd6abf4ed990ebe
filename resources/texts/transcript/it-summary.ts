/*
 * Supplies the Italian wording around making a summary: prompts, output language, keywords, source
 * selection, templates, and the failures and limits that can get in the way. It also carries the
 * status texts of the speech engine, the reasons why a recording cannot start or has ended, and
 * the list of a note's chats. Entries are strings except for two nested groups, one for the model
 * download and one for the names of summary sources, which are read through their parent key. The
 * whole table is merged at the top level of the Italian transcript texts.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptSummary } from './en-summary.ts';

/**
 * Keys inside context are identifiers and keep their exact spelling, including the underscore in
 * meeting_notes. The keys contextSaved and contextSaveFailed speak of keywords, so go by the text
 * when choosing one. The three recordingBlocked texts name different jobs to wait for: speaker
 * separation, a running transcription, or other background work. The conflict text says that an
 * edited summary was kept and the new one did not replace it. In ffmpegMissing the curly
 * apostrophe sits inside single quotes, where a straight one would end the string. The Windows
 * microphone text spells out a settings path, so its labels should match the Italian Windows ones.
 */
export const itTranscriptSummary: Translation<typeof enTranscriptSummary> = {
  // making a summary, with or without an own prompt
  generateSummary: 'Genera riassunto',
  regenerateSummary: 'Rigenera riassunto',
  summaryEmptyStateNoTranscript: 'Registra qualcosa o scrivi una nota, poi riassumila qui.',
  summaryEmptyStateWithTranscript: 'Questa nota è pronta per il riassunto.',
  editPrompt: 'Modifica prompt',
  editPromptTitle: 'Modifica il prompt del riassunto',
  editPromptDescription: 'I riassunti seguono queste istruzioni.',
  systemPrompt: 'Prompt di sistema',
  userPrompt: "Prompt dell'utente",
  savePrompt: 'Salva prompt',
  cancel: 'Annulla',
  resetPrompt: 'Ripristina predefinito',
  default: 'Predefinito',
  customPrompt: 'Prompt personalizzato',
  execute: 'Esegui',
  promptInput: 'Inserimento prompt',
  customPromptDialogTitle: 'Riassumi con un prompt personalizzato',
  customPromptDialogDescription: 'Descrivi che cosa deve contenere il riassunto e che aspetto deve avere.',
  customPromptPlaceholder: 'es. Elenca prima le decisioni, poi le domande aperte...',
  customPromptHistory: 'Prompt recenti',
  noCustomPromptHistory: 'Qui compaiono i prompt che hai usato.',
  deleteCustomPromptHistoryItem: 'Elimina questo prompt',
  noNoteSelected: 'Nessuna nota selezionata',

  // states and errors of the speech engine, recordings, and uploads
  sttStartFailed: 'Impossibile avviare il motore vocale',
  sttModelLoading: 'Caricamento del modello vocale...',
  sttConnecting: 'Connessione...',
  sttRecording: 'Registrazione in corso',
  sttProcessing: 'Trascrizione...',
  sttError: 'Il motore vocale ha avuto un problema',
  sttReady: 'Pronto',
  audioUploadFailedGeneric: "Impossibile caricare l'audio.",
  audioUploadErrorGeneric: "Si è verificato un errore durante il caricamento dell'audio.",
  unsupportedAudioFormatWithFormats: 'Questo formato audio non è supportato. Formati supportati: {{formats}}',
  recordingStartFailed: 'Impossibile avviare la registrazione. Riprova.',
  recordingStopFailed: 'Impossibile fermare la registrazione. Riprova.',
  recordingInterrupted:
    'La registrazione è finita per un problema. Ciò che è stato registrato fino ad allora è nella nota.',
  recordingBlockedByDiarization: 'Potrai registrare quando chi parla sarà stato distinto.',
  recordingBlockedByTranscription: 'Potrai registrare quando la trascrizione in corso sarà finita.',
  recordingBlockedByBackgroundJob: 'Potrai registrare quando il lavoro in background sarà finito.',
  systemAudioCaptureFailed: "Impossibile registrare l'audio del computer.",
  ffmpegMissing:
    'Manca il programma ffmpeg, senza il quale non si può salvare l’audio. Installalo, poi registra di nuovo.',
  microphoneMissing: 'Nessun microfono è collegato. Collegane uno, poi riprova.',
  microphoneAccessFailed:
    'Impossibile usare il microfono. Controlla nelle impostazioni di sistema che Orvo possa usarlo, poi riprova.',
  microphoneAccessFailedWindows:
    'Impossibile usare il microfono. Consentilo in Impostazioni di Windows > Privacy e sicurezza > Microfono, poi riprova.',
  batteryWarningMessage:
    'Trascrivere su questo dispositivo consuma più batteria. Collega il computer alla corrente per le registrazioni lunghe.',
  waitingForSpeechEnd: 'In attesa della fine della frase...',

  // output language, language search, and system settings
  outputLanguage: 'Lingua di output',
  selectOutputLanguage: 'Scegli una lingua di output',
  sameAsTranscript: 'Come la trascrizione',
  german: 'Tedesco',
  promptTranscriptHint: 'La trascrizione viene aggiunta automaticamente al tuo prompt.',
  enterLanguage: 'Inserisci la lingua...',
  generatingSummary: 'Generazione del riassunto...',
  searchLanguage: 'Cerca lingue...',
  noLanguageFound: 'Nessuna lingua trovata',
  systemAudioPermissionTitle: "Consenti a Orvo di registrare l'audio del computer",
  systemAudioPermissionMessage:
    'A Orvo serve il tuo permesso nelle impostazioni di sistema per registrare ciò che riproduce il computer.',
  openSystemSettings: 'Apri le impostazioni di sistema',

  // summary failures and notices
  noTranscriptToSummarize: "Non c'è ancora una trascrizione da riassumere.",
  summarizeFailed: 'Generazione del riassunto non riuscita.',
  summaryAlreadyRunning: 'Il riassunto di questa nota è già in corso.',
  recognizingSlideText: 'Lettura delle slide...',
  slideTextNotFound: 'Nessun testo trovato nelle slide.',
  slideTextLanguageUnavailable:
    'Impossibile leggere le slide, perché in questo computer manca il riconoscimento del testo per questa lingua: {{language}}.',
  summaryContentConflict:
    'Nel frattempo il riassunto è stato modificato, quindi quello nuovo non lo ha sostituito.',
  summarizingWarning:
    'Generazione del riassunto in corso. Puoi cambiare schermata; il riassunto verrà salvato in questa nota. Tieni aperto Orvo fino al termine.',
  summaryNotifyAction: 'Avvisami',
  summaryNotifyAllowHint: 'Consenti le notifiche e Orvo ti avvisa quando il riassunto è pronto.',

  // keywords
  addContext: 'Aggiungi contesto',
  keywords: 'Parole chiave',
  keywordsConfigured: 'Parole chiave aggiunte',
  keywordsNone: 'Nessuna parola chiave',
  keywordsTooltip: 'Aggiungi nomi e termini per una trascrizione più precisa',
  keywordsSettings: 'Parole chiave',
  keywordsDescription:
    'Aggiungi nomi, termini e abbreviazioni che ricorreranno, e Orvo li trascriverà correttamente.',
  contextSettings: 'Contesto',
  contextDescription: "Di' a Orvo di che cosa parla questa registrazione.",
  contextPlaceholder: 'es. nomi di persone, prodotti e termini tecnici...',
  keywordPresets: 'Parole chiave da altre note',
  noKeywordPresets: "Nessun'altra nota ha ancora parole chiave.",
  extractFromSlides: 'Prendi dalle slide',
  extracting: 'Ricerca di parole chiave...',
  contextSaved: 'Parole chiave salvate',
  contextSaveFailed: 'Impossibile salvare le parole chiave',
  extractionSuccess: 'Parole chiave aggiunte dalle slide',
  extractionFailed: 'Impossibile ricavare parole chiave dalle slide',
  noSlidesFound: 'Nessun testo trovato nelle slide',

  // download of the AI model that runs on the device
  modelDownload: {
    title: 'Scarica il modello AI per questo dispositivo',
    subtitle: 'Riassumi e chatta direttamente sul tuo computer.',
    bullet1: 'Funziona senza connessione a Internet',
    bullet2: 'Le tue note restano su questo dispositivo',
    startDownload: 'Scarica',
    completed: 'Il modello è pronto.',
    error: 'Impossibile scaricare il modello.',
    retry: 'Riprova',
  },

  // sessions of a note's chat
  newChat: 'Nuova chat',
  sessionList: 'Chat',
  sessionListTooltip: 'Mostra chat',
  noSessions: 'Ancora nessuna chat',
  deleteSession: 'Elimina chat',
  confirmDeleteSession: 'Eliminare questa chat?',
  sessionDeleted: 'Chat eliminata',
  selectChatSession: 'Scegli una chat',
  switchProviderFailed: 'Impossibile cambiare modello',

  // usage limits
  quotaDialogTitle: "Limite di utilizzo dell'AI raggiunto",
  quotaDialogDescription: "Per ora hai usato tutta l'AI a tua disposizione.",
  quotaDialogTranscription: 'Puoi continuare a registrare e trascrivere su questo dispositivo.',
  quotaDialogAiFeatures:
    'Riassunti, chat e traduzione saranno di nuovo disponibili quando si rinnova il limite.',
  quotaDialogClose: 'Chiudi',
  aiQuotaNoticeTranslationRecording: 'La traduzione in diretta è in pausa. La registrazione continua.',
  aiQuotaNoticeTranslationStopped: 'Una parte di questa registrazione non è stata tradotta.',
  aiQuotaNoticeMeetingNotes: 'Notetaker AI non ha potuto continuare ad aggiornare questa nota.',

  // sources of a summary, states of a chat
  context: {
    all: 'Tutti i contenuti',
    none: 'Niente selezionato',
    selected: 'Selezionato',
    transcript: 'Trascrizione',
    memo: 'Memo',
    slide: 'Slide',
    meeting_notes: 'Nota',
  },
  chatAborted: 'Risposta interrotta',
  editMessage: 'Modifica messaggio',
  thinking: 'Riflessione…',
  localModelWarning: 'I modelli su questo dispositivo possono essere più lenti e meno precisi.',

  // summary templates
  template: 'Template',
  summaryTemplateDefault: 'Predefinito',
  summaryTemplateSlide: 'Slide',
  summaryTemplateCustom: 'Personalizzato',
};
