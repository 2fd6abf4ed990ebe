/*
 * Supplies the French interface texts for working with a note's slides: importing a PDF, moving
 * through it, extracting and summarizing its text, annotating, exporting and deleting. It is one
 * flat object of strings, so a screen reads a text by its key and nothing is computed here. The
 * set of keys is dictated by the English table through Translation, and both imports are
 * type-only, so they leave no import behind at run time. Double braces, as in {{count}} or
 * {{page}}, mark the spots where a value goes in.
 */
import type { Translation } from '../text-table.ts';
import type { enSlideViewer } from './en.ts';

/**
 * Leaving out or misspelling a key is a type error, and texts.test.ts adds rules for the tables it
 * loads. Keys stand in the English order, each placeholder occurs as often as in English, and
 * closing dots match it, with … and ... counting as different. French also needs an ordinary space
 * before : ; ? ! % and inside « », never a no-break one, and no double quotation marks within a
 * text. With page 12, commentListPage reads "p.12". The 30 seconds in autoFillActive are written
 * out, so they don't follow a changed interval by themselves.
 */
export const frSlideViewer: Translation<typeof enSlideViewer> = {
  // uploading, and the slides panel
  title: 'Diapositives',
  uploadPdf: 'Importer un PDF',
  addPdf: 'Ajouter un PDF',
  convertToSlideNote: 'Convertir en note avec diapositives',
  pdfOnlyError: 'Seuls les fichiers PDF peuvent être importés.',
  saveError: 'Échec de l’enregistrement du fichier',
  uploadError: 'Une erreur est survenue lors de l’importation du fichier.',
  uploading: 'Importation du fichier...',
  loadError: 'Erreur de chargement du PDF',
  notHereYet: 'Ces diapositives ne sont pas encore sur cet appareil',
  dropHere: 'Déposez le PDF ici',
  noSlides: 'Aucune diapositive',
  uploadInstructions: 'Déposez un PDF ici ou choisissez-en un',
  selectNote: 'Veuillez sélectionner une note de cours',
  previousSlide: 'Diapositive précédente',
  nextSlide: 'Diapositive suivante',
  zoomOut: 'Zoom arrière (-)',
  zoomIn: 'Zoom avant (+)',
  fitToPage: 'Ajuster à la page (Ctrl+0)',
  thumbnailView: 'Vue miniatures (G)',
  deleteSlide: 'Supprimer la diapositive',
  deleteSlideConfirm: 'Voulez-vous vraiment supprimer cette diapositive ? Cette action est irréversible.',
  deleteSlideSuccess: 'Diapositive supprimée',
  deleteSlideError: 'Une erreur est survenue lors de la suppression de la diapositive',

  // text of the slides
  extractText: 'Extraire le texte',
  extractingText: 'Extraction du texte...',
  extractTextError: 'Échec de l’extraction du texte',
  extractedText: 'Texte extrait',
  noTextFound: 'Aucun texte trouvé.',
  noTextDiscovered: 'Aucun texte n’a été trouvé dans les diapositives.',
  extractTextLanguageUnavailable:
    "Les diapositives composées d'images n'ont pas pu être lues, car Windows ne dispose pas de la reconnaissance de texte pour cette langue : {{language}}. Ajoutez la langue « {{language}} » dans Paramètres Windows > Heure et langue > Langue et région, puis réessayez.",
  extractTextSkippedWhileRecording:
    "Les diapositives composées d'images ne sont pas lues pendant l'enregistrement. Réessayez une fois l'enregistrement terminé.",

  // tabs of the note, and Notetaker AI
  summaryTab: 'Résumé',
  meetingNotes: 'Note',
  meetingNotesPlaceholder: "Commencez à écrire... tapez '/' pour insérer des blocs et des commandes",
  startAutoFill: 'Démarrer le remplissage automatique',
  stopAutoFill: 'Arrêter le remplissage automatique',
  notetakerAi: 'Notetaker AI',
  notetakerAiDescription:
    'Activez Notetaker AI pour mettre à jour automatiquement les notes à partir des nouvelles transcriptions.',
  aiPhaseWaiting: 'En attente…',
  aiPhaseReading: 'Lecture…',
  aiPhaseThinking: 'Réflexion…',
  aiPhaseWriting: 'Écriture…',
  autoFillActive:
    'L’IA met à jour les notes toutes les 30 secondes. Vous pouvez continuer à les modifier librement lorsque Notetaker AI est activé.',
  selectNoteFirst: 'Veuillez d’abord sélectionner une note',
  meetingNotesComingSoon: 'Bientôt disponible',
  meetingNotesDescription: 'Vous pourrez bientôt écrire la note ici.',

  // summary of the slides
  slideSummaryTab: 'Résumé des diapositives',
  summaryPlaceholder: 'Écrire un résumé...',
  summaryEmptyStateWithSlideText: 'Vous pouvez générer un résumé à partir du texte des diapositives',
  summaryEmptyStateNoSlideText: 'Extrayez le texte des diapositives pour les résumer',
  noSlideTextToSummarize: 'Veuillez d’abord extraire le texte des diapositives',
  summarizeFailed: 'Échec de la génération du résumé.',
  promptSlideTextHint:
    'Remarque : la partie {{slideText}} ou {{transcript}} sera automatiquement remplacée par le texte réel des diapositives.',
  summarizing: 'Résumé en cours...',
  generateSummary: 'Générer le résumé',
  regenerateSummary: 'Régénérer le résumé',
  default: 'Par défaut',
  customPrompt: 'Écrire un prompt personnalisé',
  execute: 'Exécuter',
  promptInput: 'Prompt',
  outputLanguage: 'Langue du résumé',
  enterLanguage: 'Saisir une langue...',
  generatingSummary: 'Génération du résumé...',
  summarizingWarning:
    'Résumé en cours de génération. Vous pouvez changer de vue ; le résumé sera enregistré dans cette note. Gardez Orvo ouvert jusqu’à la fin.',
  copy: 'Copier',
  copySuccess: 'Texte copié dans le presse-papiers',
  copyFailed: 'Échec de la copie',
  template: 'Modèle',
  summaryTemplateDefault: 'Par défaut',
  summaryTemplateSlide: 'Diapositive',
  summaryTemplateCustom: 'Personnalisé',
  addInstruction: 'Ajouter des instructions',
  additionalInstructionPlaceholder: 'Ajouter des instructions précises...',

  // templates of a note, and review of what Notetaker AI wrote
  templateTitle: 'Commencer avec un modèle',
  templateDescription: 'Commencer avec un modèle',
  template_meeting: 'Réunion',
  template_interview: 'Entretien',
  template_sales: 'Réunion commerciale',
  template_lecture: 'Notes de cours',
  template_seminar: 'Séminaire',
  reviewMode: 'Mode révision',
  reviewModeDescription:
    'Lorsque ce mode est activé, les modifications de l’IA apparaissent comme des suggestions à accepter ou à refuser.',
  turnOffNotetakerAi: 'Désactiver Notetaker AI',
  pendingSuggestions: 'Modifié {{count}}',
  acceptAll: 'Accepter',
  rejectAll: 'Tout refuser',
  undoChanges: 'Annuler',

  // find in the document
  search: 'Rechercher',
  searchPlaceholder: 'Rechercher dans le document...',
  noMatches: 'Aucun résultat',
  previousMatch: 'Résultat précédent',
  nextMatch: 'Résultat suivant',

  // annotation tools and comments
  annotationTools: 'Outils d’annotation',
  cursorMode: 'Curseur',
  highlightMode: 'Surligner',
  textMode: 'Texte',
  textBoxPlaceholder: 'Saisissez du texte',
  annotationColor: 'Couleur',
  inkMode: 'Dessiner',
  commentMode: 'Commentaire',
  commentPin: 'Commentaire',
  commentPlaceholder: 'Écrire un commentaire...',
  commentDelete: 'Supprimer',
  viewAllComments: 'Voir tous les commentaires',
  commentListUnavailable: 'Ajoutez un PDF pour commenter.',
  commentListEmpty:
    'Pas encore de commentaires. Utilisez l’outil de commentaire pour en épingler un sur une diapositive.',
  commentEmptyText: 'Commentaire vide',
  commentListPage: 'p.{{page}}',

  // saving and export
  saveAnnotations: 'Enregistrer les annotations',
  saveSuccess: 'Annotations enregistrées',
  saveFailed: 'Échec de l’enregistrement des annotations',
  exportPdf: 'Exporter en PDF',
  exportPdfDone: 'PDF enregistré',
  exportPdfFailed: "Impossible d'exporter le PDF",
  autosaveIdle: 'Enregistrement automatique activé',
  autosavePending: 'Modifications non enregistrées',
  autosaveSaving: 'Enregistrement...',
  autosaveSaved: 'Enregistré',
  autosaveFailed: 'Échec de l’enregistrement',
  continuousScroll: 'Défilement continu',
  singlePage: 'Page unique',

  // deleting a PDF whose slides have memos
  deleteWithMemoTitle: 'Ce PDF contient des mémos par diapositive',
  deleteWithMemoMessage:
    'Les déplacer vers le mémo général de la note ? Si vous les déplacez, le PDF est conservé ; sinon, il est supprimé avec eux.',
  moveToNoteMemo: 'Déplacer vers le mémo de la note',
  moveToNoteMemoError: 'Impossible de déplacer les mémos par diapositive. Ils ont été conservés tels quels.',
  dontMove: 'Ne pas déplacer',
  discardMemoTitle: 'Les mémos par diapositive seront supprimés',
  discardMemoMessage:
    'Si vous ne les déplacez pas, les mémos par diapositive seront supprimés avec les diapositives. Supprimer quand même ?',
  confirmDelete: 'Supprimer',
  cancel: 'Annuler',
};
