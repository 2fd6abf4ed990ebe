/*
 * Provides the German texts for working with a transcript that already exists: editing and
 * deleting sections, playing and exporting the audio, transcribing or translating again, searching
 * and replacing, the floating panel, timestamps, and trouble with the microphone. Most entries sit
 * directly on the object; the microphone warnings form a nested group that is looked up by code.
 * Actions that change stored content come as a set of title, description, confirm label and result
 * message, so that the dialog and the notice after it use the same terms. It is plain data with
 * type-only imports, and loading it has no side effects.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptSections } from './en-sections.ts';

/**
 * The keys inside micWarning contain hyphens, so they need quotes here and bracket access in use,
 * as in micWarning['mic-silent']; renaming one on this side alone breaks the lookup. In
 * searchMatchCount, current 3 and total 12 read "3 von 12", while in replaceAllDone the same name
 * total stands for the number replaced, so 12 gives "12 ersetzt". The retranscribe dialog warns
 * that edits and translations are lost, a warning that must survive rewording. The two messages
 * about a silent microphone differ on purpose of use: mic-silent only asks to check the input
 * device, micErrorNoAudio also asks to try again.
 */
export const deTranscriptSections: Translation<typeof enTranscriptSections> = {
  // editing and deleting sections
  editTranscript: 'Bearbeiten',
  doneEditing: 'Fertig',
  playSection: 'Abschnitt abspielen',
  transcriptUpdated: 'Änderungen gespeichert',
  transcriptUpdateFailed: 'Speichern fehlgeschlagen',
  deleteEntry: 'Löschen',
  deleteEntryDialogTitle: 'Diesen Abschnitt des Transkripts löschen?',
  deleteEntryDialogDescription:
    'Der ausgewählte Text wird aus dem Transkript entfernt. Das lässt sich nicht rückgängig machen.',
  deleteEntryWithAudio: 'Auch den Ton dieses Abschnitts löschen',
  deleteEntryWithAudioDescription:
    'Das passende Stück der Aufnahme wird entfernt, und spätere Zeitstempel werden angepasst.',
  deleteEntryConfirm: 'Löschen',
  deleteEntryFailed: 'Löschen fehlgeschlagen',
  transcriptLineGone: 'Diese Stelle des Transkripts hat sich inzwischen geändert. Versuche es erneut.',

  // playback and export
  audioLoading: 'Ton wird geladen',
  recordingNotHereYet: 'Diese Aufnahme ist noch nicht auf diesem Gerät',
  playRecording: 'Aufnahme abspielen',
  pauseRecording: 'Aufnahme anhalten',
  changePlaybackSpeed: 'Abspieltempo ändern',
  exportRecording: 'Ton herunterladen',
  exportRecordingDone: 'Aufnahme gespeichert.',
  exportRecordingFailed: 'Die Aufnahme konnte nicht exportiert werden.',
  exportRecordingStopFirst: 'Die Aufnahme läuft noch. Beende sie, bevor du den Ton herunterlädst.',

  // transcribing and translating a saved recording again
  retranscribeAll: 'Alles neu transkribieren',
  retranscribeConfirmTitle: 'Die ganze Aufnahme neu transkribieren?',
  retranscribeConfirmDescription:
    'Orvo transkribiert die gespeicherte Aufnahme noch einmal von vorn und ersetzt das jetzige Transkript. Deine Änderungen und Übersetzungen bleiben nicht erhalten.',
  retranscribeConfirm: 'Neu transkribieren',
  retranscribeRecordingMissing: 'Diese Notiz hat keine Aufnahme, die sich neu transkribieren ließe',
  retranscribeFailed: 'Das Transkribieren hat nicht geklappt',
  translatingTranscript: 'Transkript wird übersetzt…',
  translateTranscriptDone: 'Transkript übersetzt',
  translateTranscriptFailed: 'Das Transkript konnte nicht übersetzt werden',
  translateTranscriptConfirmTitle: 'Das Transkript übersetzen?',
  translateTranscriptConfirmDescription:
    'Auch das Transkript übersetzen, das schon in dieser Notiz steht. Sprache der Übersetzung: {{language}}',
  translateTranscriptConfirm: 'Übersetzen',

  // search and replace
  searchPlaceholder: 'Transkript durchsuchen...',
  noteSearchPlaceholder: 'Notiz durchsuchen...',
  searchNoResults: 'Keine Treffer',
  searchMatchCount: '{{current}} von {{total}}',
  searchTooltip: 'Suchen',
  previousSearchMatch: 'Vorheriger Treffer',
  nextSearchMatch: 'Nächster Treffer',
  closeSearch: 'Suche schließen',
  toggleReplace: 'Suchen und ersetzen',
  replacePlaceholder: 'Ersetzen durch...',
  replaceAll: 'Alle ersetzen',
  replaceAllDone: '{{total}} ersetzt',
  replaceNoMatches: 'Nichts zu ersetzen',
  replaceAllFailed: 'Ersetzen fehlgeschlagen',
  undoReplace: 'Rückgängig',
  undoReplaceFailed: 'Rückgängigmachen fehlgeschlagen',

  // the floating transcript panel
  panelDragHandle: 'Ziehen, um das Transkript zu verschieben',
  popOutPanel: 'Als schwebendes Panel öffnen',
  expandPanel: 'Panel ausklappen',
  collapsePanel: 'Panel einklappen',

  // timestamps
  timestampSlashLabel: 'Zeitstempel',
  jumpToTimestamp: '{{time}} · Klicken, um zu dieser Stelle zu springen',
  timestampUnavailable: 'Zeitstempel gibt es nur, während aufgenommen oder abgespielt wird',
  addToNote: 'Zeitstempel in die Notiz einfügen',
  addedToNote: 'In die Notiz eingefügt',
  noteNotOpen: 'Öffne die Notiz, um einen Zeitstempel einzufügen',

  // the microphone; the keys of the first section are the core's warning codes
  micWarning: {
    'mic-fallback':
      'Das gewählte Mikrofon ist nicht verfügbar. Die Aufnahme läuft mit dem Standardmikrofon weiter.',
    'mic-rerouted':
      'Das Eingabegerät des Systems hat gewechselt. Die Aufnahme läuft mit dem neuen Mikrofon weiter.',
    'mic-reconnected': 'Das Mikrofon ist wieder verbunden. Die Aufnahme läuft weiter.',
    'mic-silent': 'Vom Mikrofon kommt kein Ton. Prüfe dein Eingabegerät in den Systemeinstellungen.',
    'system-audio-lost':
      'Der Computerton wird nicht mehr aufgenommen. Die Aufnahme läuft nur mit dem Mikrofon weiter.',
  },
  micDisconnectedTitle: 'Mikrofon getrennt',
  micDisconnectedDescription:
    'Bis das Mikrofon wieder verbunden ist, wird nur Stille aufgenommen. Danach geht es von selbst weiter.',
  micDisconnectedWaitingFor: 'Wartet auf: {{device}}',
  micDisconnectedUseOther: 'Anderes Mikrofon verwenden',
  micDisconnectedSwitchFailed: 'Dieses Mikrofon ließ sich nicht öffnen. Wähle ein anderes.',
  micDisconnectedTag: 'Mikrofon getrennt',
  micDisconnectedOpenAppHint: 'Öffne Orvo, um ein anderes Mikrofon zu wählen.',
  micErrorNoAudio: 'Vom Mikrofon kam kein Ton. Prüfe dein Eingabegerät und versuche es erneut.',
};
