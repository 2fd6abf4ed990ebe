/*
 * Gives the chat and wiki chat screens their Spanish wording, covering questions, attachments,
 * answer states, tool approvals, connections and errors. It is a constant object without functions
 * or state, so its order of entries has no effect on a lookup by key; the grouping serves the
 * reader. Related entries form small sequences that should sound like one voice, for instance
 * asking for approval, running, and then done, denied or failed. Two nested objects keep the texts
 * for opening a link and for code, images, diagrams and tables apart from the flat list.
 */
import type { Translation } from '../text-table.ts';
import type { enChat } from './en.ts';

/**
 * Some wording depends on grammar that a quick edit can break. “Quítalas” in
 * imagesUnsupportedModel refers to “imágenes”, “Quítala” in apiKeyInMessage to “clave”, and
 * “Eliminada” in chatSourceDeleted is feminine, as “nota” and “fuente” are. The refusal texts
 * toolDeny, actionStatusDenied and toolDenied share the verb “rechazar”, so change them together.
 * Questions need their opening mark even before a filled-in value: cliAllowTitle with git for
 * program reads “¿Permitir que Orvo use git?”. Brace names stay in English; 3 for count makes
 * actionShowMore “Mostrar 3 más”. Commands to the assistant, such as “Guarda” in
 * wikiArchiveRequest, differ on purpose from the infinitive used on labels.
 */
