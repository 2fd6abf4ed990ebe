/*
 * Supplies the general Spanish texts, from shared words and the microphone to updates, usage,
 * speech models and team workspaces. Unlike the Spanish dialog and sync tables, it needs the
 * English object at run time, because workspaceUx starts as a copy of the English group and only
 * then gets its Spanish text. The import of enGeneral therefore has to stay a value import; as a
 * type import it would leave nothing to spread. The other entries are written out here, and
 * esCommon takes the finished table as its first part, so its later parts win on equal keys.
 */
import type { Translation } from '../text-table.ts';
import { enGeneral } from './en-general.ts';

/**
 * In workspaceUx the English spread must come first: placed after chooseNoteChannel, it would put
 * the English sentence back. A key added to the English group appears here at once, in English,
 * without an entry of its own. Names in double braces must keep their spelling. Units belong to
 * the text, so percent 40 gives "Descargando… 40%" and the value must come without a sign; hours 2
 * and minutes 5 give "2 h 5 min", which fits the duration slot of usageResetsIn. The double
 * asterisks in micModeBannerDescription must stay in pairs around the words to be bold.
 */
export const esGeneral: Translation<typeof enGeneral> = {
  // Shared words and general notices
  cancel: 'Cancelar',
  close: 'Cerrar',
  closeError: 'Cerrar este mensaje',
  confirm: 'Aceptar',
  completed: 'Listo',
  delete: 'Eliminar',
  dismiss: 'Descartar',
  more: 'Más',
  retry: 'Volver a intentar',
  save: 'Guardar',
  saving: 'Guardando...',
  starting: 'Iniciando...',
  loading: 'Cargando...',
  title: 'Título',
  untitled: 'Sin título',
  language: 'Idioma',
  selectModel: 'Elegir un modelo',
  continueResponse: 'Continuar esta respuesta',
  editedAgo: 'Editado {{time}}',
  errorOccurred: 'Algo salió mal. Vuelve a intentarlo.',
  loadPictureFrom: 'Cargar la imagen de {{place}}',
  failedToLoad: 'No se pudo cargar el contenido',
  onlyLetters:
    'Este texto no se puede mostrar tal como se escribió. Aquí puedes leer y copiar sus palabras, pero no cambiarlas.',
  serverErrorDescription: 'El servidor no pudo responder. Vuelve a intentarlo en un momento.',
  unknownError: 'Error desconocido',
  unexpectedError: 'Algo salió mal',
  unexpectedErrorDescription:
    'No se pudo mostrar esta pantalla. Vuelve a intentarlo y reinicia Orvo si sigue ocurriendo.',
  localModelTextTooLong:
    'El texto es demasiado largo para el modelo de este ordenador. Elige otro modelo o menos texto.',
  modelServerAway:
    'El servidor de este modelo no responde. Comprueba que esté en marcha y sea accesible desde aquí.',
  modelServerRefusedKey:
    'El servidor de este modelo no acepta la clave de API. Puede que haya caducado: introduce una nueva en los ajustes.',
  localModelReplyEndless:
    'El modelo de este ordenador no llegó a terminar. Inténtalo de nuevo o elige otro modelo.',
  localModelStopped:
    'El modelo de este ordenador se detuvo, quizá por falta de memoria. Cierra otros programas y vuelve a intentarlo, o elige otro modelo.',
  modelRequired: 'Esto necesita un modelo. Elige o descarga uno primero.',
  signOutServerPending:
    'Has cerrado la sesión en este dispositivo. El servidor terminará de cerrarla cuando se pueda contactar con él.',
  deleteChatConfirm: '¿Eliminar este chat?',
  deleteChatConfirmDescription: 'Se eliminará toda la conversación. Esto no se puede deshacer.',
  squareZabbleGame: 'Juego de Zabble',

  // Microphone
  microphone: 'Micrófono',
  selectMicrophone: 'Elegir un micrófono',
  defaultMicrophone: 'Micrófono predeterminado',
  defaultMicrophoneWithName: 'Predeterminado ({{name}})',
  loadingDevices: 'Buscando micrófonos...',
  noMicrophonesFound: 'No se encontró ningún micrófono',
  microphoneNotConnected: '{{name}} (no conectado)',
  muteMicrophone: 'Micrófono apagado',
  // The banner shows what stands between double asterisks in bold.
  micModeBannerTitle: 'Consigue grabaciones más claras',
  micModeBannerDescription:
    'Mientras grabas, abre **Modo de micrófono** en la barra de menús y elige **Estándar** para que se oigan todas las voces de la sala.',

  // Floating recording chip, countdown and preview
  recordingChipAutoLanguage: 'Detectar idioma',
  recordingChipComputerAudioLabel: 'Audio del ordenador',
  recordingChipSpeakersLabel: 'Hablantes',
  recordingChipMeetingStartsIn: 'Esta reunión se grabará en {{seconds}} s',
  recordingChipStartsIn: 'La grabación empieza en {{seconds}} s',
  recordingChipStartHeld: 'Esperando a que elijas',
  recordingChipStarting: 'Iniciando…',
  recordingChipStarted: 'Grabando',
  recordingChipOpenApp: 'Abrir Orvo',
  recordingChipSettingFixed: 'No se puede cambiar mientras se graba',
  recordingChipSettingOn: 'Activado',
  recordingChipSettingOff: 'Desactivado',
  recordingChipSpeakerLabel: 'Hablante {{number}}',

  // Media in a note
  editorMedia: {
    addImage: 'Añadir una imagen',
    addVideo: 'Añadir un vídeo',
    addAudioFile: 'Añadir un archivo de audio',
    addFile: 'Añadir un archivo',
    uploadFailed: 'No se pudo añadir el archivo',
    downloadFailed: 'No se pudo guardar el archivo',
    fileTooLarge: 'Demasiado grande: {{files}}. El límite es {{maxFileSize}}.',
    invalidFileSize: 'No se pudo comprobar el tamaño de estos archivos: {{files}}',
    invalidFileType: 'Aquí no se puede añadir este tipo de archivo: {{files}}',
    tooFewFiles: 'Añade al menos {{minFileCount}} (tipo de archivo: {{fileType}})',
    tooManyFiles: 'Puedes añadir {{maxFileCount}} a la vez',
    tooManyFilesForType: 'Puedes añadir {{maxFileCount}} a la vez (tipo de archivo: {{fileType}})',
  },

  // Updates and what's new
  updateDownloading: 'Descargando la actualización…',
  updateDownloadingVersion: 'Descargando Orvo {{version}}…',
  updateDownloadingPercent: 'Descargando… {{percent}}%',
  updateReadyTitle: 'Orvo {{version}} está listo',
  updateReadyTitleNoVersion: 'Hay una actualización lista',
  updateReadyDescription: 'Reinicia Orvo para instalarla.',
  updateReadyStatus: 'La versión {{version}} está lista',
  updateRestartNow: 'Reiniciar ahora',
  updateRestartToUpdate: 'Reiniciar para actualizar',
  updateRestartWhileRecording: 'Podrás reiniciar cuando termine la grabación',
  updateBannerTitle: 'Orvo {{version}} está listo para instalarse',
  updateCheckForUpdates: 'Buscar actualizaciones',
  updateChecking: 'Buscando actualizaciones…',
  updateCheckFailed: 'No se pudieron buscar actualizaciones',
  updateTryAgain: 'Volver a intentar',
  updateUpToDate: 'Orvo está actualizado',
  updateSettingsLabel: 'Actualizaciones',
  updateSettingsDescription: 'Tienes la versión {{version}}',
  updateWhatsNew: 'Novedades',
  updatedToVersion: 'Orvo ya está en la versión {{version}}',
  whatsNewTitle: 'Novedades de Orvo',
  whatsNewLoading: 'Cargando las novedades…',
  whatsNewUnavailable: 'Las novedades no están disponibles en este momento.',
  whatsNewVersionTitle: 'Versión {{version}}',
  whatsNewView: 'Ver',
  // Headings of a release note's sections
  whatsNewAdded: 'Nuevo',
  whatsNewImproved: 'Mejorado',
  whatsNewFixed: 'Corregido',

  // Usage quota
  usage: 'Uso',
  aiUsage: 'Uso de IA',
  cloudTranscription: 'Transcripción en la nube',
  usageRemaining: 'Queda un {{percentage}}%',
  usageLessThanOneRemaining: 'Queda menos del 1%',
  usageUnavailable: 'No disponible',
  unlimited: 'Sin límite',
  localTranscriptionUnlimited: 'La transcripción en tu ordenador no tiene límite',
  usageResetsIn: 'Se renueva en {{duration}}',
  usageResetsSoon: 'Se renueva en menos de un minuto',
  usageDurationDaysHours: '{{days}} d {{hours}} h',
  usageDurationHoursMinutes: '{{hours}} h {{minutes}} min',
  usageDurationMinutes: '{{minutes}} min',
  usageLoadError: 'No se pudo cargar tu uso. Vuelve a intentarlo',
  usageRetry: 'Volver a intentar',
  signInForTranscription: 'Inicia sesión para usarlo',

  // New layout of an installed speech model
  modelMigration: {
    title: 'Tu modelo de voz tiene una nueva versión',
    description:
      'Orvo lo necesita para convertir la voz en texto en este dispositivo. La descarga reemplaza la versión anterior.',
    damaged:
      'El modelo de voz estaba dañado. Hasta que lo descargues de nuevo, uno más pequeño convierte la voz en texto.',
    downloadNow: 'Descargar ahora',
    downloadLater: 'Más tarde',
    downloading: 'Descargando el modelo de voz...',
    downloadComplete: 'El modelo de voz está listo',
    downloadFailed:
      'No se pudo descargar el modelo de voz. Comprueba tu conexión a internet y vuelve a intentarlo.',
    recordingActive: 'Podrás descargar el modelo de voz cuando termine la grabación.',
  },

  // Team workspaces
  workspaceUx: {
    // Still in English, except for the text below.
    ...enGeneral.workspaceUx,
    chooseNoteChannel: 'Elige un canal para esta nota. Se compartirá con los miembros del canal.',
  },
  workspacePrompts: {
    title: 'Prompts de resumen',
    description: 'Todos en {{name}} pueden resumir sus notas con estos prompts.',
    common: 'Compartidos en el espacio de trabajo',
  },

  // Introduction of agent apps
  agentAppsIntroTitle: 'Deja que tus apps de IA usen tus notas',
  agentAppsIntroBody:
    'Pregunta por tus reuniones o pide un resumen. Puedes desactivarlo cuando quieras en los ajustes.',
  agentAppsIntroNext: 'Permitir',
  agentAppsIntroLater: 'Ahora no',
  agentAppsIntroDone: 'Listo',
  agentAppsIntroDoneTitle: 'Todo conectado',
  agentAppsIntroDoneOne: '{{app}} ya puede usar tus notas. Prueba a preguntarle algo.',
  agentAppsIntroDoneMany:
    'Tus apps de IA ya pueden usar tus notas. Prueba a preguntarle algo a una de ellas.',
  agentAppsIntroClaudeRestart: 'Si Claude está abierto, reinícialo una vez.',
  agentAppsIntroAntigravityHint: 'Puede que Antigravity pregunte antes de leer tus notas. Elige permitirlo.',
  agentAppsIntroOffer: 'Ya puedo leer tus notas de Orvo. ¿Qué te gustaría saber?',
  // Requests to try out in an agent app
  agentAppsTryDecisions: '¿Qué decidimos en mi última reunión?',
  agentAppsTryTasks: 'Haz una lista de mis tareas según las notas de esta semana',
  agentAppsTryDraft: 'Redacta un correo de seguimiento de la reunión de hoy',
};
