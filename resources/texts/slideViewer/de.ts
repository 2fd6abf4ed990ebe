import type { Translation } from '../text-table.ts';
import type { enSlideViewer } from './en.ts';

/** The user is addressed formally here, except in the two notices about slides made of images. */
export const deSlideViewer: Translation<typeof enSlideViewer> = {
  // uploading, and the slides panel
  title: 'Folien',
  uploadPdf: 'PDF hochladen',
  addPdf: 'PDF hinzufügen',
  convertToSlideNote: 'In Folien-Notiz umwandeln',
  pdfOnlyError: 'Nur PDF-Dateien können hochgeladen werden.',
  saveError: 'Dateispeicherung fehlgeschlagen',
  uploadError: 'Beim Hochladen der Datei ist ein Fehler aufgetreten.',
  uploading: 'Datei wird hochgeladen...',
  loadError: 'PDF-Ladefehler',
  notHereYet: 'Diese Folien sind noch nicht auf diesem Gerät',
  dropHere: 'PDF hier ablegen',
  noSlides: 'Keine Folien verfügbar',
  uploadInstructions: 'PDF hier ablegen oder auswählen',
  selectNote: 'Bitte wählen Sie eine Vorlesungsnotiz aus',
  previousSlide: 'Vorherige Folie',
  nextSlide: 'Nächste Folie',
  zoomOut: 'Verkleinern (-)',
  zoomIn: 'Vergrößern (+)',
  fitToPage: 'An Seite anpassen (Ctrl+0)',
  thumbnailView: 'Miniaturansicht (G)',
  deleteSlide: 'Folie löschen',
  deleteSlideConfirm:
    'Möchten Sie diese Folie wirklich löschen? Diese Aktion kann nicht rückgängig gemacht werden.',
  deleteSlideSuccess: 'Folie erfolgreich gelöscht',
  deleteSlideError: 'Beim Löschen der Folie ist ein Fehler aufgetreten',

  // text of the slides
  extractText: 'Text extrahieren',
  extractingText: 'Text wird extrahiert...',
  extractTextError: 'Textextraktion fehlgeschlagen',
  extractedText: 'Extrahierter Text',
  noTextFound: 'Kein Text gefunden.',
  noTextDiscovered: 'In den Folien wurde kein Text gefunden.',
  extractTextLanguageUnavailable:
    'Folien aus Bildern konnten nicht gelesen werden, weil in Windows die Texterkennung für {{language}} fehlt. Füge {{language}} unter Windows-Einstellungen > Zeit und Sprache > Sprache und Region hinzu und versuche es dann erneut.',
  extractTextSkippedWhileRecording:
    'Während der Aufnahme werden Folien aus Bildern nicht gelesen. Versuche es nach dem Ende der Aufnahme erneut.',

  // tabs of the note, and Notetaker AI
  summaryTab: 'Zusammenfassung',
  meetingNotes: 'Notiz',
  meetingNotesPlaceholder: "Beginnen Sie zu schreiben... '/' eingeben für Blöcke und Befehle",
  startAutoFill: 'Auto-Ausfüllen starten',
  stopAutoFill: 'Auto-Ausfüllen stoppen',
  notetakerAi: 'Notetaker AI',
  notetakerAiDescription:
    'Aktivieren Sie Notetaker AI, um Notizen anhand neuer Transkriptionen automatisch zu aktualisieren.',
  aiPhaseWaiting: 'Wartet…',
  aiPhaseReading: 'Liest…',
  aiPhaseThinking: 'Denkt nach…',
  aiPhaseWriting: 'Schreibt…',
  autoFillActive:
    'Die KI aktualisiert die Notizen alle 30 Sekunden automatisch. Sie können sie auch bei eingeschaltetem Notetaker AI weiterhin frei bearbeiten.',
  selectNoteFirst: 'Bitte wählen Sie zuerst eine Notiz aus',
  meetingNotesComingSoon: 'Kommt bald',
  meetingNotesDescription: 'Die Notiz-Funktion ist bald verfügbar. Bleiben Sie dran!',

  // summary of the slides
  slideSummaryTab: 'Folien-Zusammenfassung',
  summaryPlaceholder: 'Zusammenfassung schreiben...',
  summaryEmptyStateWithSlideText: 'Sie können eine Zusammenfassung auf Grundlage des Folientexts erstellen',
  summaryEmptyStateNoSlideText: 'Extrahieren Sie den Text der Folien, um sie zusammenzufassen',
  noSlideTextToSummarize: 'Bitte extrahieren Sie zuerst Text aus den Folien',
  summarizeFailed: 'Zusammenfassung konnte nicht erstellt werden.',
  promptSlideTextHint:
    'Hinweis: Der Teil {{slideText}} oder {{transcript}} wird automatisch durch den tatsächlichen Folientext ersetzt.',
  summarizing: 'Zusammenfassen...',
  generateSummary: 'Zusammenfassung erstellen',
  regenerateSummary: 'Zusammenfassung neu erstellen',
  default: 'Standard',
  customPrompt: 'Benutzerdefinierten Prompt schreiben',
  execute: 'Ausführen',
  promptInput: 'Prompt-Eingabe',
  outputLanguage: 'Ausgabesprache',
  enterLanguage: 'Sprache eingeben...',
  generatingSummary: 'Zusammenfassung wird erstellt...',
  summarizingWarning:
    'Die Zusammenfassung wird erstellt und in dieser Notiz gespeichert. Sie können zu einer anderen Ansicht wechseln. Lassen Sie Orvo bis zum Abschluss geöffnet.',
  copy: 'Kopieren',
  copySuccess: 'Text in Zwischenablage kopiert',
  copyFailed: 'Kopieren fehlgeschlagen',
  template: 'Vorlage',
  summaryTemplateDefault: 'Standard',
  summaryTemplateSlide: 'Folie',
  summaryTemplateCustom: 'Benutzerdefiniert',
  addInstruction: 'Anweisungen hinzufügen',
  additionalInstructionPlaceholder: 'Fügen Sie konkrete Anweisungen hinzu...',

  // templates of a note, and review of what Notetaker AI wrote
  templateTitle: 'Mit Vorlage beginnen',
  templateDescription: 'Mit einer Vorlage beginnen',
  template_meeting: 'Meeting',
  template_interview: 'Interview',
  template_sales: 'Verkaufsgespräch',
  template_lecture: 'Vorlesungsnotizen',
  template_seminar: 'Seminar',
  reviewMode: 'Überprüfungsmodus',
  reviewModeDescription:
    'Wenn aktiviert, erscheinen KI-Änderungen als Vorschläge, die Sie annehmen oder ablehnen können.',
  turnOffNotetakerAi: 'Notetaker AI ausschalten',
  pendingSuggestions: 'Bearbeitet {{count}}',
  acceptAll: 'Annehmen',
  rejectAll: 'Alle ablehnen',
  undoChanges: 'Rückgängig',

  // find in the document
  search: 'Suchen',
  searchPlaceholder: 'Im Dokument suchen...',
  noMatches: 'Keine Treffer',
  previousMatch: 'Vorheriger Treffer',
  nextMatch: 'Nächster Treffer',

  // annotation tools and comments
  annotationTools: 'Anmerkungswerkzeuge',
  cursorMode: 'Cursor',
  highlightMode: 'Hervorheben',
  textMode: 'Text',
  textBoxPlaceholder: 'Hier schreiben',
  annotationColor: 'Farbe',
  inkMode: 'Zeichnen',
  commentMode: 'Kommentieren',
  commentPin: 'Kommentar',
  commentPlaceholder: 'Kommentar schreiben...',
  commentDelete: 'Löschen',
  viewAllComments: 'Alle Kommentare anzeigen',
  commentListUnavailable: 'Fügen Sie ein PDF hinzu, um zu kommentieren.',
  commentListEmpty: 'Noch keine Kommentare. Setzen Sie mit dem Kommentarwerkzeug einen Pin auf eine Folie.',
  commentEmptyText: 'Leerer Kommentar',
  commentListPage: 'S.{{page}}',

  // saving and export
  saveAnnotations: 'Anmerkungen speichern',
  saveSuccess: 'Anmerkungen gespeichert',
  saveFailed: 'Anmerkungen konnten nicht gespeichert werden',
  exportPdf: 'Als PDF exportieren',
  exportPdfDone: 'PDF gespeichert',
  exportPdfFailed: 'PDF konnte nicht exportiert werden',
  autosaveIdle: 'Autospeichern an',
  autosavePending: 'Nicht gespeicherte Änderungen',
  autosaveSaving: 'Wird gespeichert...',
  autosaveSaved: 'Gespeichert',
  autosaveFailed: 'Speichern fehlgeschlagen',
  continuousScroll: 'Fortlaufend scrollen',
  singlePage: 'Einzelne Seite',

  // deleting a PDF whose slides have memos
  deleteWithMemoTitle: 'Dieses PDF hat Notizen pro Folie',
  deleteWithMemoMessage:
    'In die Gesamtnotiz übernehmen? Beim Übernehmen bleibt das PDF erhalten; andernfalls wird es zusammen mit ihnen gelöscht.',
  moveToNoteMemo: 'In Notiz übernehmen',
  moveToNoteMemoError:
    'Die Notizen pro Folie konnten nicht übernommen werden. Sie bleiben unverändert erhalten.',
  dontMove: 'Nicht übernehmen',
  discardMemoTitle: 'Notizen pro Folie werden gelöscht',
  discardMemoMessage:
    'Wenn Sie sie nicht übernehmen, werden die Notizen pro Folie zusammen mit den Folien gelöscht. Trotzdem löschen?',
  confirmDelete: 'Löschen',
  cancel: 'Abbrechen',
};
