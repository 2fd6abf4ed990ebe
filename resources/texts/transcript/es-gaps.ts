/*
 * Holds the Spanish texts for model traits, suggested note actions, team templates, the model
 * picker, and what a user reads when transcription pauses, waits for the connection or leaves
 * gaps. The code is pure data: nothing runs here but the building of one object, and both imports
 * are type-only, so no English text is loaded through this module. The keys follow the English
 * gaps table, while the values carry `{{...}}` placeholders for whoever displays them to fill.
 * Most texts sit directly on the object; `teamTemplates` and `modelPicker` are nested groups, so
 * their keys may repeat names used elsewhere without clashing.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptGaps } from './en-gaps.ts';

/**
 * Placeholder names must stay untranslated, since values are matched to them by name.
 * `audioDurationMinutesSeconds` with minutes 2 and seconds 5 reads "2 min 5 s"; put into
 * `networkCatchUpTag` as the duration, that gives "Quedan 2 min 5 s de audio".
 * `transcriptGapTitle_one` with count 1 reads "1 parte sin transcribir",
 * `transcriptGapTitle_other` with 3 "3 partes sin transcribir"; the key without a suffix repeats
 * the plural wording, so change those two together. The three `transcriptionPausedFill...` and
 * `transcriptionPausedNotSaved` texts promise different outcomes: filled in automatically, filled
 * in from the note, or not kept at all. Swapping them would mislead users about their audio.
 */
