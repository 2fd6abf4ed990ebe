/*
 * Collects the Spanish texts around summaries: prompts, templates, sources, keywords, the model
 * download, chat sessions and usage limits, plus the status and error messages of speech
 * recognition and recording. Most entries are flat strings, while modelDownload and context group
 * theirs one level deeper. esTranscript copies the table with a shallow spread, so a later table
 * that repeated one of those two group names would replace the whole group instead of merging into
 * it. Nothing here runs; code that shows a text looks it up by key and supplies values for the
 * slots in double braces.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptSummary } from './en-summary.ts';

/**
 * Near-identical words differ for grammar: default is the masculine "Predeterminado", whereas the
 * summaryTemplate entries are feminine to agree with "plantilla", so they can't share one string.
 * Slot values land inside Spanish sentences and should fit there: formats given as "MP3, WAV" ends
 * its message with "Formatos compatibles: MP3, WAV", and language should be a Spanish name such as
 * "alemán". The three recordingBlocked texts each name what the user must wait for, so keep them
 * separate. summaryContentConflict tells the user that the edited summary stayed in place, so its
 * wording must not suggest that the new one was stored.
 */
export const esTranscriptSummary: Translation<typeof enTranscriptSummary> = {
  // making a summary, with or without an own prompt
  generateSummary: 'Generar resumen',
  regenerateSummary: 'Volver a generar resumen',
  summaryEmptyStateNoTranscript: 'Graba algo o escribe una nota y luego resúmela aquí.',
  summaryEmptyStateWithTranscript: 'Esta nota está lista para resumirse.',
  editPrompt: 'Editar prompt',
  editPromptTitle: 'Editar el prompt de resumen',
  editPromptDescription: 'Los resúmenes siguen estas instrucciones.',
  systemPrompt: 'Prompt del sistema',
  userPrompt: 'Prompt del usuario',
  savePrompt: 'Guardar prompt',
  cancel: 'Cancelar',
  resetPrompt: 'Restablecer el predeterminado',
  default: 'Predeterminado',
  customPrompt: 'Prompt personalizado',
  execute: 'Ejecutar',
  promptInput: 'Prompt',
  customPromptDialogTitle: 'Resumir con un prompt personalizado',
  customPromptDialogDescription: 'Describe qué debe contener el resumen y qué aspecto debe tener.',
  customPromptPlaceholder: 'p. ej. Enumera primero las decisiones y luego las preguntas abiertas...',
  customPromptHistory: 'Prompts recientes',
  noCustomPromptHistory: 'Los prompts que hayas usado aparecen aquí.',
  deleteCustomPromptHistoryItem: 'Eliminar este prompt',
  noNoteSelected: 'Ninguna nota seleccionada',

  // states and errors of the speech engine, recordings, and uploads
  sttStartFailed: 'No se pudo iniciar el motor de voz',
  sttModelLoading: 'Cargando el modelo de voz...',
  sttConnecting: 'Conectando...',
  sttRecording: 'Grabando',
  sttProcessing: 'Transcribiendo...',
  sttError: 'El motor de voz tuvo un problema',
  sttReady: 'Listo',
  audioUploadFailedGeneric: 'No se pudo subir el audio.',
  audioUploadErrorGeneric: 'Ocurrió un error al subir el audio.',
  unsupportedAudioFormatWithFormats:
    'Este formato de audio no es compatible. Formatos compatibles: {{formats}}',
  recordingStartFailed: 'No se pudo empezar a grabar. Vuelve a intentarlo.',
  recordingStopFailed: 'No se pudo detener la grabación. Vuelve a intentarlo.',
  recordingInterrupted:
    'La grabación terminó por un problema. Lo que se grabó hasta entonces está en la nota.',
  recordingBlockedByDiarization: 'Podrás grabar cuando se hayan distinguido los hablantes.',
  recordingBlockedByTranscription: 'Podrás grabar cuando termine la transcripción en curso.',
  recordingBlockedByBackgroundJob: 'Podrás grabar cuando termine la tarea en segundo plano.',
  systemAudioCaptureFailed: 'No se pudo grabar el audio del ordenador.',
  ffmpegMissing:
    'Falta el programa ffmpeg, sin el cual no se puede guardar el sonido. Instálalo y vuelve a grabar.',
  microphoneMissing: 'No hay ningún micrófono conectado. Conecta uno y vuelve a intentarlo.',
  microphoneAccessFailed:
    'No se pudo usar el micrófono. Comprueba en los ajustes del sistema que Orvo tenga permiso y vuelve a intentarlo.',
  microphoneAccessFailedWindows:
    'No se pudo usar el micrófono. Permítelo en Configuración de Windows > Privacidad y seguridad > Micrófono y vuelve a intentarlo.',
  batteryWarningMessage:
    'Transcribir en este dispositivo gasta más batería. Enchufa el ordenador para las grabaciones largas.',
  waitingForSpeechEnd: 'Esperando el final de la frase...',

  // output language, language search, and system settings
  outputLanguage: 'Idioma de salida',
  selectOutputLanguage: 'Elegir un idioma de salida',
  sameAsTranscript: 'Como la transcripción',
  german: 'Alemán',
  promptTranscriptHint: 'La transcripción se añade a tu prompt automáticamente.',
  enterLanguage: 'Escribe un idioma...',
  generatingSummary: 'Generando resumen...',
  searchLanguage: 'Buscar idiomas...',
  noLanguageFound: 'No se encontraron idiomas',
  systemAudioPermissionTitle: 'Permite que Orvo grabe el audio del ordenador',
  systemAudioPermissionMessage:
    'Orvo necesita tu permiso en los ajustes del sistema para grabar lo que suena en tu ordenador.',
  openSystemSettings: 'Abrir los ajustes del sistema',

  // summary failures and notices
  noTranscriptToSummarize: 'Aún no hay transcripción que resumir.',
  summarizeFailed: 'No se pudo generar el resumen.',
  summaryAlreadyRunning: 'Esta nota ya se está resumiendo.',
  recognizingSlideText: 'Leyendo las diapositivas...',
  slideTextNotFound: 'No se encontró texto en las diapositivas.',
  slideTextLanguageUnavailable:
    'No se pudieron leer las diapositivas porque este ordenador no tiene reconocimiento de texto para {{language}}.',
  summaryContentConflict: 'El resumen se editó mientras tanto, así que el nuevo no lo reemplazó.',
  summarizingWarning:
    'Generando resumen. Puedes cambiar de pantalla; el resumen se guardará en esta nota. Mantén Orvo abierto hasta que termine.',
  summaryNotifyAction: 'Avísame',
  summaryNotifyAllowHint: 'Permite las notificaciones y Orvo te avisará cuando el resumen esté listo.',

  // keywords
  addContext: 'Añadir contexto',
  keywords: 'Palabras clave',
  keywordsConfigured: 'Palabras clave añadidas',
  keywordsNone: 'Sin palabras clave',
  keywordsTooltip: 'Añade nombres y términos para una transcripción más precisa',
  keywordsSettings: 'Palabras clave',
  keywordsDescription:
    'Añade los nombres, términos y abreviaturas que saldrán, y Orvo los transcribirá bien.',
  contextSettings: 'Contexto',
  contextDescription: 'Cuéntale a Orvo de qué trata esta grabación.',
  contextPlaceholder: 'p. ej. nombres de personas, productos y términos técnicos...',
  keywordPresets: 'Palabras clave de otras notas',
  noKeywordPresets: 'Ninguna otra nota tiene palabras clave todavía.',
  extractFromSlides: 'Sacar de las diapositivas',
  extracting: 'Buscando palabras clave...',
  contextSaved: 'Palabras clave guardadas',
  contextSaveFailed: 'No se pudieron guardar las palabras clave',
  extractionSuccess: 'Palabras clave añadidas de las diapositivas',
  extractionFailed: 'No se pudieron sacar palabras clave de las diapositivas',
  noSlidesFound: 'No se encontró texto en las diapositivas',

  // download of the AI model that runs on the device
  modelDownload: {
    title: 'Descargar el modelo de IA del dispositivo',
    subtitle: 'Resume y chatea directamente en tu ordenador.',
    bullet1: 'Funciona sin conexión a internet',
    bullet2: 'Tus notas se quedan en este dispositivo',
    startDownload: 'Descargar',
    completed: 'El modelo está listo.',
    error: 'No se pudo descargar el modelo.',
    retry: 'Volver a intentar',
  },

  // sessions of a note's chat
  newChat: 'Nuevo chat',
  sessionList: 'Chats',
  sessionListTooltip: 'Mostrar chats',
  noSessions: 'Aún no hay chats',
  deleteSession: 'Eliminar chat',
  confirmDeleteSession: '¿Eliminar este chat?',
  sessionDeleted: 'Chat eliminado',
  selectChatSession: 'Elegir un chat',
  switchProviderFailed: 'No se pudo cambiar de modelo',

  // usage limits
  quotaDialogTitle: 'Límite de uso de IA alcanzado',
  quotaDialogDescription: 'Has usado toda la IA disponible por ahora.',
  quotaDialogTranscription: 'Puedes seguir grabando y transcribiendo en este dispositivo.',
  quotaDialogAiFeatures:
    'Los resúmenes, el chat y la traducción volverán a estar disponibles cuando se renueve tu límite.',
  quotaDialogClose: 'Cerrar',
  aiQuotaNoticeTranslationRecording: 'La traducción en directo está en pausa. La grabación continúa.',
  aiQuotaNoticeTranslationStopped: 'Parte de esta grabación no se tradujo.',
  aiQuotaNoticeMeetingNotes: 'Notetaker AI no pudo seguir actualizando esta nota.',

  // sources of a summary, states of a chat
  context: {
    all: 'Todo',
    none: 'Nada seleccionado',
    selected: 'Seleccionado',
    transcript: 'Transcripción',
    memo: 'Memo',
    slide: 'Diapositivas',
    meeting_notes: 'Nota',
  },
  chatAborted: 'Respuesta detenida',
  editMessage: 'Editar mensaje',
  thinking: 'Pensando…',
  localModelWarning: 'Los modelos de este dispositivo pueden ser más lentos y menos precisos.',

  // summary templates
  template: 'Plantilla',
  summaryTemplateDefault: 'Predeterminada',
  summaryTemplateSlide: 'Diapositiva',
  summaryTemplateCustom: 'Personalizada',
};
