/*
 * Supplies the Italian wording for working with one note: its tabs, its chat, the transcript and
 * summary areas, and the controls for recording sound and meeting video. It is a constant table
 * with no logic, so whatever reads it picks a text by key and gets a plain string back. The
 * English table is imported as a type only, which ties the keys to it at compile time and loads
 * nothing from it at run time. The Italian transcript table spreads these entries in beside its
 * other parts, so the keys end up in one shared flat namespace.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptRecording } from './en-recording.ts';

/**
 * Many texts promise a behaviour and must change with it. Clearing a chat or a transcript is
 * described as final, while a deleted meeting video goes to the computer's trash and leaves note
 * and recording in place. If the meeting video cannot start, the text says that audio is still
 * being recorded. While meeting videos are saved, computer audio and the saving of recordings are
 * described as locked on. Commands use the familiar imperative (Svuota chat), but confirmation
 * questions use the infinitive (Svuotare questa chat?), so one cannot be pasted for the other.
 * Strings with a straight apostrophe stand in double quotes, since it would end a single-quoted
 * string.
 */
export const itTranscriptRecording: Translation<typeof enTranscriptRecording> = {
  // tabs of a note
  transcriptTab: 'Trascrizione',
  summaryTab: 'Riassunto',
  noteTab: 'Nota',
  chatTab: 'Chat',
  memoTab: 'Memo',
  studyTab: 'Quiz',
  slideMemoTab: 'Memo per slide',
  slideCommentTab: 'Commenti',
  addTab: 'Aggiungi scheda',
  closeTab: 'Chiudi scheda',
  moveTabHere: 'Sposta qui la scheda',
  addTabHint: 'Aggiungi una scheda per vederla qui.',

  // chat about one note
  chatPlaceholder: 'Chiedi qualcosa su questa nota...',
  sendMessage: 'Invia messaggio',
  stopGeneration: 'Ferma la risposta',
  chatEmptyState: 'Chiedi qualcosa su questa nota',
  chatEmptyStateDescription: 'Chiedi quello che vuoi su trascrizione, riassunto o slide di questa nota.',
  chatError: 'Nessuna risposta ricevuta. Riprova.',
  clearChat: 'Svuota chat',
  confirmClearChat: 'Svuotare questa chat? I messaggi non si potranno recuperare.',
  chatCleared: 'Chat svuotata',

  // placeholders and language names
  transcriptPlaceholder: 'La trascrizione comparirà qui...',
  summaryPlaceholder: 'Scrivi un riassunto...',
  transcriptEmptyState: 'Ancora nessuna trascrizione. Avvia una registrazione o aggiungi un file.',
  summaryEmptyState: 'Ancora nessun riassunto.',
  korean: 'Coreano',
  english: 'Inglese',

  // copying the transcript
  copy: 'Copia',
  selectNote: 'Scegli una nota',
  nothingToCopy: 'Niente da copiare',
  copySuccess: 'Copiato negli appunti',
  copyFailed: 'Copia non riuscita',
  copyOriginal: "Copia l'originale",
  copyTranslated: 'Copia la traduzione',
  copyTextOnly: 'Copia senza i nomi di chi parla',
  copyOriginalTextOnly: "Copia l'originale senza i nomi",
  copyTranslatedTextOnly: 'Copia la traduzione senza i nomi',
  includeTimestamps: 'Includi i riferimenti temporali',

  // recording file and recording options
  addRecordingFile: 'Aggiungi file di registrazione',
  continueRecording: 'Continua la registrazione',
  recordingOptions: 'Opzioni di registrazione',
  recordingOptionsTooltipDescription: 'Scegli come fare e conservare questa registrazione.',
  recordingOptionsBasic: 'Generali',
  recordingOptionsQuality: 'Qualità',
  recordingOptionsStorage: 'Archiviazione',
  recordingOptionsAdvanced: 'Avanzate',
  uploadAudio: 'Carica audio',

  // summary status and automatic summaries
  summarizeTooltip: 'Riassumi questa nota',
  retrySummarizeTooltip: 'Riassumi di nuovo',
  summarizing: 'Riassunto in corso...',
  summaryDone: 'Riassunto pronto',
  autoSummaryFailed: 'Impossibile riassumere automaticamente questa nota',
  autoSummaryOffer: 'Riassumere automaticamente dopo ogni registrazione?',
  autoSummaryTurnOn: 'Attiva',
  autoSummaryOfferHint: 'Puoi cambiarlo quando vuoi nelle impostazioni.',
  autoSummaryOfferDecline: 'Non ora',
  autoSummaryTurnedOn: 'I riassunti automatici sono attivi',
  autoSummaryResummarize: 'Nella trascrizione ci sono parti nuove che non sono ancora nel riassunto.',
  autoSummaryBlockedQuota:
    "Questa nota non è stata riassunta perché hai raggiunto il limite di utilizzo dell'AI.",
  autoSummaryBlockedLogin: 'Accedi per riassumere automaticamente questa nota.',
  autoSaveActive: 'Salvataggio automatico attivo',
  notSaved: 'Non salvato',
  saveFailed: 'Salvataggio non riuscito',

  // languages and translation
  lectureLanguage: 'Lingua parlata',
  recordingLanguage: 'Lingua della registrazione',
  autoDetectLanguage: 'Rileva lingua',
  translation: 'Traduzione',
  translationDescription: 'Traduci la trascrizione mentre registri',
  translationClearDescription: 'Disattiva la traduzione',
  llmTools: 'Strumenti AI',
  batteryWarning: 'Consuma più batteria',
  noTranslation: 'Nessuna traduzione',
  translationNoneStatus: 'Traduzione disattivata',

  // recording state and controls
  recording: 'Registrazione',
  recordingInProgress: 'Registrazione in corso',
  recordingStopped: 'Registrazione interrotta',
  goToRecordingNote: 'Vai alla nota in registrazione',
  processing: 'Elaborazione...',
  emptyTranscript: 'Nessun testo',
  noteTaker: 'Notetaker AI',
  startRecording: 'Avvia la registrazione',
  recordingInAnotherNote: "È in corso la registrazione di un'altra nota",
  stopRecording: 'Ferma la registrazione',
  forceStop: "Forza l'arresto",
  forceStopTooltip: "Ferma ora e salta l'audio non ancora trascritto",
  modelLoading: 'Caricamento del modello...',
  clearTranscriptTooltip: 'Svuota la trascrizione',
  clearTranscriptConfirmTitle: 'Svuotare la trascrizione?',
  clearTranscriptConfirmDescription:
    "Tutta la trascrizione di questa nota verrà eliminata. L'azione non può essere annullata.",

  // system audio and meeting videos
  includeSystemAudio: "Includi l'audio del computer",
  includeSystemAudioDescription:
    'Registra anche ciò che riproduce il computer, come le altre persone in una riunione',
  includeSystemAudioCardDescription: 'Registra anche ciò che riproduce il computer',
  recordingAudioSource: 'Sorgente audio',
  recordingAudioMicrophoneOnly: 'Solo microfono',
  recordingAudioMicrophoneAndComputer: 'Microfono e audio del computer',
  systemAudioLockedByVideo: "L'audio del computer resta attivo finché si salvano i video delle riunioni",
  saveAudioLockedByVideo: 'Le registrazioni vengono sempre salvate finché si salvano i video delle riunioni',
  saveMeetingVideo: 'Salva il video della riunione',
  saveMeetingVideoDescription: "Registra una finestra o uno schermo insieme all'audio",
  saveMeetingVideoClear: 'Non salvare il video della riunione',
  saveMeetingVideoClearDescription: "Verrà registrato solo l'audio",

  // choosing the screen, and the saved meeting videos
  screenRecordingSource: 'Finestra o schermo',
  screenRecordingSelectSource: 'Scegli una finestra o uno schermo',
  screenRecordingPickerTitle: 'Scegli che cosa registrare',
  screenRecordingPickerDescription: 'Orvo ne salva un video insieme alla registrazione.',
  loadingScreenSources: 'Ricerca di finestre e schermi...',
  screenRecordingWindow: 'Finestra',
  screenRecordingScreen: 'Schermo',
  screenSourcesLoadFailed: 'Impossibile caricare finestre e schermi',
  screenSourcesEmpty: 'Nessuna finestra e nessuno schermo trovati',
  screenSourcesLimited:
    'Questo desktop mostra a Orvo solo alcune finestre. Le altre e lo schermo intero non si possono registrare qui.',
  screenRecordingPermissionHint: 'Controlla che Orvo possa registrare lo schermo, poi riprova.',
  screenRecordingOpenSettings: 'Apri le impostazioni di sistema',
  screenRecordingStartFailed:
    "Impossibile avviare il video della riunione. L'audio continua a essere registrato.",
  screenRecordingSaveFailed: 'Impossibile salvare il video della riunione',
  meetingVideos: 'Video delle riunioni',
  screenRecordingLocalOnly: 'Solo su questo dispositivo',
  deleteMeetingVideo: 'Elimina il video della riunione',
  deleteMeetingVideoDialogTitle: 'Eliminare questo video della riunione?',
  deleteMeetingVideoDialogDescription:
    'Il video va nel cestino del computer. La nota e la sua registrazione restano.',
  moveVideoToTrash: 'Sposta nel cestino',
  meetingVideoMovedToTrash: 'Video della riunione spostato nel cestino',
  meetingVideoDeleteFailed: 'Impossibile eliminare il video della riunione',

  // energy saver and recording instructions
  energyEfficiencyMode: 'Risparmio energetico',
  energyEfficiencyModeDescription: "Trascrivi consumando meno. Il testo può comparire un po' più tardi.",
  energyEfficiencyModeClearDescription: 'Disattiva il risparmio energetico',
  recordingInstructions: 'Avvia la registrazione e la trascrizione comparirà qui.',
};
