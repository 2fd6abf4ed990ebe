/*
 * Holds the Spanish wording of the slide viewer: uploading and paging through a PDF, extracting
 * and summarizing its text, AI-written notes, annotations, and export. Unlike the Slack tables it
 * is flat, so prefixes such as autosave, commentList and summaryTemplate do the grouping, and the
 * comments between the blocks mark the areas. The keys come from enSlideViewer, imported as a type
 * and absent at runtime. Some texts belong together as states of one thing, for example the five
 * autosave texts from idle to failed, or the four aiPhase texts, and should be reworded as a set.
 */
import type { Translation } from '../text-table.ts';
import type { enSlideViewer } from './en.ts';

/**
 * Placeholders keep their spelling, and {{language}} occurs twice in
 * extractTextLanguageUnavailable, so both places show the same name. With a count of 3
 * pendingSuggestions reads "Editado 3", and page 12 gives "p.12" in commentListPage. The 30
 * seconds in autoFillActive are plain text, so a different interval means editing the sentence.
 * The key hints (-), (+), Ctrl+0 and G match the German table. In the last block, the
 * deleteWithMemo texts offer to move the memos, which keeps the PDF; the discardMemo texts warn
 * that declining deletes the memos together with the slides.
 */
export const esSlideViewer: Translation<typeof enSlideViewer> = {
  // uploading, and the slides panel
  title: 'Diapositivas',
  uploadPdf: 'Subir PDF',
  addPdf: 'Añadir PDF',
  convertToSlideNote: 'Convertir en nota con diapositivas',
  pdfOnlyError: 'Solo se pueden subir archivos PDF.',
  saveError: 'Error al guardar el archivo',
  uploadError: 'Ocurrió un error al subir el archivo.',
  uploading: 'Subiendo archivo...',
  loadError: 'Error al cargar el PDF',
  notHereYet: 'Estas diapositivas aún no están en este dispositivo',
  dropHere: 'Suelta el PDF aquí',
  noSlides: 'No hay diapositivas',
  uploadInstructions: 'Suelta un PDF aquí o elige uno',
  selectNote: 'Selecciona una nota de clase',
  previousSlide: 'Diapositiva anterior',
  nextSlide: 'Diapositiva siguiente',
  zoomOut: 'Alejar (-)',
  zoomIn: 'Acercar (+)',
  fitToPage: 'Ajustar a la página (Ctrl+0)',
  thumbnailView: 'Vista de miniaturas (G)',
  deleteSlide: 'Eliminar diapositiva',
  deleteSlideConfirm: '¿Seguro que quieres eliminar esta diapositiva? Esta acción no se puede deshacer.',
  deleteSlideSuccess: 'Diapositiva eliminada',
  deleteSlideError: 'Ocurrió un error al eliminar la diapositiva',

  // text of the slides
  extractText: 'Extraer texto',
  extractingText: 'Extrayendo texto...',
  extractTextError: 'No se pudo extraer el texto',
  extractedText: 'Texto extraído',
  noTextFound: 'No se encontró texto.',
  noTextDiscovered: 'No se encontró texto en las diapositivas.',
  extractTextLanguageUnavailable:
    'No se pudieron leer las diapositivas hechas de imágenes porque Windows no tiene reconocimiento de texto para {{language}}. Añade {{language}} en Configuración de Windows > Hora e idioma > Idioma y región y vuelve a intentarlo.',
  extractTextSkippedWhileRecording:
    'Las diapositivas hechas de imágenes no se leen mientras se graba. Vuelve a intentarlo cuando termine la grabación.',

  // tabs of the note, and Notetaker AI
  summaryTab: 'Resumen',
  meetingNotes: 'Nota',
  meetingNotesPlaceholder: "Empieza a escribir... escribe '/' para insertar bloques y comandos",
  startAutoFill: 'Iniciar autocompletado',
  stopAutoFill: 'Detener autocompletado',
  notetakerAi: 'Notetaker AI',
  notetakerAiDescription:
    'Activa Notetaker AI para actualizar las notas automáticamente con las nuevas transcripciones.',
  aiPhaseWaiting: 'Esperando…',
  aiPhaseReading: 'Leyendo…',
  aiPhaseThinking: 'Pensando…',
  aiPhaseWriting: 'Escribiendo…',
  autoFillActive:
    'La IA actualiza las notas automáticamente cada 30 segundos. Puedes seguir editando libremente mientras Notetaker AI está activado.',
  selectNoteFirst: 'Selecciona primero una nota',
  meetingNotesComingSoon: 'Próximamente',
  meetingNotesDescription: 'Pronto podrás escribir la nota aquí. ¡Atento!',

  // summary of the slides
  slideSummaryTab: 'Resumen de diapositivas',
  summaryPlaceholder: 'Escribe un resumen...',
  summaryEmptyStateWithSlideText: 'Puedes generar un resumen a partir del texto de las diapositivas',
  summaryEmptyStateNoSlideText: 'Extrae el texto de las diapositivas para resumirlas',
  noSlideTextToSummarize: 'Extrae primero el texto de las diapositivas',
  summarizeFailed: 'No se pudo generar el resumen.',
  promptSlideTextHint:
    'Nota: la parte {{slideText}} o {{transcript}} se reemplazará automáticamente por el texto real de las diapositivas.',
  summarizing: 'Resumiendo...',
  generateSummary: 'Generar resumen',
  regenerateSummary: 'Volver a generar resumen',
  default: 'Predeterminado',
  customPrompt: 'Escribir prompt personalizado',
  execute: 'Ejecutar',
  promptInput: 'Prompt',
  outputLanguage: 'Idioma de salida',
  enterLanguage: 'Escribe un idioma...',
  generatingSummary: 'Generando resumen...',
  summarizingWarning:
    'Generando resumen. Puedes cambiar de pantalla; el resumen se guardará en esta nota. Mantén Orvo abierto hasta que termine.',
  copy: 'Copiar',
  copySuccess: 'Texto copiado al portapapeles',
  copyFailed: 'No se pudo copiar',
  template: 'Plantilla',
  summaryTemplateDefault: 'Predeterminada',
  summaryTemplateSlide: 'Diapositiva',
  summaryTemplateCustom: 'Personalizada',
  addInstruction: 'Añadir instrucciones',
  additionalInstructionPlaceholder: 'Añade instrucciones concretas...',

  // templates of a note, and review of what Notetaker AI wrote
  templateTitle: 'Empieza con una plantilla',
  templateDescription: 'Empieza con una plantilla',
  template_meeting: 'Reunión',
  template_interview: 'Entrevista',
  template_sales: 'Reunión de ventas',
  template_lecture: 'Apuntes de clase',
  template_seminar: 'Seminario',
  reviewMode: 'Modo revisión',
  reviewModeDescription:
    'Cuando está activado, las ediciones de la IA aparecen como sugerencias que puedes aceptar o rechazar.',
  turnOffNotetakerAi: 'Desactivar Notetaker AI',
  pendingSuggestions: 'Editado {{count}}',
  acceptAll: 'Aceptar',
  rejectAll: 'Rechazar todo',
  undoChanges: 'Deshacer',

  // find in the document
  search: 'Buscar',
  searchPlaceholder: 'Buscar en el documento...',
  noMatches: 'Sin resultados',
  previousMatch: 'Resultado anterior',
  nextMatch: 'Resultado siguiente',

  // annotation tools and comments
  annotationTools: 'Herramientas de anotación',
  cursorMode: 'Cursor',
  highlightMode: 'Resaltar',
  textMode: 'Texto',
  textBoxPlaceholder: 'Escribe aquí',
  annotationColor: 'Color',
  inkMode: 'Dibujar',
  commentMode: 'Comentar',
  commentPin: 'Comentario',
  commentPlaceholder: 'Escribe un comentario...',
  commentDelete: 'Eliminar',
  viewAllComments: 'Ver todos los comentarios',
  commentListUnavailable: 'Añade un PDF para empezar a comentar.',
  commentListEmpty:
    'Aún no hay comentarios. Usa la herramienta de comentarios para fijar uno en una diapositiva.',
  commentEmptyText: 'Comentario vacío',
  commentListPage: 'p.{{page}}',

  // saving and export
  saveAnnotations: 'Guardar anotaciones',
  saveSuccess: 'Anotaciones guardadas',
  saveFailed: 'No se pudieron guardar las anotaciones',
  exportPdf: 'Exportar como PDF',
  exportPdfDone: 'PDF guardado',
  exportPdfFailed: 'No se pudo exportar el PDF',
  autosaveIdle: 'Autoguardado activado',
  autosavePending: 'Cambios sin guardar',
  autosaveSaving: 'Guardando...',
  autosaveSaved: 'Guardado',
  autosaveFailed: 'Error al guardar',
  continuousScroll: 'Desplazamiento continuo',
  singlePage: 'Una sola página',

  // deleting a PDF whose slides have memos
  deleteWithMemoTitle: 'Este PDF tiene memos por diapositiva',
  deleteWithMemoMessage:
    '¿Moverlos al memo general de la nota? Si los mueves, el PDF se conserva; si no, se elimina junto con ellos.',
  moveToNoteMemo: 'Mover al memo de la nota',
  moveToNoteMemoError: 'No se pudieron mover las notas por diapositiva. Se conservaron como estaban.',
  dontMove: 'No mover',
  discardMemoTitle: 'Se eliminarán los memos por diapositiva',
  discardMemoMessage:
    'Si no los mueves, los memos por diapositiva se eliminarán junto con las diapositivas. ¿Eliminar de todos modos?',
  confirmDelete: 'Eliminar',
  cancel: 'Cancelar',
};
