/*
 * Holds the French texts for making a summary and for what can get in its way: prompts, speech
 * engine states, upload and microphone errors, output language, slide text, keywords, model
 * download, chat sessions and usage limits. Entries are strings except for two nested groups,
 * modelDownload for one download dialog and context for the sources of a summary. Only two strings
 * take a value, the list of accepted audio formats and the language that slide reading lacks.
 * frTranscript spreads this table second, and because spreading is shallow, a later part with a
 * key such as context would replace the whole group, not blend into it.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptSummary } from './en-summary.ts';

/**
 * French "modèle" covers two things here: template means a summary template, while
 * switchProviderFailed and modelDownload speak of an AI model, so check the key before rewording.
 * {{formats}} takes one ready-made text: "mp3, wav" gives "Formats acceptés : mp3, wav".
 * {{language}} follows a colon, so no article has to agree with it. default is a reserved word,
 * valid as a property name but not as a variable when destructuring. The quota texts draw a line
 * to keep: recording and transcribing on the device go on, while summaries, chat and translation
 * wait for the limit to renew. microphoneAccessFailedWindows quotes a menu path, which has to
 * match the French labels in Windows.
 */
export const frTranscriptSummary: Translation<typeof enTranscriptSummary> = {
  // making a summary, with or without an own prompt
  generateSummary: 'Générer le résumé',
  regenerateSummary: 'Régénérer le résumé',
  summaryEmptyStateNoTranscript: 'Enregistrez quelque chose ou écrivez une note, puis résumez-la ici.',
  summaryEmptyStateWithTranscript: 'Cette note est prête à être résumée.',
  editPrompt: 'Modifier le prompt',
  editPromptTitle: 'Modifier le prompt de résumé',
  editPromptDescription: 'Les résumés suivent ces instructions.',
  systemPrompt: 'Prompt système',
  userPrompt: 'Prompt utilisateur',
  savePrompt: 'Enregistrer le prompt',
  cancel: 'Annuler',
  resetPrompt: 'Rétablir par défaut',
  default: 'Par défaut',
  customPrompt: 'Prompt personnalisé',
  execute: 'Exécuter',
  promptInput: 'Prompt',
  customPromptDialogTitle: 'Résumer avec un prompt personnalisé',
  customPromptDialogDescription: 'Décrivez ce que le résumé doit contenir et à quoi il doit ressembler.',
  customPromptPlaceholder: 'p. ex. Indiquez d’abord les décisions, puis les questions ouvertes...',
  customPromptHistory: 'Prompts récents',
  noCustomPromptHistory: 'Les prompts que vous avez utilisés apparaissent ici.',
  deleteCustomPromptHistoryItem: 'Supprimer ce prompt',
  noNoteSelected: 'Aucune note sélectionnée',

  // states and errors of the speech engine, recordings, and uploads
  sttStartFailed: 'Impossible de démarrer le moteur vocal',
  sttModelLoading: 'Chargement du modèle de reconnaissance vocale...',
  sttConnecting: 'Connexion...',
  sttRecording: 'Enregistrement en cours',
  sttProcessing: 'Transcription...',
  sttError: 'Le moteur vocal a rencontré un problème',
  sttReady: 'Prêt',
  audioUploadFailedGeneric: 'Impossible d’importer l’audio.',
  audioUploadErrorGeneric: 'Une erreur est survenue lors de l’importation de l’audio.',
  unsupportedAudioFormatWithFormats:
    'Ce format audio n’est pas pris en charge. Formats acceptés : {{formats}}',
  recordingStartFailed: 'Impossible de démarrer l’enregistrement. Réessayez.',
  recordingStopFailed: 'Impossible d’arrêter l’enregistrement. Réessayez.',
  recordingInterrupted:
    'L’enregistrement s’est arrêté à cause d’un problème. Ce qui a été enregistré jusque-là est dans la note.',
  recordingBlockedByDiarization: 'Vous pourrez enregistrer une fois les locuteurs distingués.',
  recordingBlockedByTranscription: 'Vous pourrez enregistrer une fois la transcription en cours terminée.',
  recordingBlockedByBackgroundJob: 'Vous pourrez enregistrer une fois la tâche d’arrière-plan terminée.',
  systemAudioCaptureFailed: 'Impossible d’enregistrer le son de l’ordinateur.',
  ffmpegMissing:
    'Il manque le programme ffmpeg, sans lequel aucun son ne peut être conservé. Installez-le, puis enregistrez à nouveau.',
  microphoneMissing: 'Aucun microphone n’est connecté. Connectez-en un, puis réessayez.',
  microphoneAccessFailed:
    'Impossible d’utiliser le microphone. Vérifiez dans les réglages système qu’Orvo y est autorisé, puis réessayez.',
  microphoneAccessFailedWindows:
    'Impossible d’utiliser le microphone. Autorisez-le dans Paramètres Windows > Confidentialité et sécurité > Microphone, puis réessayez.',
  batteryWarningMessage:
    'Transcrire sur cet appareil consomme plus de batterie. Branchez votre ordinateur pour les longs enregistrements.',
  waitingForSpeechEnd: 'En attente de la fin de la phrase...',

  // output language, language search, and system settings
  outputLanguage: 'Langue du résumé',
  selectOutputLanguage: 'Choisir la langue du résumé',
  sameAsTranscript: 'Comme la transcription',
  german: 'Allemand',
  promptTranscriptHint: 'La transcription est ajoutée automatiquement à votre prompt.',
  enterLanguage: 'Saisir une langue...',
  generatingSummary: 'Génération du résumé...',
  searchLanguage: 'Rechercher une langue...',
  noLanguageFound: 'Aucune langue trouvée',
  systemAudioPermissionTitle: 'Autoriser Orvo à enregistrer le son de l’ordinateur',
  systemAudioPermissionMessage:
    'Orvo a besoin de votre autorisation dans les réglages système pour enregistrer ce que joue votre ordinateur.',
  openSystemSettings: 'Ouvrir les réglages système',

  // summary failures and notices
  noTranscriptToSummarize: 'Il n’y a pas encore de transcription à résumer.',
  summarizeFailed: 'Échec de la génération du résumé.',
  summaryAlreadyRunning: 'Cette note est déjà en cours de résumé.',
  recognizingSlideText: 'Lecture des diapositives...',
  slideTextNotFound: 'Aucun texte n’a été trouvé dans les diapositives.',
  slideTextLanguageUnavailable:
    'Les diapositives n’ont pas pu être lues, car cet ordinateur ne dispose pas de la reconnaissance de texte pour cette langue : {{language}}.',
  summaryContentConflict: 'Le résumé a été modifié entre-temps : le nouveau ne l’a donc pas remplacé.',
  summarizingWarning:
    'Résumé en cours de génération. Vous pouvez changer de vue ; le résumé sera enregistré dans cette note. Gardez Orvo ouvert jusqu’à la fin.',
  summaryNotifyAction: 'Me prévenir',
  summaryNotifyAllowHint: 'Autorisez les notifications, et Orvo vous préviendra quand le résumé sera prêt.',

  // keywords
  addContext: 'Ajouter du contexte',
  keywords: 'Mots-clés',
  keywordsConfigured: 'Mots-clés ajoutés',
  keywordsNone: 'Aucun mot-clé',
  keywordsTooltip: 'Ajouter des noms et des termes pour une transcription plus précise',
  keywordsSettings: 'Mots-clés',
  keywordsDescription:
    'Ajoutez les noms, termes et abréviations qui vont revenir, et Orvo les transcrira correctement.',
  contextSettings: 'Contexte',
  contextDescription: 'Dites à Orvo de quoi parle cet enregistrement.',
  contextPlaceholder: 'p. ex. noms de personnes, de produits, termes techniques...',
  keywordPresets: 'Mots-clés d’autres notes',
  noKeywordPresets: 'Aucune autre note n’a encore de mots-clés.',
  extractFromSlides: 'Tirer des diapositives',
  extracting: 'Recherche de mots-clés...',
  contextSaved: 'Mots-clés enregistrés',
  contextSaveFailed: 'Impossible d’enregistrer les mots-clés',
  extractionSuccess: 'Mots-clés ajoutés à partir des diapositives',
  extractionFailed: 'Impossible de tirer des mots-clés des diapositives',
  noSlidesFound: 'Aucun texte n’a été trouvé dans les diapositives',

  // download of the AI model that runs on the device
  modelDownload: {
    title: 'Télécharger le modèle d’IA pour cet appareil',
    subtitle: 'Résumez et discutez directement sur votre ordinateur.',
    bullet1: 'Fonctionne sans connexion Internet',
    bullet2: 'Vos notes restent sur cet appareil',
    startDownload: 'Télécharger',
    completed: 'Le modèle est prêt.',
    error: 'Impossible de télécharger le modèle.',
    retry: 'Réessayer',
  },

  // sessions of a note's chat
  newChat: 'Nouveau chat',
  sessionList: 'Chats',
  sessionListTooltip: 'Afficher les chats',
  noSessions: 'Pas encore de chats',
  deleteSession: 'Supprimer le chat',
  confirmDeleteSession: 'Supprimer ce chat ?',
  sessionDeleted: 'Chat supprimé',
  selectChatSession: 'Choisir un chat',
  switchProviderFailed: 'Impossible de changer de modèle',

  // usage limits
  quotaDialogTitle: 'Limite d’utilisation de l’IA atteinte',
  quotaDialogDescription: 'Vous avez utilisé toute l’IA disponible pour le moment.',
  quotaDialogTranscription: 'Vous pouvez continuer à enregistrer et à transcrire sur cet appareil.',
  quotaDialogAiFeatures:
    'Les résumés, le chat et la traduction seront de nouveau disponibles après le renouvellement de votre limite.',
  quotaDialogClose: 'Fermer',
  aiQuotaNoticeTranslationRecording: 'La traduction en direct est en pause. L’enregistrement continue.',
  aiQuotaNoticeTranslationStopped: 'Une partie de cet enregistrement n’a pas été traduite.',
  aiQuotaNoticeMeetingNotes: 'Notetaker AI n’a pas pu continuer à mettre cette note à jour.',

  // sources of a summary, states of a chat
  context: {
    all: 'Tout',
    none: 'Rien de sélectionné',
    selected: 'Sélectionné',
    transcript: 'Transcription',
    memo: 'Mémo',
    slide: 'Diapositives',
    meeting_notes: 'Note',
  },
  chatAborted: 'Réponse arrêtée',
  editMessage: 'Modifier le message',
  thinking: 'Réflexion…',
  localModelWarning: 'Les modèles de cet appareil peuvent être plus lents et moins précis.',

  // summary templates
  template: 'Modèle',
  summaryTemplateDefault: 'Par défaut',
  summaryTemplateSlide: 'Diapositive',
  summaryTemplateCustom: 'Personnalisé',
};
