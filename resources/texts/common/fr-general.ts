/*
 * Supplies the French wording for shared buttons, notices, the recording chip, updates, usage
 * quota and agent app prompts as one constant object with no logic. Most entries are plain strings
 * at the top level; media, model migration and workspace texts sit in nested groups. The object is
 * spread into the combined French table, so its top-level keys share one namespace with the
 * settings, sync, dialog and automation texts. The English table is imported as a value here, not
 * just as a type, because one group copies its English strings at run time and replaces a single
 * one of them.
 */
import type { Translation } from '../text-table.ts';
import { enGeneral } from './en-general.ts';

/**
 * Names in double braces are slots for values put in later, so they stay untranslated: with days 2
 * and hours 5, usageDurationDaysHours reads "2 j 5 h", which fits the duration slot of
 * usageResetsIn. In workspaceUx the English spread must come before chooseNoteChannel, since the
 * later property wins; placed after it, an English string of that key would replace the French
 * one. The spread also lets new English keys through without a type error, so untranslated text
 * there goes unnoticed. Typographic apostrophes keep single-quoted strings intact, while the
 * straight one in onlyLetters needs double quotes.
 */
export const frGeneral: Translation<typeof enGeneral> = {
  // Shared words and general notices
  cancel: 'Annuler',
  close: 'Fermer',
  closeError: 'Fermer ce message',
  confirm: 'OK',
  completed: 'Terminé',
  delete: 'Supprimer',
  dismiss: 'Ignorer',
  more: 'Plus',
  retry: 'Réessayer',
  save: 'Enregistrer',
  saving: 'Enregistrement...',
  starting: 'Démarrage...',
  loading: 'Chargement...',
  title: 'Titre',
  untitled: 'Sans titre',
  language: 'Langue',
  selectModel: 'Choisir un modèle',
  continueResponse: 'Poursuivre cette réponse',
  editedAgo: 'Modifié {{time}}',
  errorOccurred: 'Un problème est survenu. Réessayez.',
  loadPictureFrom: 'Charger l’image depuis {{place}}',
  failedToLoad: 'Impossible de charger le contenu',
  onlyLetters:
    "Ce texte ne peut pas être affiché tel qu'il a été écrit. Vous pouvez lire et copier ses mots ici, mais pas les modifier.",
  serverErrorDescription: 'Le serveur n’a pas pu répondre. Réessayez dans un instant.',
  unknownError: 'Erreur inconnue',
  unexpectedError: 'Un problème est survenu',
  unexpectedErrorDescription:
    'Impossible d’afficher cet écran. Réessayez, et redémarrez Orvo si cela se reproduit.',
  localModelTextTooLong:
    'Le texte est trop long pour le modèle installé sur cet ordinateur. Choisissez un autre modèle ou moins de texte.',
  modelServerAway: 'Le serveur de ce modèle ne répond pas. Vérifiez qu’il est en marche et accessible d’ici.',
  modelServerRefusedKey:
    'Le serveur de ce modèle n’accepte pas la clé API. Elle a peut-être expiré : saisissez-en une nouvelle dans les réglages.',
  localModelReplyEndless:
    'Le modèle de cet ordinateur n’est pas arrivé au bout. Réessayez ou choisissez un autre modèle.',
  localModelStopped:
    'Le modèle de cet ordinateur s’est arrêté, peut-être par manque de mémoire. Fermez d’autres programmes et réessayez, ou choisissez un autre modèle.',
  modelRequired: 'Il faut un modèle pour cela. Choisissez-en un ou téléchargez-en un d’abord.',
  signOutServerPending:
    'Vous êtes déconnecté sur cet appareil. Le serveur terminera la déconnexion dès qu’il sera joignable.',
  deleteChatConfirm: 'Supprimer ce chat ?',
  deleteChatConfirmDescription: 'Toute la conversation sera supprimée. Cette action est irréversible.',
  squareZabbleGame: 'Jeu Zabble',

  // Microphone
  microphone: 'Microphone',
  selectMicrophone: 'Choisir un microphone',
  defaultMicrophone: 'Microphone par défaut',
  defaultMicrophoneWithName: 'Par défaut ({{name}})',
  loadingDevices: 'Recherche de microphones...',
  noMicrophonesFound: 'Aucun microphone trouvé',
  microphoneNotConnected: '{{name}} (non connecté)',
  muteMicrophone: 'Microphone coupé',
  // The banner shows what stands between double asterisks in bold.
  micModeBannerTitle: 'Des enregistrements plus nets',
  micModeBannerDescription:
    'Pendant l’enregistrement, ouvrez **Mode micro** dans la barre des menus et choisissez **Standard** pour que toutes les voix de la pièce soient entendues.',

  // Floating recording chip, countdown and preview
  recordingChipAutoLanguage: 'Détecter la langue',
  recordingChipComputerAudioLabel: 'Son de l’ordinateur',
  recordingChipSpeakersLabel: 'Locuteurs',
  recordingChipMeetingStartsIn: 'Enregistrement de cette réunion dans {{seconds}} s',
  recordingChipStartsIn: 'L’enregistrement commence dans {{seconds}} s',
  recordingChipStartHeld: 'En attente de votre choix',
  recordingChipStarting: 'Démarrage…',
  recordingChipStarted: 'Enregistrement en cours',
  recordingChipOpenApp: 'Ouvrir Orvo',
  recordingChipSettingFixed: 'Non modifiable pendant l’enregistrement',
  recordingChipSettingOn: 'Activé',
  recordingChipSettingOff: 'Désactivé',
  recordingChipSpeakerLabel: 'Locuteur {{number}}',

  // Media in a note
  editorMedia: {
    addImage: 'Ajouter une image',
    addVideo: 'Ajouter une vidéo',
    addAudioFile: 'Ajouter un fichier audio',
    addFile: 'Ajouter un fichier',
    uploadFailed: 'Impossible d’ajouter le fichier',
    downloadFailed: 'Impossible d’enregistrer le fichier',
    fileTooLarge: 'Trop volumineux : {{files}}. La limite est de {{maxFileSize}}.',
    invalidFileSize: 'Impossible de vérifier la taille de ces fichiers : {{files}}',
    invalidFileType: 'Ce type de fichier ne peut pas être ajouté ici : {{files}}',
    tooFewFiles: 'Ajoutez-en au moins {{minFileCount}} (type de fichier : {{fileType}})',
    tooManyFiles: 'Vous pouvez en ajouter {{maxFileCount}} à la fois',
    tooManyFilesForType: 'Vous pouvez en ajouter {{maxFileCount}} à la fois (type de fichier : {{fileType}})',
  },

  // Updates and what's new
  updateDownloading: 'Téléchargement de la mise à jour…',
  updateDownloadingVersion: 'Téléchargement d’Orvo {{version}}…',
  updateDownloadingPercent: 'Téléchargement… {{percent}} %',
  updateReadyTitle: 'Orvo {{version}} est prêt',
  updateReadyTitleNoVersion: 'Une mise à jour est prête',
  updateReadyDescription: 'Redémarrez Orvo pour l’installer.',
  updateReadyStatus: 'La version {{version}} est prête',
  updateRestartNow: 'Redémarrer maintenant',
  updateRestartToUpdate: 'Redémarrer pour mettre à jour',
  updateRestartWhileRecording: 'Vous pourrez redémarrer une fois l’enregistrement terminé',
  updateBannerTitle: 'Orvo {{version}} est prêt à être installé',
  updateCheckForUpdates: 'Rechercher des mises à jour',
  updateChecking: 'Recherche de mises à jour…',
  updateCheckFailed: 'Impossible de rechercher des mises à jour',
  updateTryAgain: 'Réessayer',
  updateUpToDate: 'Orvo est à jour',
  updateSettingsLabel: 'Mises à jour',
  updateSettingsDescription: 'Vous avez la version {{version}}',
  updateWhatsNew: 'Nouveautés',
  updatedToVersion: 'Orvo est passé à la version {{version}}',
  whatsNewTitle: 'Les nouveautés d’Orvo',
  whatsNewLoading: 'Chargement des nouveautés…',
  whatsNewUnavailable: 'Les nouveautés ne sont pas disponibles pour le moment.',
  whatsNewVersionTitle: 'Version {{version}}',
  whatsNewView: 'Voir',
  // Headings of a release note's sections
  whatsNewAdded: 'Nouveau',
  whatsNewImproved: 'Amélioré',
  whatsNewFixed: 'Corrigé',

  // Usage quota
  usage: 'Utilisation',
  aiUsage: 'Utilisation de l’IA',
  cloudTranscription: 'Transcription cloud',
  usageRemaining: 'Il reste {{percentage}} %',
  usageLessThanOneRemaining: 'Il reste moins de 1 %',
  usageUnavailable: 'Non disponible',
  unlimited: 'Illimité',
  localTranscriptionUnlimited: 'La transcription sur votre ordinateur est illimitée',
  usageResetsIn: 'Renouvellement dans {{duration}}',
  usageResetsSoon: 'Renouvellement dans moins d’une minute',
  usageDurationDaysHours: '{{days}} j {{hours}} h',
  usageDurationHoursMinutes: '{{hours}} h {{minutes}} min',
  usageDurationMinutes: '{{minutes}} min',
  usageLoadError: 'Impossible de charger votre utilisation. Réessayez',
  usageRetry: 'Réessayer',
  signInForTranscription: 'Connectez-vous pour l’utiliser',

  // New layout of an installed speech model
  modelMigration: {
    title: 'Votre modèle de reconnaissance vocale a une nouvelle version',
    description:
      'Orvo en a besoin pour transformer la parole en texte sur cet appareil. Le téléchargement remplace l’ancienne version.',
    damaged:
      'Le modèle de reconnaissance vocale était endommagé. En attendant que vous le téléchargiez de nouveau, un plus petit transcrit la parole.',
    downloadNow: 'Télécharger maintenant',
    downloadLater: 'Plus tard',
    downloading: 'Téléchargement du modèle de reconnaissance vocale...',
    downloadComplete: 'Le modèle de reconnaissance vocale est prêt',
    downloadFailed:
      'Impossible de télécharger le modèle de reconnaissance vocale. Vérifiez votre connexion Internet et réessayez.',
    recordingActive:
      'Vous pourrez télécharger le modèle de reconnaissance vocale une fois l’enregistrement terminé.',
  },

  // Team workspaces
  workspaceUx: {
    // Still in English, except for the text below.
    ...enGeneral.workspaceUx,
    chooseNoteChannel: 'Choisissez un canal pour cette note. Elle sera partagée avec les membres du canal.',
  },
  workspacePrompts: {
    title: 'Prompts de résumé',
    description: 'Tout le monde dans {{name}} peut résumer ses notes avec ces prompts.',
    common: 'Partagés dans l’espace de travail',
  },

  // Introduction of agent apps
  agentAppsIntroTitle: 'Laissez vos apps d’IA utiliser vos notes',
  agentAppsIntroBody:
    'Interrogez-les sur vos réunions ou demandez un résumé. Vous pouvez désactiver cela à tout moment dans les réglages.',
  agentAppsIntroNext: 'Autoriser',
  agentAppsIntroLater: 'Pas maintenant',
  agentAppsIntroDone: 'Terminé',
  agentAppsIntroDoneTitle: 'Tout est connecté',
  agentAppsIntroDoneOne: '{{app}} peut maintenant utiliser vos notes. Posez-lui une question.',
  agentAppsIntroDoneMany:
    'Vos apps d’IA peuvent maintenant utiliser vos notes. Posez une question à l’une d’elles.',
  agentAppsIntroClaudeRestart: 'Si Claude est ouvert, redémarrez-le une fois.',
  agentAppsIntroAntigravityHint:
    'Antigravity demandera peut-être avant de lire vos notes. Choisissez d’autoriser.',
  agentAppsIntroOffer: 'Je peux maintenant lire vos notes Orvo. Que voulez-vous savoir ?',
  // Requests to try out in an agent app
  agentAppsTryDecisions: 'Qu’avons-nous décidé lors de ma dernière réunion ?',
  agentAppsTryTasks: 'Fais la liste de mes tâches d’après les notes de cette semaine',
  agentAppsTryDraft: 'Rédige un e-mail de suivi pour la réunion d’aujourd’hui',
};
