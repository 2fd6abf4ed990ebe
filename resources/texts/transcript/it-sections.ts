/*
 * Supplies the Italian wording for handling a transcript that already exists: editing and deleting
 * its sections, playing and exporting the sound, transcribing or translating it again, searching
 * it, and linking timestamps to a note. It also covers what the user is told when the microphone
 * changes or falls silent. Values are strings, apart from one nested group that is looked up by
 * warning code. Several strings carry names in double braces, which stand for values known only
 * when the text is shown, so a reader of such a key has to supply them.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptSections } from './en-sections.ts';

/**
 * Names inside double braces are part of the contract with the caller and stay untranslated; only
 * their place in the sentence may move. With current 3 and total 12, the match counter reads "3 di
 * 12". The keys in micWarning are quoted because a hyphen is not allowed in a bare property name,
 * and a renamed key would no longer match its code. Two microphone cases must not be mixed up:
 * after mic-fallback the recording goes on with the default microphone, while the micDisconnected
 * texts describe a recording that runs on in silence until the device returns or another one is
 * chosen.
 */
export const itTranscriptSections: Translation<typeof enTranscriptSections> = {
  // editing and deleting sections
  editTranscript: 'Modifica',
  doneEditing: 'Fatto',
  playSection: 'Riproduci sezione',
  transcriptUpdated: 'Modifiche salvate',
  transcriptUpdateFailed: 'Salvataggio non riuscito',
  deleteEntry: 'Elimina',
  deleteEntryDialogTitle: 'Eliminare questa sezione della trascrizione?',
  deleteEntryDialogDescription:
    "Il testo selezionato verrà tolto dalla trascrizione. L'azione non può essere annullata.",
  deleteEntryWithAudio: "Elimina anche l'audio di questa sezione",
  deleteEntryWithAudioDescription:
    'La parte corrispondente della registrazione viene tolta e i riferimenti temporali successivi vengono adattati.',
  deleteEntryConfirm: 'Elimina',
  deleteEntryFailed: 'Eliminazione non riuscita',
  transcriptLineGone: 'Nel frattempo questa parte della trascrizione è cambiata. Riprova.',

  // playback and export
  audioLoading: "Caricamento dell'audio",
  recordingNotHereYet: 'Questa registrazione non è ancora su questo dispositivo',
  playRecording: 'Riproduci registrazione',
  pauseRecording: 'Metti in pausa la registrazione',
  changePlaybackSpeed: 'Cambia velocità di riproduzione',
  exportRecording: 'Scarica audio',
  exportRecordingDone: 'Registrazione salvata.',
  exportRecordingFailed: 'Impossibile esportare la registrazione.',
  exportRecordingStopFirst: "Registrazione in corso: fermala prima di scaricare l'audio.",

  // transcribing and translating a saved recording again
  retranscribeAll: 'Trascrivi di nuovo tutto',
  retranscribeConfirmTitle: 'Trascrivere di nuovo tutta la registrazione?',
  retranscribeConfirmDescription:
    "Orvo trascrive di nuovo dall'inizio la registrazione salvata e sostituisce la trascrizione attuale. Le tue modifiche e traduzioni non verranno conservate.",
  retranscribeConfirm: 'Trascrivi di nuovo',
  retranscribeRecordingMissing: 'Questa nota non ha una registrazione da trascrivere di nuovo',
  retranscribeFailed: 'Impossibile trascrivere di nuovo',
  translatingTranscript: 'Traduzione della trascrizione…',
  translateTranscriptDone: 'Trascrizione tradotta',
  translateTranscriptFailed: 'Impossibile tradurre la trascrizione',
  translateTranscriptConfirmTitle: 'Tradurre la trascrizione?',
  translateTranscriptConfirmDescription:
    'Traduci anche la trascrizione già salvata in questa nota. Lingua della traduzione: {{language}}',
  translateTranscriptConfirm: 'Traduci',

  // search and replace
  searchPlaceholder: 'Cerca nella trascrizione...',
  noteSearchPlaceholder: 'Cerca nella nota...',
  searchNoResults: 'Nessun risultato',
  searchMatchCount: '{{current}} di {{total}}',
  searchTooltip: 'Cerca',
  previousSearchMatch: 'Risultato precedente',
  nextSearchMatch: 'Risultato successivo',
  closeSearch: 'Chiudi la ricerca',
  toggleReplace: 'Trova e sostituisci',
  replacePlaceholder: 'Sostituisci con...',
  replaceAll: 'Sostituisci tutto',
  replaceAllDone: '{{total}} sostituiti',
  replaceNoMatches: 'Niente da sostituire',
  replaceAllFailed: 'Sostituzione non riuscita',
  undoReplace: 'Annulla',
  undoReplaceFailed: 'Annullamento non riuscito',

  // the floating transcript panel
  panelDragHandle: 'Trascina per spostare la trascrizione',
  popOutPanel: 'Apri in un pannello fluttuante',
  expandPanel: 'Espandi il pannello',
  collapsePanel: 'Comprimi il pannello',

  // timestamps
  timestampSlashLabel: 'Riferimento temporale',
  jumpToTimestamp: '{{time}} · Clicca per andare a questo momento',
  timestampUnavailable: 'I riferimenti temporali si aggiungono mentre registri o riproduci audio',
  addToNote: 'Aggiungi riferimento temporale alla nota',
  addedToNote: 'Aggiunto alla nota',
  noteNotOpen: 'Apri la nota per aggiungere un riferimento temporale',

  // the microphone; the keys of the first section are the core's warning codes
  micWarning: {
    'mic-fallback':
      'Il microfono selezionato non è disponibile. La registrazione continua con il microfono predefinito.',
    'mic-rerouted':
      'Il dispositivo di ingresso del sistema è cambiato. La registrazione continua con il nuovo microfono.',
    'mic-reconnected': 'Microfono ricollegato. La registrazione continua.',
    'mic-silent':
      'Dal microfono non arriva alcun suono. Controlla il dispositivo di ingresso nelle impostazioni di sistema.',
    'system-audio-lost':
      "L'audio del computer non viene più registrato. La registrazione continua solo con il microfono.",
  },
  micDisconnectedTitle: 'Microfono scollegato',
  micDisconnectedDescription:
    'La registrazione continua in silenzio e riprende automaticamente quando il microfono viene ricollegato.',
  micDisconnectedWaitingFor: 'In attesa di: {{device}}',
  micDisconnectedUseOther: 'Usa un altro microfono',
  micDisconnectedSwitchFailed: 'Impossibile aprire quel microfono. Scegline un altro.',
  micDisconnectedTag: 'Microfono scollegato',
  micDisconnectedOpenAppHint: 'Apri Orvo per scegliere un altro microfono.',
  micErrorNoAudio:
    'Dal microfono non è arrivato alcun suono. Controlla il dispositivo di ingresso e riprova.',
};
