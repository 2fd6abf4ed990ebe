/*
 * Gives the German labels, hints and messages around recording a note: its tabs and chat, copying
 * the transcript, automatic summaries, languages, the recording controls, and the capture of
 * computer sound and meeting videos. The table is flat and its strings have no placeholders, so
 * each one can be shown as it stands. Nothing is computed and no state is kept; the wording alone
 * tells the user what an action will do. Many entries work in groups, where a label, a longer
 * description and a variant for switching the option off share the start of their key. The imports
 * serve type checking only and leave no trace at run time.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptRecording } from './en-recording.ts';

/**
 * Several texts make promises that the behaviour behind them has to match. Clearing the chat or
 * the transcript is announced as final, while deleting a meeting video says that it goes to the
 * computer's trash and that the note and its recording stay. Forced stopping says that audio not
 * yet transcribed is left out. While meeting videos are saved, computer sound stays on and
 * recordings are kept, which the two LockedByVideo texts explain. A video that fails to start is
 * described as leaving the audio recording running. A blocked automatic summary names its cause,
 * quota or login, whereas autoSummaryFailed gives none.
 */
export const deTranscriptRecording: Translation<typeof enTranscriptRecording> = {
  // tabs of a note
  transcriptTab: 'Transkript',
  summaryTab: 'Zusammenfassung',
  noteTab: 'Notiz',
  chatTab: 'Chat',
  memoTab: 'Memo',
  studyTab: 'Quiz',
  slideMemoTab: 'Notizen pro Folie',
  slideCommentTab: 'Kommentare',
  addTab: 'Tab hinzufügen',
  closeTab: 'Tab schließen',
  moveTabHere: 'Tab hierher verschieben',
  addTabHint: 'Füge einen Tab hinzu, um ihn hier zu sehen.',

  // chat about one note
  chatPlaceholder: 'Frage etwas zu dieser Notiz...',
  sendMessage: 'Nachricht senden',
  stopGeneration: 'Antwort stoppen',
  chatEmptyState: 'Fragen zu dieser Notiz',
  chatEmptyStateDescription: 'Frage alles zu Transkript, Zusammenfassung oder Folien dieser Notiz.',
  chatError: 'Es kam keine Antwort. Versuche es erneut.',
  clearChat: 'Chat leeren',
  confirmClearChat: 'Diesen Chat leeren? Die Nachrichten lassen sich nicht zurückholen.',
  chatCleared: 'Chat geleert',

  // placeholders and language names
  transcriptPlaceholder: 'Hier erscheint das Transkript...',
  summaryPlaceholder: 'Zusammenfassung schreiben...',
  transcriptEmptyState: 'Noch kein Transkript. Starte eine Aufnahme oder füge eine Aufnahmedatei hinzu.',
  summaryEmptyState: 'Noch keine Zusammenfassung.',
  korean: 'Koreanisch',
  english: 'Englisch',

  // copying the transcript
  copy: 'Kopieren',
  selectNote: 'Notiz auswählen',
  nothingToCopy: 'Nichts zu kopieren',
  copySuccess: 'In die Zwischenablage kopiert',
  copyFailed: 'Kopieren fehlgeschlagen',
  copyOriginal: 'Original kopieren',
  copyTranslated: 'Übersetzung kopieren',
  copyTextOnly: 'Ohne Sprecher kopieren',
  copyOriginalTextOnly: 'Original ohne Sprecher kopieren',
  copyTranslatedTextOnly: 'Übersetzung ohne Sprecher kopieren',
  includeTimestamps: 'Mit Zeitstempeln',

  // recording file and recording options
  addRecordingFile: 'Aufnahmedatei hinzufügen',
  continueRecording: 'Aufnahme fortsetzen',
  recordingOptions: 'Aufnahmeoptionen',
  recordingOptionsTooltipDescription: 'Lege fest, wie aufgenommen und gespeichert wird.',
  recordingOptionsBasic: 'Allgemein',
  recordingOptionsQuality: 'Qualität',
  recordingOptionsStorage: 'Speichern',
  recordingOptionsAdvanced: 'Erweitert',
  uploadAudio: 'Audio hochladen',

  // summary status and automatic summaries
  summarizeTooltip: 'Diese Notiz zusammenfassen',
  retrySummarizeTooltip: 'Noch einmal zusammenfassen',
  summarizing: 'Wird zusammengefasst...',
  summaryDone: 'Zusammenfassung fertig',
  autoSummaryFailed: 'Diese Notiz konnte nicht automatisch zusammengefasst werden',
  autoSummaryOffer: 'Nach jeder Aufnahme automatisch zusammenfassen?',
  autoSummaryTurnOn: 'Einschalten',
  autoSummaryOfferHint: 'Du kannst das jederzeit in den Einstellungen ändern.',
  autoSummaryOfferDecline: 'Jetzt nicht',
  autoSummaryTurnedOn: 'Automatische Zusammenfassungen sind an',
  autoSummaryResummarize: 'Im Transkript steht Neues, das in der Zusammenfassung noch fehlt.',
  autoSummaryBlockedQuota:
    'Diese Notiz wurde nicht zusammengefasst, weil dein KI-Kontingent aufgebraucht ist.',
  autoSummaryBlockedLogin: 'Melde dich an, damit diese Notiz automatisch zusammengefasst wird.',
  autoSaveActive: 'Autospeichern an',
  notSaved: 'Nicht gespeichert',
  saveFailed: 'Speichern fehlgeschlagen',

  // languages and translation
  lectureLanguage: 'Gesprochene Sprache',
  recordingLanguage: 'Sprache der Aufnahme',
  autoDetectLanguage: 'Sprache erkennen',
  translation: 'Übersetzung',
  translationDescription: 'Das Transkript schon während der Aufnahme übersetzen',
  translationClearDescription: 'Übersetzung ausschalten',
  llmTools: 'KI-Werkzeuge',
  batteryWarning: 'Braucht mehr Akku',
  noTranslation: 'Keine Übersetzung',
  translationNoneStatus: 'Übersetzung aus',

  // recording state and controls
  recording: 'Aufnahme',
  recordingInProgress: 'Aufnahme läuft',
  recordingStopped: 'Aufnahme beendet',
  goToRecordingNote: 'Zur Notiz, die gerade aufgenommen wird',
  processing: 'Wird verarbeitet...',
  emptyTranscript: 'Kein Text',
  noteTaker: 'Notetaker AI',
  startRecording: 'Aufnahme starten',
  recordingInAnotherNote: 'Eine andere Notiz wird aufgenommen',
  stopRecording: 'Aufnahme beenden',
  forceStop: 'Sofort beenden',
  forceStopTooltip: 'Jetzt beenden und auslassen, was noch nicht transkribiert ist',
  modelLoading: 'Modell wird geladen...',
  clearTranscriptTooltip: 'Transkript leeren',
  clearTranscriptConfirmTitle: 'Das Transkript leeren?',
  clearTranscriptConfirmDescription:
    'Das ganze Transkript dieser Notiz wird gelöscht. Das lässt sich nicht rückgängig machen.',

  // system audio and meeting videos
  includeSystemAudio: 'Computerton aufnehmen',
  includeSystemAudioDescription:
    'Auch aufnehmen, was dein Computer abspielt, etwa die anderen in einem Meeting',
  includeSystemAudioCardDescription: 'Auch aufnehmen, was dein Computer abspielt',
  recordingAudioSource: 'Tonquelle',
  recordingAudioMicrophoneOnly: 'Nur Mikrofon',
  recordingAudioMicrophoneAndComputer: 'Mikrofon und Computerton',
  systemAudioLockedByVideo: 'Der Computerton bleibt an, solange Meeting-Videos gespeichert werden',
  saveAudioLockedByVideo: 'Aufnahmen werden immer gespeichert, solange Meeting-Videos gespeichert werden',
  saveMeetingVideo: 'Meeting-Video speichern',
  saveMeetingVideoDescription: 'Zusammen mit dem Ton ein Fenster oder den Bildschirm aufnehmen',
  saveMeetingVideoClear: 'Kein Meeting-Video speichern',
  saveMeetingVideoClearDescription: 'Nur der Ton wird aufgenommen',

  // choosing the screen, and the saved meeting videos
  screenRecordingSource: 'Fenster oder Bildschirm',
  screenRecordingSelectSource: 'Fenster oder Bildschirm wählen',
  screenRecordingPickerTitle: 'Was soll aufgenommen werden?',
  screenRecordingPickerDescription: 'Orvo speichert davon ein Video zu deiner Aufnahme.',
  loadingScreenSources: 'Fenster und Bildschirme werden gesucht...',
  screenRecordingWindow: 'Fenster',
  screenRecordingScreen: 'Bildschirm',
  screenSourcesLoadFailed: 'Deine Fenster und Bildschirme konnten nicht geladen werden',
  screenSourcesEmpty: 'Keine Fenster oder Bildschirme gefunden',
  screenSourcesLimited:
    'Dieser Desktop zeigt Orvo nur manche Fenster. Andere und der ganze Bildschirm lassen sich hier nicht aufnehmen.',
  screenRecordingPermissionHint: 'Prüfe, ob Orvo den Bildschirm aufnehmen darf, und versuche es dann erneut.',
  screenRecordingOpenSettings: 'Systemeinstellungen öffnen',
  screenRecordingStartFailed:
    'Das Meeting-Video konnte nicht gestartet werden. Der Ton wird weiter aufgenommen.',
  screenRecordingSaveFailed: 'Das Meeting-Video konnte nicht gespeichert werden',
  meetingVideos: 'Meeting-Videos',
  screenRecordingLocalOnly: 'Nur auf diesem Gerät',
  deleteMeetingVideo: 'Meeting-Video löschen',
  deleteMeetingVideoDialogTitle: 'Dieses Meeting-Video löschen?',
  deleteMeetingVideoDialogDescription:
    'Das Video kommt in den Papierkorb deines Computers. Die Notiz und ihre Aufnahme bleiben.',
  moveVideoToTrash: 'In den Papierkorb',
  meetingVideoMovedToTrash: 'Meeting-Video in den Papierkorb gelegt',
  meetingVideoDeleteFailed: 'Das Meeting-Video konnte nicht gelöscht werden',

  // energy saver and recording instructions
  energyEfficiencyMode: 'Energie sparen',
  energyEfficiencyModeDescription:
    'Mit weniger Strom transkribieren. Der Text erscheint vielleicht etwas später.',
  energyEfficiencyModeClearDescription: 'Energiesparen ausschalten',
  recordingInstructions: 'Starte die Aufnahme, und hier erscheint das Transkript.',
};