export const esChat: Translation<typeof enChat> = {
  // chats and wiki chats
  title: 'Chat',
  newChat: 'Nuevo chat',
  newWikiChat: 'Nuevo chat con la wiki',
  askWiki: 'Preguntar a la wiki',
  wikiChat: 'Chat con la wiki',
  wikiMode: 'Wiki',
  wikiEmptyTitle: '¿Qué te gustaría saber?',
  wikiEmptyDescription: 'Orvo responde con tu wiki, que ha escrito a partir de tus notas.',
  wikiPlaceholder: 'Pregunta a la wiki...',
  wikiArchive: 'Guardar en la wiki',
  wikiArchiveRequest: 'Guarda esta respuesta en la wiki.',

  // composer and empty chat
  placeholder: 'Pregunta sobre tus notas...',
  emptyTitle: '¿Qué te gustaría saber?',
  emptyDescription: 'Pregunta sobre tus notas. Puedes añadir notas e imágenes a tu pregunta.',

  // states of an answer
  thinking: 'Pensando…',
  wikiSearching: 'Buscando en la wiki…',
  loadingConversation: 'Cargando el chat…',
  responseStopped: 'Respuesta detenida',
  answerFinished: 'Respuesta terminada',
  scrollToLatest: 'Ir al último mensaje',
  wikiArchived: 'Guardado en la wiki',

  // what can be done with an answer or a chat
  copy: 'Copiar',
  copied: 'Copiado',
  regenerate: 'Responder de nuevo',
  retry: 'Volver a intentar',
  delete: 'Eliminar',
  deleteConfirm: '¿Eliminar este chat?',
  deleteConfirmDescription: 'Se eliminará toda la conversación. Esto no se puede deshacer.',
  dismiss: 'Descartar',

  // recent chats
  noRecentChats: 'Aún no hay chats',
  recentChats: 'Chats recientes',
  justNow: 'Ahora mismo',

  // notes and images attached to a question
  attachNotes: 'Añadir notas',
  attachSearchPlaceholder: 'Buscar notas...',
  attachNoNotes: 'No se encontraron notas',
  attachRemove: 'Quitar nota',
  imageRemove: 'Quitar imagen',
  imageEnlarge: 'Ampliar imagen',
  imagesUnsupportedModel: 'Este modelo no puede leer imágenes. Quítalas o elige otro modelo.',
  attachFolder: 'Añadir todas las notas de esta carpeta',
  detachFolder: 'Quitar todas las notas de esta carpeta',

  // models that can't use connected tools
  mcpUnsupportedModelHint: 'Este modelo no puede usar tus herramientas conectadas.',
  mcpSwitchToOrvoModel: 'Cambiar al modelo de Orvo',

  // approving what a chat wants to do, and connecting services
  toolDeny: 'Rechazar',
  apiCallBody: 'Contenido de la solicitud',
  apiCallKeyNeeded:
    '{{name}} necesita tu clave de API. Orvo la guarda en este dispositivo y solo la envía a {{host}}.',
  apiCallKeyPlaceholder: 'Clave de API de {{name}}',
  apiCallGetKey: 'Conseguir una clave de API',
  apiCallSaveAndRun: 'Guardar y ejecutar',
  apiCallKeySaveFailed: 'No se pudo guardar la clave de API. Revísala y vuelve a intentarlo.',
  apiKeyInMessage: 'Tu mensaje contiene una clave de API. Quítala para enviar el mensaje.',
  actionConnect: 'Conectar {{name}}',
  actionConnectShort: 'Conectar',
  actionStatusNeedsConnect: 'No conectado',
  actionStatusNeedsSignIn: 'Hay que iniciar sesión',
  actionStatusSigningIn: 'Iniciando sesión…',
  actionStatusConnected: 'Conectado',
  actionSignInWaiting: 'Continúa en tu navegador…',
  actionSignInReopen: 'Volver a abrir el navegador',
  actionCancel: 'Cancelar',
  actionChooseService: 'Elige un servicio para conectarlo',
  actionShowMore: 'Mostrar {{count}} más',
  actionContinueAfterConnect: '{{name}} ya está conectado. Continúa, por favor.',
  actionStatusDraft: 'Borrador',
  actionOpenedGmail: 'Abierto en Gmail',
  actionOpenedCalendar: 'Abierto en Google Calendar',
  actionReopen: 'Abrir de nuevo',
  serviceGmail: 'Gmail',
  serviceGoogleCalendar: 'Google Calendar',
  draftBody: 'Contenido',
  actionStatusNeedsApproval: 'Necesita tu aprobación',
  actionStatusRunning: 'En curso…',
  actionStatusDone: 'Hecho',
  actionStatusDenied: 'Rechazado',
  actionStatusFailed: 'Falló',
  approvalRunIn: 'Ejecutar en {{service}}',
  cliAllowTitle: '¿Permitir que Orvo use {{program}}?',
  cliAllowDescription: 'Orvo ejecuta {{program}} en este ordenador, con tu acceso a archivos y cuentas.',
  cliAllowAndRun: 'Permitir y ejecutar',
  approvalSendSlack: 'Enviar a Slack',
  approvalChannel: 'Canal',
  approvalMessage: 'Mensaje',
  approvalFieldTitle: 'Título',
  approvalFieldBody: 'Contenido',
  draftOpenGmail: 'Abrir en Gmail',
  draftOpenCalendar: 'Abrir en Google Calendar',
  toolOutputTooLarge: 'El resultado era demasiado largo para mostrarlo.',

  // tools of the chat, and the notes an answer came from
  chatToolSearchNotes: 'Buscar notas',
  chatSources: 'Fuentes',
  chatSourceDeleted: 'Eliminada',
  chatToolListNotes: 'Listar notas',
  chatToolReadNote: 'Leer una nota',
  chatToolFindTools: 'Buscar herramientas',
  chatToolFindConnections: 'Buscar conexiones',
  chatToolFindPlugins: 'Buscar plugins',
  chatToolComposeGmail: 'Escribir un correo en Gmail',
  chatToolComposeCalendarEvent: 'Escribir un evento en Google Calendar',
  automationCreate: 'Crear automatización',
  chatToolSlackListChannels: 'Listar canales de Slack',
  chatToolSlackShareNote: 'Compartir una nota en Slack',
  toolDenied: 'Lo rechazaste.',

  // failures
  responseTooLarge: 'La respuesta se hizo demasiado larga. Pide una más corta.',
  codexModelUnavailable: 'Tu cuenta de Codex no puede usar este modelo. Elige otro.',
  loadChatFailed: 'No se pudo cargar este chat.',
  loadChatsFailed: 'No se pudieron cargar tus chats.',
  createChatFailed: 'No se pudo empezar un chat nuevo.',
  deleteChatFailed: 'No se pudo eliminar este chat.',
  updateChatFailed: 'No se pudo cambiar este chat.',
  legacyChatReadonly: 'Este chat antiguo solo se puede leer. Empieza uno nuevo para continuar.',
  wikiBuilding: 'La wiki se está creando. Vuelve a intentarlo cuando termine.',
  wikiBusy: 'La wiki aún está respondiendo a otra pregunta. Vuelve a intentarlo en un momento.',
  wikiModelMissing: 'Elige primero un modelo para la wiki.',
  workspaceChatModelUnsupported:
    'Este modelo no puede responder en un chat del espacio de trabajo. Elige otro.',
  responseFailed: 'No se recibió respuesta. Vuelve a intentarlo.',
  responseFailedNetwork: 'No se recibió respuesta. Comprueba tu conexión a internet y vuelve a intentarlo.',

  // reasoning and sending
  thoughtBriefly: 'Lo pensó brevemente',
  thoughtFor: 'Lo pensó {{seconds}} s',
  send: 'Enviar',
  stop: 'Detener',

  // opening a link of an answer
  externalLink: {
    title: '¿Abrir este enlace?',
    description: 'Lleva a una página fuera de Orvo.',
    copy: 'Copiar enlace',
    open: 'Abrir enlace',
    close: 'Cerrar',
  },

  // code, files, diagrams, and tables inside an answer
  streamdown: {
    copyCode: 'Copiar código',
    downloadFile: 'Descargar archivo',
    downloadImage: 'Descargar imagen',
    imageNotAvailable: 'Imagen no disponible',
    diagram: 'Diagrama',
    viewFullscreen: 'Ver a pantalla completa',
    exitFullscreen: 'Salir de pantalla completa',
    downloadDiagram: 'Descargar diagrama',
    downloadDiagramAs: 'Descargar diagrama como {{format}}',
    copyTable: 'Copiar tabla',
    copyTableAs: 'Copiar tabla como {{format}}',
    downloadTable: 'Descargar tabla',
    downloadTableAs: 'Descargar tabla como {{format}}',
  },
};
