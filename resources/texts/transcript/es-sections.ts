/*
 * Holds the Spanish interface texts for work on an existing transcript, such as editing, playback,
 * search and replace, timestamps, the floating panel and microphone trouble. It is plain data with
 * no functions. The constant is spread into esTranscript, so its top-level keys end up side by
 * side with those of the other Spanish transcript tables and share one namespace with them. The
 * English table is imported for its type alone, so it gives this table its shape at compile time
 * and adds nothing at run time.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptSections } from './en-sections.ts';

/**
 * Names in double braces are slots for values and must keep their spelling when a sentence is
 * reworded: searchMatchCount with current 2 and total 7 reads "2 de 7". Keys are looked up by
 * name, so translate values and leave keys alone; the hyphenated codes under micWarning need their
 * quotes to be valid property names. The two deletion descriptions promise different things: one
 * removes text, the other also cuts the audio and shifts later timestamps. Keep them distinct, and
 * keep the warning that transcribing again discards edits and translations, because users decide
 * on these words. The texts address the user as "tú".
 */
export const esTranscriptSections: Translation<typeof enTranscriptSections> = {
  // editing and deleting sections
  editTranscript: 'Editar',
  doneEditing: 'Listo',
  playSection: 'Reproducir sección',
  transcriptUpdated: 'Cambios guardados',
  transcriptUpdateFailed: 'Error al guardar',
  deleteEntry: 'Eliminar',
  deleteEntryDialogTitle: '¿Eliminar esta sección de la transcripción?',
  deleteEntryDialogDescription:
    'El texto seleccionado se quitará de la transcripción. Esto no se puede deshacer.',
  deleteEntryWithAudio: 'Eliminar también el audio de esta sección',
  deleteEntryWithAudioDescription:
    'Se quita la parte correspondiente de la grabación y se ajustan las marcas de tiempo siguientes.',
  deleteEntryConfirm: 'Eliminar',
  deleteEntryFailed: 'Error al eliminar',
  transcriptLineGone: 'Esta parte de la transcripción ha cambiado mientras tanto. Vuelve a intentarlo.',

  // playback and export
  audioLoading: 'Cargando audio',
  recordingNotHereYet: 'Esta grabación aún no está en este dispositivo',
  playRecording: 'Reproducir grabación',
  pauseRecording: 'Pausar grabación',
  changePlaybackSpeed: 'Cambiar la velocidad de reproducción',
  exportRecording: 'Descargar audio',
  exportRecordingDone: 'Grabación guardada.',
  exportRecordingFailed: 'No se pudo exportar la grabación.',
  exportRecordingStopFirst: 'Grabación en curso: detén la grabación antes de descargar el audio.',

  // transcribing and translating a saved recording again
  retranscribeAll: 'Volver a transcribir todo',
  retranscribeConfirmTitle: '¿Volver a transcribir toda la grabación?',
  retranscribeConfirmDescription:
    'Orvo vuelve a transcribir la grabación guardada desde el principio y reemplaza la transcripción actual. Tus ediciones y traducciones no se conservarán.',
  retranscribeConfirm: 'Volver a transcribir',
  retranscribeRecordingMissing: 'Esta nota no tiene ninguna grabación que transcribir de nuevo',
  retranscribeFailed: 'No se pudo volver a transcribir',
  translatingTranscript: 'Traduciendo la transcripción…',
  translateTranscriptDone: 'Transcripción traducida',
  translateTranscriptFailed: 'No se pudo traducir la transcripción',
  translateTranscriptConfirmTitle: '¿Traducir la transcripción?',
  translateTranscriptConfirmDescription:
    'Traduce también la transcripción ya guardada en esta nota. Idioma de la traducción: {{language}}',
  translateTranscriptConfirm: 'Traducir',

  // search and replace
  searchPlaceholder: 'Buscar en la transcripción...',
  noteSearchPlaceholder: 'Buscar en la nota...',
  searchNoResults: 'Sin resultados',
  searchMatchCount: '{{current}} de {{total}}',
  searchTooltip: 'Buscar',
  previousSearchMatch: 'Resultado anterior',
  nextSearchMatch: 'Resultado siguiente',
  closeSearch: 'Cerrar la búsqueda',
  toggleReplace: 'Buscar y reemplazar',
  replacePlaceholder: 'Reemplazar por...',
  replaceAll: 'Reemplazar todo',
  replaceAllDone: '{{total}} reemplazados',
  replaceNoMatches: 'Nada que reemplazar',
  replaceAllFailed: 'Error al reemplazar',
  undoReplace: 'Deshacer',
  undoReplaceFailed: 'Error al deshacer',

  // the floating transcript panel
  panelDragHandle: 'Arrastra para mover la transcripción',
  popOutPanel: 'Abrir en un panel flotante',
  expandPanel: 'Ampliar el panel',
  collapsePanel: 'Contraer el panel',

  // timestamps
  timestampSlashLabel: 'Marca de tiempo',
  jumpToTimestamp: '{{time}} · Haz clic para ir a este momento',
  timestampUnavailable: 'Las marcas de tiempo se añaden mientras se graba o se reproduce audio',
  addToNote: 'Añadir marca de tiempo a la nota',
  addedToNote: 'Añadida a la nota',
  noteNotOpen: 'Abre la nota para añadir una marca de tiempo',

  // the microphone; the keys of the first section are the core's warning codes
  micWarning: {
    'mic-fallback':
      'El micrófono seleccionado no está disponible. La grabación continúa con el micrófono predeterminado.',
    'mic-rerouted':
      'El dispositivo de entrada del sistema cambió. La grabación continúa con el nuevo micrófono.',
    'mic-reconnected': 'Micrófono reconectado. La grabación continúa.',
    'mic-silent':
      'El micrófono no capta ningún sonido. Comprueba tu dispositivo de entrada en los ajustes del sistema.',
    'system-audio-lost':
      'Se dejó de grabar el audio del ordenador. La grabación continúa solo con el micrófono.',
  },
  micDisconnectedTitle: 'Micrófono desconectado',
  micDisconnectedDescription:
    'La grabación continúa en silencio y se reanuda automáticamente cuando el micrófono se reconecta.',
  micDisconnectedWaitingFor: 'Esperando: {{device}}',
  micDisconnectedUseOther: 'Usar otro micrófono',
  micDisconnectedSwitchFailed: 'No se pudo abrir ese micrófono. Elige otro.',
  micDisconnectedTag: 'Micrófono desconectado',
  micDisconnectedOpenAppHint: 'Abre Orvo para elegir otro micrófono.',
  micErrorNoAudio:
    'El micrófono no envió ningún sonido. Comprueba tu dispositivo de entrada y vuelve a intentarlo.',
};
