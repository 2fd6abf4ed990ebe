/*
 * Supplies the German wording for places where a transcript is incomplete, from the pause in a
 * running recording to the stretch that is transcribed later, together with texts for model
 * traits, suggested note actions, team templates and the model picker. It is one constant object
 * without logic. Callers pick a text by key, and the names in double braces mark where values go.
 * Both imports are type-only, so they vanish at run time and the German table loads without
 * pulling in the English one. The English table still sets the shape, because the annotation on
 * the constant is built from its type.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptGaps } from './en-gaps.ts';

/**
 * Keep keys and brace names as they are when rewording, since only the text between them is
 * language. The gap title has a base form, a _one form and an _other form: a count of 1 fits "1
 * Stelle wurde", a count of 3 fits "3 Stellen wurden", and the base repeats the plural, so change
 * it together with _other. Texts with {{duration}} carry no unit, so the value must bring its own:
 * minutes 2 and seconds 5 give "2 Min. 5 s", and networkCatchUpTag then reads "Noch 2 Min. 5 s
 * Ton". The reader is addressed as "du"; "Sie" in keywordsHelp means the keywords.
 */
export const deTranscriptGaps: Translation<typeof enTranscriptGaps> = {
  // what a model is good at
  modelTraitTopDeepReasoning: 'Spitzenklasse · denkt gründlich nach',
  modelTraitTopLongContext: 'Spitzenklasse · für lange Texte',
  modelTraitHighLongRunning: 'Leistungsstark · für lange Arbeiten',
  modelTraitBalancedFast: 'Ausgewogen · antwortet schnell',
  modelTraitLightFastest: 'Leicht · antwortet am schnellsten',
  modelTraitTopAgentic: 'Spitzenklasse · arbeitet selbstständig',
  modelTraitBalancedEveryday: 'Ausgewogen · für den Alltag',
  modelTraitLightFast: 'Leicht · antwortet schnell',
  modelTraitHighComplex: 'Leistungsstark · für schwierige Arbeiten',
  modelTraitUltraFastCoding: 'Extrem schnell · fürs Programmieren',
  modelTraitLightSimple: 'Leicht · für einfache Aufgaben',
  modelTraitAutoFast: 'Automatisch · antwortet schnell',
  modelTraitLightCareful: 'Leicht · antwortet sorgfältig',

  // follow-up actions suggested for a note
  noteActionSuggestionsLabel: 'Vorgeschlagene nächste Schritte',
  noteActionSuggestionsTitle: 'Vorschläge',
  useNoteActionSuggestion: '{{title}} im Chat verwenden',
  connectNoteActionSuggestion: '{{title}} verbinden',
  dismissNoteActionSuggestion: 'Vorschlag ausblenden',
  noteActionConnectionRequired: 'Zuerst verbinden',
  noteActionRiskRead: 'Liest nur',
  noteActionRiskWrite: 'Ändert Daten',
  noteActionRiskDestructive: 'Löscht Daten',

  // templates of a team space, and the model picker
  teamTemplates: {
    pickerLabel: 'Vorlage für die Zusammenfassung',
    pickerEmpty: 'Noch keine Vorlagen im Team',
    teamSection: 'Vorlagen des Teams',
    defaultBadge: 'Standard',
    defaultSummary: 'Standardzusammenfassung',
    manage: 'Vorlagen verwalten…',
    createdBy: 'Erstellt von {{name}}',
    editedBy: 'Bearbeitet von {{name}}',
    dialogTitle: 'Vorlagen des Teams',
    dialogDescription: 'Diese Vorlagen und Schlüsselwörter gelten für alle Notizen in {{spaceName}}.',
    emptyTitle: 'Noch keine Vorlagen',
    emptyDescription: 'Mit einer Vorlage sind alle Meeting-Notizen gleich aufgebaut.',
    createFirst: 'Erste Vorlage erstellen',
    newTemplate: 'Neue Vorlage',
    editTemplate: 'Vorlage bearbeiten',
    deleteTemplate: 'Vorlage löschen',
    templateName: 'Name der Vorlage',
    templateNamePlaceholder: 'z. B. Notizen zum Wochentreffen',
    templatePrompt: 'Prompt',
    templatePromptPlaceholder:
      'z. B. Beginne mit den Entscheidungen und liste dann auf, wer was bis wann erledigt...',
    templatePromptHelp: 'Du kannst auch ein Format einfügen, das dein Team schon verwendet.',
    makeDefault: 'Als Standardvorlage verwenden',
    setDefault: 'Als Standard festlegen',
    cancel: 'Abbrechen',
    save: 'Speichern',
    close: 'Schließen',
    keywords: 'Schlüsselwörter des Teams',
    keywordsPlaceholder: 'z. B. Namen von Personen und Produkten, Fachbegriffe...',
    keywordsHelp:
      'Mit diesen Begriffen wird die Transkription genauer. Sie gelten zusammen mit den Schlüsselwörtern der einzelnen Notiz.',
    saveKeywords: 'Schlüsselwörter speichern',
    errorConflict:
      'Ein anderes Mitglied hat diese Vorlage gerade bearbeitet. Sieh dir die neueste Fassung an.',
    errorSaveFailed: 'Das Speichern hat nicht geklappt. Versuche es später erneut.',
  },
  modelPicker: {
    maxMode: 'MAX-Modus',
    detailedSummary: 'Ausführliche Zusammenfassung',
    detailedShort: 'Ausführlich',
    maxDescription: 'Denkt gründlicher nach und antwortet genauer.',
    detailedDescription: 'Fasst ausführlich zusammen und lässt nichts aus.',
    autoDescription: 'Extrem schnell',
    proDescription: 'Orvo wählt für deine Aufgabe das neueste und stärkste Modell.',
    proBadge: 'Beste Leistung',
    localDescription: 'Funktioniert ohne Internetverbindung.',
    featuredModels: 'Zurzeit im Einsatz: {{models}}',
    onlyWithModel: 'Funktioniert mit dem Modell {{model}}.',
  },

  // transcription pauses while the recording goes on
  transcriptionPausedTitle: 'Transkription angehalten · Aufnahme läuft weiter',
  transcriptionPausedReasonNetwork: 'Deine Internetverbindung ist weg.',
  transcriptionPausedReasonQuota: 'Dein Kontingent für die Cloud-Transkription ist aufgebraucht.',
  transcriptionPausedReasonAuth: 'Melde dich wieder an, um die Cloud-Transkription zu nutzen.',
  transcriptionPausedReasonServer: 'Bei der Cloud-Transkription gab es ein Problem.',
  transcriptionPausedReasonOnDevice: 'Bei der Transkription auf dem Gerät gab es ein Problem.',
  transcriptionPausedFillAuto:
    'Wenn du die Aufnahme beendest, wird das fehlende Stück automatisch transkribiert.',
  transcriptionPausedFillManual:
    'Wenn du die Aufnahme beendest, kannst du das fehlende Stück aus der Notiz heraus transkribieren.',
  transcriptionPausedNotSaved:
    'Das Speichern von Aufnahmen ist aus. Von jetzt an wird also nichts aufbewahrt.',
  transcriptionPausedMarker: 'Seit {{time}} nicht transkribiert',
  transcriptionPausedDivider: 'Ab {{time}} · nur Aufnahme',
  transcriptionPausedTag: 'Transkription angehalten',

  // waiting for the connection, then catching up
  networkWaitMarker: 'Wartet auf die Internetverbindung · danach geht die Transkription weiter',
  networkCatchUpMarker: 'Wieder online · {{duration}} Ton werden noch transkribiert',
  networkWaitTag: 'Wartet auf Verbindung',
  networkCatchUpTag: 'Noch {{duration}} Ton',
  processingRemainingAudioFor: 'Die restlichen {{duration}} Ton werden verarbeitet...',
  networkWaitTitle: 'Warten auf die Internetverbindung',
  networkWaitDescription: 'Sobald sie wieder da ist, geht die Transkription weiter. Die Aufnahme läuft.',
  networkCatchUpDivider: 'Die restlichen {{duration}} Ton werden transkribiert',

  // durations of audio
  audioDurationSeconds: '{{seconds}} s',
  audioDurationMinutes: '{{minutes}} Min.',
  audioDurationMinutesSeconds: '{{minutes}} Min. {{seconds}} s',

  // parts of a recording without a transcript
  transcriptGapTitle: '{{count}} Stellen wurden nicht transkribiert',
  transcriptGapTitle_one: '{{count}} Stelle wurde nicht transkribiert',
  transcriptGapTitle_other: '{{count}} Stellen wurden nicht transkribiert',
  transcriptGapFilling: 'Das fehlende Stück wird transkribiert',
  transcriptGapPending: 'Die Aufnahme ist gespeichert. Klicke, um sie zu transkribieren.',
  transcriptGapWaitNetwork:
    'Das Transkribieren hat nicht geklappt. Prüfe deine Verbindung und klicke noch einmal.',
  transcriptGapWaitQuota:
    'Das fehlende Stück kann transkribiert werden, sobald du wieder ein Kontingent für die Cloud-Transkription hast.',
  transcriptGapWaitAuth: 'Melde dich wieder an, um das fehlende Stück zu transkribieren.',
  transcriptGapWaitManual:
    'Die Aufnahme ist gespeichert. Transkribiere sie auf diesem Gerät, wann es dir passt.',
  transcriptGapFillButton: 'Fehlendes Stück transkribieren',
  transcriptGapFilled: 'Fehlendes Stück transkribiert',
};
