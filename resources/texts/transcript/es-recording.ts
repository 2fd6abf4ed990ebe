/*
 * Holds the Spanish texts around recording a note: its tabs and chat, copying the transcript,
 * automatic summaries, languages, recording controls, computer audio and meeting videos. It is one
 * flat object with no nested groups and no `{{...}}` placeholders, so each value is a complete
 * text that needs nothing filled in. The English recording table is imported as a type only and
 * supplies the keys, so it adds nothing at run time. Texts address the user informally ("tu
 * ordenador", "Vuelve a intentarlo"), and new entries should keep that form so that screens read
 * alike.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptRecording } from './en-recording.ts';

/**
 * Several texts state behavior and must change along with it. Clearing the transcript or the chat
 * is described as final, whereas a deleted meeting video goes to the computer's trash and leaves
 * the note and its recording in place. `screenRecordingStartFailed` tells the user that audio is
 * still being recorded, so it fits only a failure of the video alone. The two `...LockedByVideo`
 * texts explain why computer audio and saved recordings stay on while meeting videos are saved.
 * The copy labels form pairs: plain, original and translated, each with a `TextOnly` twin that
 * says "sin hablantes", meaning speakers are left out, not timestamps.
 */
export const esTranscriptRecording: Translation<typeof enTranscriptRecording> = {
  // tabs of a note
  transcriptTab: 'Transcripción',
  summaryTab: 'Resumen',
  noteTab: 'Nota',
  chatTab: 'Chat',
  memoTab: 'Memo',
  studyTab: 'Cuestionario',
  slideMemoTab: 'Memos por diapositiva',
  slideCommentTab: 'Comentarios',
  addTab: 'Añadir pestaña',
  closeTab: 'Cerrar pestaña',
  moveTabHere: 'Mover la pestaña aquí',
  addTabHint: 'Añade una pestaña para verla aquí.',

  // chat about one note
  chatPlaceholder: 'Pregunta sobre esta nota...',
  sendMessage: 'Enviar mensaje',
  stopGeneration: 'Detener la respuesta',
  chatEmptyState: 'Pregunta sobre esta nota',
  chatEmptyStateDescription:
    'Pregunta lo que quieras sobre la transcripción, el resumen o las diapositivas de esta nota.',
  chatError: 'No se recibió respuesta. Vuelve a intentarlo.',
  clearChat: 'Vaciar chat',
  confirmClearChat: '¿Vaciar este chat? Sus mensajes no se podrán recuperar.',
  chatCleared: 'Chat vaciado',

  // placeholders and language names
  transcriptPlaceholder: 'La transcripción aparecerá aquí...',
  summaryPlaceholder: 'Escribe un resumen...',
  transcriptEmptyState: 'Aún no hay transcripción. Empieza a grabar o añade un archivo de grabación.',
  summaryEmptyState: 'Aún no hay resumen.',
  korean: 'Coreano',
  english: 'Inglés',

  // copying the transcript
  copy: 'Copiar',
  selectNote: 'Elegir una nota',
  nothingToCopy: 'Nada que copiar',
  copySuccess: 'Copiado al portapapeles',
  copyFailed: 'No se pudo copiar',
  copyOriginal: 'Copiar el original',
  copyTranslated: 'Copiar la traducción',
  copyTextOnly: 'Copiar sin hablantes',
  copyOriginalTextOnly: 'Copiar el original sin hablantes',
  copyTranslatedTextOnly: 'Copiar la traducción sin hablantes',
  includeTimestamps: 'Incluir marcas de tiempo',

  // recording file and recording options
  addRecordingFile: 'Añadir archivo de grabación',
  continueRecording: 'Seguir grabando',
  recordingOptions: 'Opciones de grabación',
  recordingOptionsTooltipDescription: 'Elige cómo se hace y se guarda esta grabación.',
  recordingOptionsBasic: 'Básico',
  recordingOptionsQuality: 'Calidad',
  recordingOptionsStorage: 'Almacenamiento',
  recordingOptionsAdvanced: 'Avanzado',
  uploadAudio: 'Subir audio',

  // summary status and automatic summaries
  summarizeTooltip: 'Resumir esta nota',
  retrySummarizeTooltip: 'Resumir de nuevo',
  summarizing: 'Resumiendo...',
  summaryDone: 'Resumen listo',
  autoSummaryFailed: 'No se pudo resumir esta nota automáticamente',
  autoSummaryOffer: '¿Resumir automáticamente después de cada grabación?',
  autoSummaryTurnOn: 'Activar',
  autoSummaryOfferHint: 'Puedes cambiarlo cuando quieras en los ajustes.',
  autoSummaryOfferDecline: 'Ahora no',
  autoSummaryTurnedOn: 'Los resúmenes automáticos están activados',
  autoSummaryResummarize: 'La transcripción tiene partes nuevas que aún no están en el resumen.',
  autoSummaryBlockedQuota: 'Esta nota no se resumió porque alcanzaste tu límite de uso de IA.',
  autoSummaryBlockedLogin: 'Inicia sesión para que esta nota se resuma automáticamente.',
  autoSaveActive: 'Autoguardado activado',
  notSaved: 'Sin guardar',
  saveFailed: 'Error al guardar',

  // languages and translation
  lectureLanguage: 'Idioma hablado',
  recordingLanguage: 'Idioma de la grabación',
  autoDetectLanguage: 'Detectar idioma',
  translation: 'Traducción',
  translationDescription: 'Traduce la transcripción mientras grabas',
  translationClearDescription: 'Desactivar la traducción',
  llmTools: 'Herramientas de IA',
  batteryWarning: 'Gasta más batería',
  noTranslation: 'Sin traducción',
  translationNoneStatus: 'Traducción desactivada',

  // recording state and controls
  recording: 'Grabación',
  recordingInProgress: 'Grabación en curso',
  recordingStopped: 'Grabación detenida',
  goToRecordingNote: 'Ir a la nota que se está grabando',
  processing: 'Procesando...',
  emptyTranscript: 'Sin texto',
  noteTaker: 'Notetaker AI',
  startRecording: 'Empezar a grabar',
  recordingInAnotherNote: 'Se está grabando otra nota',
  stopRecording: 'Detener la grabación',
  forceStop: 'Forzar la detención',
  forceStopTooltip: 'Detener ahora y omitir el audio que aún no está transcrito',
  modelLoading: 'Cargando el modelo...',
  clearTranscriptTooltip: 'Vaciar la transcripción',
  clearTranscriptConfirmTitle: '¿Vaciar la transcripción?',
  clearTranscriptConfirmDescription:
    'Se eliminará toda la transcripción de esta nota. Esto no se puede deshacer.',

  // system audio and meeting videos
  includeSystemAudio: 'Incluir el audio del ordenador',
  includeSystemAudioDescription:
    'Graba también lo que suena en tu ordenador, como las demás personas de una reunión',
  includeSystemAudioCardDescription: 'Graba también lo que suena en tu ordenador',
  recordingAudioSource: 'Fuente de audio',
  recordingAudioMicrophoneOnly: 'Solo micrófono',
  recordingAudioMicrophoneAndComputer: 'Micrófono y audio del ordenador',
  systemAudioLockedByVideo: 'El audio del ordenador sigue activado mientras se guardan vídeos de reuniones',
  saveAudioLockedByVideo: 'Las grabaciones se guardan siempre mientras se guardan vídeos de reuniones',
  saveMeetingVideo: 'Guardar vídeo de la reunión',
  saveMeetingVideoDescription: 'Graba una ventana o pantalla junto con el audio',
  saveMeetingVideoClear: 'No guardar vídeo de la reunión',
  saveMeetingVideoClearDescription: 'Solo se grabará el audio',

  // choosing the screen, and the saved meeting videos
  screenRecordingSource: 'Ventana o pantalla',
  screenRecordingSelectSource: 'Elegir una ventana o pantalla',
  screenRecordingPickerTitle: 'Elige qué grabar',
  screenRecordingPickerDescription: 'Orvo guarda un vídeo junto con tu grabación.',
  loadingScreenSources: 'Buscando ventanas y pantallas...',
  screenRecordingWindow: 'Ventana',
  screenRecordingScreen: 'Pantalla',
  screenSourcesLoadFailed: 'No se pudieron cargar tus ventanas y pantallas',
  screenSourcesEmpty: 'No se encontraron ventanas ni pantallas',
  screenSourcesLimited:
    'Este escritorio solo le muestra a Orvo algunas ventanas. Las demás y la pantalla completa no se pueden grabar aquí.',
  screenRecordingPermissionHint:
    'Comprueba que Orvo tenga permiso para grabar la pantalla y vuelve a intentarlo.',
  screenRecordingOpenSettings: 'Abrir los ajustes del sistema',
  screenRecordingStartFailed: 'No se pudo iniciar el vídeo de la reunión. El audio se sigue grabando.',
  screenRecordingSaveFailed: 'No se pudo guardar el vídeo de la reunión',
  meetingVideos: 'Vídeos de reuniones',
  screenRecordingLocalOnly: 'Solo en este dispositivo',
  deleteMeetingVideo: 'Eliminar vídeo de la reunión',
  deleteMeetingVideoDialogTitle: '¿Eliminar este vídeo de la reunión?',
  deleteMeetingVideoDialogDescription:
    'El vídeo va a la papelera de tu ordenador. La nota y su grabación se quedan.',
  moveVideoToTrash: 'Mover a la papelera',
  meetingVideoMovedToTrash: 'Vídeo de la reunión movido a la papelera',
  meetingVideoDeleteFailed: 'No se pudo eliminar el vídeo de la reunión',

  // energy saver and recording instructions
  energyEfficiencyMode: 'Ahorro de energía',
  energyEfficiencyModeDescription: 'Transcribe gastando menos. El texto puede aparecer un poco más tarde.',
  energyEfficiencyModeClearDescription: 'Desactivar el ahorro de energía',
  recordingInstructions: 'Empieza a grabar y la transcripción aparecerá aquí.',
};