export const esTranscriptGaps: Translation<typeof enTranscriptGaps> = {
  // what a model is good at
  modelTraitTopDeepReasoning: 'Máximo nivel · razonamiento profundo',
  modelTraitTopLongContext: 'Máximo nivel · textos largos',
  modelTraitHighLongRunning: 'Alto rendimiento · trabajos de larga duración',
  modelTraitBalancedFast: 'Equilibrado · respuesta rápida',
  modelTraitLightFastest: 'Ligero · la respuesta más rápida',
  modelTraitTopAgentic: 'Máximo nivel · trabajo autónomo',
  modelTraitBalancedEveryday: 'Equilibrado · uso diario',
  modelTraitLightFast: 'Ligero · respuesta rápida',
  modelTraitHighComplex: 'Alto rendimiento · trabajos complejos',
  modelTraitUltraFastCoding: 'Ultrarrápido · programación',
  modelTraitLightSimple: 'Ligero · tareas sencillas',
  modelTraitAutoFast: 'Automático · respuesta rápida',
  modelTraitLightCareful: 'Ligero · respuesta cuidadosa',

  // follow-up actions suggested for a note
  noteActionSuggestionsLabel: 'Acciones de seguimiento sugeridas',
  noteActionSuggestionsTitle: 'Acciones sugeridas',
  useNoteActionSuggestion: 'Usar {{title}} en el chat',
  connectNoteActionSuggestion: 'Conectar {{title}}',
  dismissNoteActionSuggestion: 'Descartar la acción sugerida',
  noteActionConnectionRequired: 'Conecta primero',
  noteActionRiskRead: 'Solo lectura',
  noteActionRiskWrite: 'Cambia datos',
  noteActionRiskDestructive: 'Elimina datos',

  // templates of a team space, and the model picker
  teamTemplates: {
    pickerLabel: 'Plantilla de resumen',
    pickerEmpty: 'Aún no hay plantillas de equipo',
    teamSection: 'Plantillas de equipo',
    defaultBadge: 'Predeterminada',
    defaultSummary: 'Resumen predeterminado',
    manage: 'Gestionar plantillas…',
    createdBy: 'Creada por {{name}}',
    editedBy: 'Editada por {{name}}',
    dialogTitle: 'Plantillas de equipo',
    dialogDescription: 'Estas plantillas y palabras clave se aplican a todas las notas de {{spaceName}}.',
    emptyTitle: 'Aún no hay plantillas',
    emptyDescription: 'Con una plantilla, las notas de reunión de todos siguen el mismo formato.',
    createFirst: 'Crear la primera plantilla',
    newTemplate: 'Nueva plantilla',
    editTemplate: 'Editar plantilla',
    deleteTemplate: 'Eliminar plantilla',
    templateName: 'Nombre de la plantilla',
    templateNamePlaceholder: 'p. ej. Notas de la reunión semanal',
    templatePrompt: 'Prompt',
    templatePromptPlaceholder:
      'p. ej. Empieza por las decisiones y luego enumera quién hace qué y para cuándo...',
    templatePromptHelp: 'También puedes pegar un formato que tu equipo ya use.',
    makeDefault: 'Usar como plantilla predeterminada',
    setDefault: 'Establecer como predeterminada',
    cancel: 'Cancelar',
    save: 'Guardar',
    close: 'Cerrar',
    keywords: 'Palabras clave del equipo',
    keywordsPlaceholder: 'p. ej. nombres de personas, productos y términos técnicos...',
    keywordsHelp:
      'Con estos términos la transcripción es más precisa. Se suman a las palabras clave de cada nota.',
    saveKeywords: 'Guardar palabras clave',
    errorConflict: 'Otro miembro acaba de editar esta plantilla. Mira la última versión.',
    errorSaveFailed: 'No se pudo guardar. Vuelve a intentarlo más tarde.',
  },
  modelPicker: {
    maxMode: 'Modo MAX',
    detailedSummary: 'Resumen detallado',
    detailedShort: 'Detallado',
    maxDescription: 'Piensa más a fondo y responde con más precisión.',
    detailedDescription: 'Resume con detalle sin dejarse nada.',
    autoDescription: 'Extremadamente rápido',
    proDescription: 'Orvo elige el modelo más nuevo y capaz para tu tarea.',
    proBadge: 'Máximo Rendimiento',
    localDescription: 'Funciona sin conexión a internet.',
    featuredModels: 'En uso ahora: {{models}}',
    onlyWithModel: 'Funciona con el modelo {{model}}.',
  },

  // transcription pauses while the recording goes on
  transcriptionPausedTitle: 'Transcripción en pausa · sigue grabando',
  transcriptionPausedReasonNetwork: 'Se perdió la conexión a internet.',
  transcriptionPausedReasonQuota: 'Alcanzaste tu límite de transcripción en la nube.',
  transcriptionPausedReasonAuth: 'Inicia sesión de nuevo para usar la transcripción en la nube.',
  transcriptionPausedReasonServer: 'Hubo un problema con la transcripción en la nube.',
  transcriptionPausedReasonOnDevice: 'Hubo un problema con la transcripción en el dispositivo.',
  transcriptionPausedFillAuto:
    'Cuando detengas la grabación, la parte que falta se transcribirá automáticamente.',
  transcriptionPausedFillManual:
    'Cuando detengas la grabación, podrás transcribir la parte que falta desde la nota.',
  transcriptionPausedNotSaved:
    'Guardar grabaciones está desactivado, así que nada de lo que siga se conservará.',
  transcriptionPausedMarker: 'Sin transcribir desde {{time}}',
  transcriptionPausedDivider: 'Después de {{time}} · solo grabación',
  transcriptionPausedTag: 'Transcripción en pausa',

  // waiting for the connection, then catching up
  networkWaitMarker: 'Esperando la conexión a internet · la transcripción seguirá cuando vuelva',
  networkCatchUpMarker: 'Conexión recuperada · transcribiendo los {{duration}} de audio restantes',
  networkWaitTag: 'Esperando conexión',
  networkCatchUpTag: 'Quedan {{duration}} de audio',
  processingRemainingAudioFor: 'Procesando los {{duration}} de audio restantes...',
  networkWaitTitle: 'Esperando la conexión a internet',
  networkWaitDescription: 'La transcripción seguirá cuando vuelva. La grabación continúa.',
  networkCatchUpDivider: 'Transcribiendo los {{duration}} de audio restantes',

  // durations of audio
  audioDurationSeconds: '{{seconds}} s',
  audioDurationMinutes: '{{minutes}} min',
  audioDurationMinutesSeconds: '{{minutes}} min {{seconds}} s',

  // parts of a recording without a transcript
  transcriptGapTitle: '{{count}} partes sin transcribir',
  transcriptGapTitle_one: '{{count}} parte sin transcribir',
  transcriptGapTitle_other: '{{count}} partes sin transcribir',
  transcriptGapFilling: 'Transcribiendo la parte que falta',
  transcriptGapPending: 'La grabación está guardada. Pulsa para transcribirla.',
  transcriptGapWaitNetwork: 'No se pudo transcribir. Comprueba tu conexión y pulsa de nuevo.',
  transcriptGapWaitQuota:
    'La parte que falta espera porque alcanzaste tu límite de transcripción en la nube.',
  transcriptGapWaitAuth: 'Inicia sesión de nuevo para transcribir la parte que falta.',
  transcriptGapWaitManual: 'La grabación está guardada. Transcríbela en este dispositivo cuando quieras.',
  transcriptGapFillButton: 'Transcribir la parte que falta',
  transcriptGapFilled: 'Parte que faltaba transcrita',
};
