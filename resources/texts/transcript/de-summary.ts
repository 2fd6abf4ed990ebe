/*
 * Contains the German texts for making a summary and for what surrounds it: own prompts, states of
 * the speech engine, recording and upload errors, output language, keywords, the download of a
 * model for the device, chat sessions, and usage limits. Two nested groups, for the model download
 * and for the sources of a summary, keep short keys such as title or all from standing alone at
 * the top level. Error texts usually pair the problem with the next step for the user. The module
 * only defines this one object, and its imports are needed by the type checker alone.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptSummary } from './en-summary.ts';

/**
 * Key and wording do not always line up, so read the text before reusing a key: contextSaved and
 * contextSaveFailed speak of keywords, while contextSettings says "Kontext", and noSlidesFound
 * says that the slides held no text. The word default is allowed as a property name. Keys inside
 * context, including meeting_notes with its underscore, are identifiers and stay untranslated.
 * With formats set to "MP3, WAV", the format error ends in "Möglich sind: MP3, WAV", so the caller
 * passes one joined string. The quota texts state that recording and transcribing on the device go
 * on, while summaries, chat and translation wait for new quota.
 */
export const deTranscriptSummary: Translation<typeof enTranscriptSummary> = {
  // making a summary, with or without an own prompt
  generateSummary: 'Zusammenfassung erstellen',
  regenerateSummary: 'Zusammenfassung neu erstellen',
  summaryEmptyStateNoTranscript: 'Nimm etwas auf oder schreibe eine Notiz und fasse sie dann hier zusammen.',
  summaryEmptyStateWithTranscript: 'Diese Notiz kann zusammengefasst werden.',
  editPrompt: 'Prompt bearbeiten',
  editPromptTitle: 'Prompt für Zusammenfassungen bearbeiten',
  editPromptDescription: 'Zusammenfassungen richten sich nach diesen Anweisungen.',
  systemPrompt: 'System-Prompt',
  userPrompt: 'Eigener Prompt',
  savePrompt: 'Prompt speichern',
  cancel: 'Abbrechen',
  resetPrompt: 'Auf Standard zurücksetzen',
  default: 'Standard',
  customPrompt: 'Eigener Prompt',
  execute: 'Ausführen',
  promptInput: 'Prompt-Eingabe',
  customPromptDialogTitle: 'Mit eigenem Prompt zusammenfassen',
  customPromptDialogDescription: 'Beschreibe, was die Zusammenfassung enthalten und wie sie aussehen soll.',
  customPromptPlaceholder: 'z. B. Nenne zuerst die Entscheidungen, dann die offenen Fragen...',
  customPromptHistory: 'Letzte Prompts',
  noCustomPromptHistory: 'Hier erscheinen Prompts, die du verwendet hast.',
  deleteCustomPromptHistoryItem: 'Diesen Prompt löschen',
  noNoteSelected: 'Keine Notiz ausgewählt',

  // states and errors of the speech engine, recordings, and uploads
  sttStartFailed: 'Die Spracherkennung konnte nicht starten',
  sttModelLoading: 'Spracherkennungsmodell wird geladen...',
  sttConnecting: 'Verbindung wird hergestellt...',
  sttRecording: 'Aufnahme läuft',
  sttProcessing: 'Wird transkribiert...',
  sttError: 'Bei der Spracherkennung gab es ein Problem',
  sttReady: 'Bereit',
  audioUploadFailedGeneric: 'Der Ton konnte nicht hochgeladen werden.',
  audioUploadErrorGeneric: 'Beim Hochladen des Tons ist ein Fehler aufgetreten.',
  unsupportedAudioFormatWithFormats: 'Dieses Audioformat wird nicht unterstützt. Möglich sind: {{formats}}',
  recordingStartFailed: 'Die Aufnahme konnte nicht starten. Versuche es erneut.',
  recordingStopFailed: 'Die Aufnahme konnte nicht beendet werden. Versuche es erneut.',
  recordingInterrupted:
    'Die Aufnahme ist wegen eines Problems zu Ende. Was bis dahin aufgenommen wurde, steht in der Notiz.',
  recordingBlockedByDiarization: 'Du kannst aufnehmen, sobald die Sprecher unterschieden sind.',
  recordingBlockedByTranscription: 'Du kannst aufnehmen, sobald die laufende Transkription fertig ist.',
  recordingBlockedByBackgroundJob: 'Du kannst aufnehmen, sobald die Arbeit im Hintergrund fertig ist.',
  systemAudioCaptureFailed: 'Der Computerton konnte nicht aufgenommen werden.',
  ffmpegMissing:
    'Das Programm ffmpeg fehlt, ohne das kein Ton gespeichert werden kann. Installiere es und nimm dann erneut auf.',
  microphoneMissing: 'Kein Mikrofon ist verbunden. Verbinde eines und versuche es dann erneut.',
  microphoneAccessFailed:
    'Das Mikrofon ließ sich nicht verwenden. Prüfe in den Systemeinstellungen, ob Orvo es verwenden darf, und versuche es dann erneut.',
  microphoneAccessFailedWindows:
    'Das Mikrofon ließ sich nicht verwenden. Erlaube es unter Windows-Einstellungen > Datenschutz und Sicherheit > Mikrofon und versuche es dann erneut.',
  batteryWarningMessage:
    'Auf diesem Gerät zu transkribieren braucht mehr Akku. Schließe deinen Computer für lange Aufnahmen ans Netz an.',
  waitingForSpeechEnd: 'Wartet auf das Ende des Satzes...',

  // output language, language search, and system settings
  outputLanguage: 'Ausgabesprache',
  selectOutputLanguage: 'Ausgabesprache wählen',
  sameAsTranscript: 'Wie im Transkript',
  german: 'Deutsch',
  promptTranscriptHint: 'Das Transkript wird automatisch an deinen Prompt angehängt.',
  enterLanguage: 'Sprache eingeben...',
  generatingSummary: 'Zusammenfassung wird erstellt...',
  searchLanguage: 'Sprachen suchen...',
  noLanguageFound: 'Keine Sprachen gefunden',
  systemAudioPermissionTitle: 'Erlaube Orvo, den Computerton aufzunehmen',
  systemAudioPermissionMessage:
    'Orvo braucht deine Erlaubnis in den Systemeinstellungen, um aufzunehmen, was dein Computer abspielt.',
  openSystemSettings: 'Systemeinstellungen öffnen',

  // summary failures and notices
  noTranscriptToSummarize: 'Es gibt noch kein Transkript zum Zusammenfassen.',
  summarizeFailed: 'Zusammenfassung konnte nicht erstellt werden.',
  summaryAlreadyRunning: 'Diese Notiz wird schon zusammengefasst.',
  recognizingSlideText: 'Folien werden gelesen...',
  slideTextNotFound: 'In den Folien wurde kein Text gefunden.',
  slideTextLanguageUnavailable:
    'Die Folien konnten nicht gelesen werden, weil diesem Computer die Texterkennung für {{language}} fehlt.',
  summaryContentConflict:
    'Die Zusammenfassung wurde inzwischen bearbeitet. Deshalb hat die neue sie nicht ersetzt.',
  summarizingWarning:
    'Die Zusammenfassung wird erstellt und in dieser Notiz gespeichert. Du kannst zu einer anderen Ansicht wechseln. Lass Orvo bis zum Abschluss geöffnet.',
  summaryNotifyAction: 'Benachrichtigen',
  summaryNotifyAllowHint:
    'Erlaube Benachrichtigungen, und Orvo sagt dir Bescheid, wenn die Zusammenfassung fertig ist.',

  // keywords
  addContext: 'Kontext hinzufügen',
  keywords: 'Schlüsselwörter',
  keywordsConfigured: 'Schlüsselwörter hinzugefügt',
  keywordsNone: 'Keine Schlüsselwörter',
  keywordsTooltip: 'Namen und Begriffe hinzufügen, damit das Transkript genauer wird',
  keywordsSettings: 'Schlüsselwörter',
  keywordsDescription:
    'Füge Namen, Begriffe und Abkürzungen hinzu, die vorkommen werden, und Orvo schreibt sie richtig.',
  contextSettings: 'Kontext',
  contextDescription: 'Sag Orvo, worum es in dieser Aufnahme geht.',
  contextPlaceholder: 'z. B. Namen von Personen und Produkten, Fachbegriffe...',
  keywordPresets: 'Schlüsselwörter aus anderen Notizen',
  noKeywordPresets: 'Noch keine andere Notiz hat Schlüsselwörter.',
  extractFromSlides: 'Aus Folien übernehmen',
  extracting: 'Schlüsselwörter werden gesucht...',
  contextSaved: 'Schlüsselwörter gespeichert',
  contextSaveFailed: 'Die Schlüsselwörter konnten nicht gespeichert werden',
  extractionSuccess: 'Schlüsselwörter aus den Folien übernommen',
  extractionFailed: 'Aus den Folien konnten keine Schlüsselwörter übernommen werden',
  noSlidesFound: 'In den Folien wurde kein Text gefunden',

  // download of the AI model that runs on the device
  modelDownload: {
    title: 'KI-Modell für dieses Gerät herunterladen',
    subtitle: 'Fasse direkt auf deinem Computer zusammen und chatte dort.',
    bullet1: 'Funktioniert ohne Internetverbindung',
    bullet2: 'Deine Notizen bleiben auf diesem Gerät',
    startDownload: 'Herunterladen',
    completed: 'Das Modell ist bereit.',
    error: 'Das Modell konnte nicht heruntergeladen werden.',
    retry: 'Erneut versuchen',
  },

  // sessions of a note's chat
  newChat: 'Neuer Chat',
  sessionList: 'Chats',
  sessionListTooltip: 'Chats anzeigen',
  noSessions: 'Noch keine Chats',
  deleteSession: 'Chat löschen',
  confirmDeleteSession: 'Diesen Chat löschen?',
  sessionDeleted: 'Chat gelöscht',
  selectChatSession: 'Chat auswählen',
  switchProviderFailed: 'Das Modell konnte nicht gewechselt werden',

  // usage limits
  quotaDialogTitle: 'KI-Kontingent aufgebraucht',
  quotaDialogDescription: 'Fürs Erste hast du dein ganzes KI-Kontingent verbraucht.',
  quotaDialogTranscription: 'Auf diesem Gerät kannst du weiter aufnehmen und transkribieren.',
  quotaDialogAiFeatures:
    'Zusammenfassungen, Chat und Übersetzung gehen wieder, sobald du ein neues Kontingent hast.',
  quotaDialogClose: 'Schließen',
  aiQuotaNoticeTranslationRecording: 'Die Live-Übersetzung ist angehalten. Die Aufnahme läuft weiter.',
  aiQuotaNoticeTranslationStopped: 'Ein Teil dieser Aufnahme wurde nicht übersetzt.',
  aiQuotaNoticeMeetingNotes: 'Notetaker AI konnte diese Notiz nicht weiter aktualisieren.',

  // sources of a summary, states of a chat
  context: {
    all: 'Alle Inhalte',
    none: 'Nichts ausgewählt',
    selected: 'Ausgewählt',
    transcript: 'Transkript',
    memo: 'Memo',
    slide: 'Folien',
    meeting_notes: 'Notiz',
  },
  chatAborted: 'Antwort gestoppt',
  editMessage: 'Nachricht bearbeiten',
  thinking: 'Denkt nach…',
  localModelWarning: 'Modelle auf diesem Gerät können langsamer und ungenauer sein.',

  // summary templates
  template: 'Vorlage',
  summaryTemplateDefault: 'Standard',
  summaryTemplateSlide: 'Folie',
  summaryTemplateCustom: 'Eigene',
};
