/*
 * Supplies the Spanish wording for the wiki screens, from getting Codex ready through building,
 * reading and editing to questions and upkeep. It is plain data with no logic, and both imports
 * are type-only, so this module loads nothing of the English table at run time. The English table
 * still sets the shape: the annotation is derived from its type, and the keys and nesting here
 * follow it one for one. A text is looked up by its key, so keys stay in English and only the
 * values are translated.
 */
import type { Translation } from '../text-table.ts';
import type { enWiki } from './en.ts';

/**
 * Names in double braces are slots for values and must keep their English spelling: with 3
 * processed out of a total of 12, the progress text reads "3 de 12 notas". The number in
 * failedNotes stands after a colon, so one wording serves both 1 and 12. Wiki is feminine here, as
 * "toda la wiki", "ordénala" and "la crea" show, and new wording has to agree with that. The texts
 * address the reader as tú, while suggestTopics and suggestRecap speak in the reader's own voice
 * with "mi wiki". Under failureReason, action says to continue and actionWhenDone to start
 * building again, so they can't be swapped.
 */
export const esWiki: Translation<typeof enWiki> = {
  // start, and whether Codex is ready
  createWiki: 'Crea tu wiki',
  emptyDescription: 'Codex lee tus notas y las convierte en una wiki fácil de recorrer y de consultar.',
  codexUnavailable: 'Codex no está instalado',
  installCodex: 'Instala Codex en este ordenador y vuelve a comprobarlo.',
  loginRequired: 'Inicia sesión en Codex',
  loginInstructions: 'Ejecuta codex login en un terminal, elige ChatGPT y vuelve a comprobarlo.',
  codexDisabled: 'Codex está desactivado',
  openCodexSettings: 'Abrir los ajustes de Codex',
  codexReady: 'Codex está listo',
  refresh: 'Volver a comprobar',

  // building the wiki, and deleting it
  start: 'Empezar la creación',
  stop: 'Detener',
  resume: 'Continuar',
  purge: 'Eliminar wiki',
  purgeConfirmTitle: '¿Eliminar toda la wiki?',
  purgeConfirmDescription:
    'Se eliminarán todos sus artículos. Tus notas se quedan como están. Esto no se puede deshacer.',
  purgeConfirmDescriptionActive:
    'Se detiene la creación y se eliminarán todos sus artículos. Tus notas se quedan como están. Esto no se puede deshacer.',
  purgeConfirmAction: 'Eliminar wiki',
  purgeCancel: 'Cancelar',
  purgeWorking: 'Eliminando…',
  purgeFailed: 'No se pudo eliminar la wiki. Vuelve a intentarlo.',
  processing: 'Continuar la creación',

  // model and reasoning effort
  model: 'Modelo',
  modelPlaceholder: 'Elegir un modelo',
  modelUnavailable: '{{model}} ya no está disponible. Elige otro modelo.',
  chooseModelAgain: 'Elige un modelo de nuevo',
  effortLabel: 'Esfuerzo de razonamiento',
  effortDefault: 'Predeterminado',
  fastMode: 'Modo rápido',
  fastModeDescription: 'La crea más rápido, pero llegas antes a tu límite de Codex',
  effort: {
    none: 'Ninguno',
    minimal: 'Mínimo',
    low: 'Bajo',
    medium: 'Medio',
    high: 'Alto',
    xhigh: 'Muy alto',
    max: 'Máximo',
    ultra: 'Ultra',
  },
  accountWarning: 'La creación de la wiki cuenta para el límite de tu suscripción a ChatGPT.',

  // progress and failures
  activityEmptyTitle: 'Aún no pasa nada',
  activityEmptyDescription: 'Cuando empiece la creación, podrás ver aquí cómo trabaja Codex.',
  keepOpen: 'Mantén Orvo abierto hasta que la wiki esté terminada.',
  processed: '{{processed}} de {{total}} notas',
  failedNotes: 'Notas que no se pudieron añadir: {{count}}',
  failureShowNotes: 'Mostrar notas ({{count}})',
  failureMoreNotes: 'y {{count}} más',
  failureReason: {
    usageLimit: {
      title: 'Alcanzaste tu límite de Codex.',
      action: 'Continúa cuando se renueve.',
      actionWhenDone: 'Vuelve a iniciar la creación cuando se renueve.',
    },
    signIn: {
      title: 'La sesión de Codex está cerrada.',
      action: 'Inicia sesión de nuevo y continúa.',
      actionWhenDone: 'Inicia sesión y vuelve a iniciar la creación.',
    },
    noModel: {
      title: 'No hay ningún modelo elegido.',
      action: 'Elige un modelo y continúa.',
      actionWhenDone: 'Elige un modelo y vuelve a iniciar la creación.',
    },
    network: {
      title: 'Se perdió la conexión a internet.',
      action: 'Comprueba tu conexión y continúa.',
      actionWhenDone: 'Comprueba tu conexión y vuelve a iniciar la creación.',
    },
    diskFull: {
      title: 'Tu disco está lleno.',
      action: 'Libera espacio y continúa.',
      actionWhenDone: 'Libera espacio y vuelve a iniciar la creación.',
    },
  },
  eta: 'Faltan unos {{time}}',
  agentActivity: 'Actividad de Codex',

  // articles
  articles: 'Artículos',
  selectFile: 'Elige un artículo',
  loadingWiki: 'Cargando la wiki…',
  saved: 'Guardado',
  saveFailed: 'Error al guardar',
  saving: 'Guardando…',
  unsavedConflict: 'Este artículo cambió mientras lo editabas.',
  keepMine: 'Conservar mi versión',
  reload: 'Cargar la nueva versión',

  // tree, questions, and upkeep
  noFiles: 'Aún no hay artículos',
  askWiki: 'Preguntar a la wiki',
  askDescription: 'Orvo busca la respuesta en tu wiki.',
  askPlaceholder: 'Pregunta a la wiki...',
  askWorking: 'Buscando en la wiki…',
  askEmptyWiki: 'Crea primero tu wiki y luego pregúntale lo que quieras.',
  askError: 'No se recibió respuesta. Vuelve a intentarlo.',
  lint: 'Ordenar la wiki',
  lintRequest: 'Busca en la wiki enlaces rotos, contradicciones y artículos duplicados, y ordénala.',
  archive: 'Guardar en la wiki',
  archiveRequest: 'Guarda esta respuesta en la wiki.',
  updatingWiki: 'Actualizando la wiki…',
  wikiJustUpdated: 'La wiki se acaba de actualizar',
  readingArticle: 'Abriendo {{title}}…',
  noSuchFile: 'Este artículo no existe.',
  readFailed: 'No se pudo abrir este artículo.',
  lintWorking: 'Ordenando…',
  lintComplete: 'Wiki ordenada',
  lintFailed: 'No se pudo ordenar la wiki',
  archiveWorking: 'Guardando en la wiki…',
  suggestTopics: '¿Qué temas trata mi wiki?',
  suggestRecap: '¿Qué hay de nuevo en mi wiki esta semana?',
};
