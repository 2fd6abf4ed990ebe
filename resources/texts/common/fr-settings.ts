/*
 * Supplies the French wording for the settings screens: general options, shortcuts and dictation,
 * AI models, the Codex and Claude connections, agent apps and speaker profiles. It is a constant
 * object checked against the shape of the English settings table, which is imported as a type only
 * and so adds nothing at run time. Apart from the nested group introducing the recording shortcut,
 * its keys are flat and carry their section as a prefix. That prefix matters because the combined
 * French table spreads this object next to others: a bare "title" added here would replace "Titre"
 * from the general texts, which are spread earlier.
 */
import type { Translation } from '../text-table.ts';
import type { enSettings } from './en-settings.ts';

/**
 * Equal-looking labels stay separate because French adjectives agree with what they describe:
 * Codex and Claude are "Non installé", an app is "Non installée", and the themes are "Claire" and
 * "Sombre" to match "Apparence". Counts follow a colon so that one wording serves zero, one and
 * many: speakerProfileStats with count 1 and minutes 42 gives "Enregistrements : 1 · 42 min", with
 * no plural choice needed. In stepPrompt the quotation marks belong to the text, so the button
 * value comes without its own. Several descriptions promise where data stays, such as
 * quickTranscribeOnDeviceDescription, and have to change whenever that behaviour does.
 */
export const frSettings: Translation<typeof enSettings> = {
  // Names of the settings sections; quick dictation, automations and notes from elsewhere have theirs below
  settings: 'Réglages',
  settingsGeneral: 'Général',
  settingsAi: 'IA',
  settingsCalendar: 'Calendrier',
  settingsAgents: 'Apps d’IA',
  settingsCodex: 'Codex',
  settingsClaude: 'Claude',
  settingsSpeakers: 'Locuteurs',
  settingsAccount: 'Compte',
  settingsSync: 'Synchronisation',
  settingsMigration: 'Import de notes',
  settingsAbout: 'À propos',
  beta: 'Bêta',

  // General
  languageDescription: 'La langue des fenêtres et des menus d’Orvo',
  theme: 'Apparence',
  themeDescription: 'Claire, sombre ou comme votre système',
  themeSystem: 'Comme le système',
  themeLight: 'Claire',
  themeDark: 'Sombre',
  trayIcon: 'Icône de la zone de notification',
  trayIconDescription: 'Démarrer un enregistrement ou ouvrir Orvo depuis cette zone',
  trayIconUnavailable: 'Votre bureau n’a pas de zone de notification',
  trayIconKeptForShortcuts: 'Reste active tant qu’Orvo guette vos raccourcis',
  trayIconKeptForMenuBarMeeting: 'Reste active tant qu’elle affiche votre prochaine réunion',
  meetingNotifications: 'Alertes de réunion',
  meetingNotificationsDescription: 'Quand une réunion commence, Orvo propose de l’enregistrer',
  recordingChip: 'Commande d’enregistrement flottante',
  recordingChipDescription:
    'Affiche une petite commande au-dessus des autres fenêtres pendant l’enregistrement',

  // Recording shortcut and quick dictation
  recordingShortcut: 'Raccourci d’enregistrement',
  recordingShortcutEnabled: 'Enregistrer depuis n’importe quelle app',
  recordingShortcutEnabledDescription:
    'Appuyez sur le raccourci pour démarrer un enregistrement sans passer à Orvo',
  quickTranscribe: 'Dictée rapide',
  quickTranscribeDescription:
    'Maintenez le raccourci dans n’importe quelle app et parlez. Quand vous relâchez, vos mots s’écrivent à l’emplacement du curseur.',
  quickTranscribeEnabled: 'Dicter dans n’importe quelle app',
  quickTranscribeShortcut: 'Raccourci',
  quickTranscribeShortcutHint: 'Maintenez-le enfoncé pendant que vous parlez',
  quickTranscribeShortcutRecording: 'Appuyez sur les touches…',
  quickTranscribeShortcutRequiresKey: 'Appuyez sur une autre touche en même temps',
  quickTranscribeShortcutReset: 'Réinitialiser',
  quickTranscribeFnKeyHint:
    'Si la touche Fn ouvre aussi autre chose, changez cela dans les réglages du clavier.',
  quickTranscribeOnDevice: 'Dicter uniquement sur cet appareil',
  quickTranscribeOnDeviceDescription: 'Votre voix est transformée en texte ici et n’est envoyée nulle part',
  quickTranscribeOnDeviceModelMissing: 'Téléchargez d’abord le modèle de reconnaissance vocale.',
  shortcutInUse: 'Ce raccourci est déjà utilisé par : {{feature}}',
  shortcutSystemReserved: 'Votre système utilise déjà ce raccourci',
  shortcutTaken: 'Un autre programme utilise ces touches. Choisissez-en d’autres.',
  shortcutsUnavailable:
    'Votre bureau ne permet pas à Orvo de détecter les raccourcis pendant que vous utilisez d’autres apps',
  accessibilityPermissionNeeded:
    'Orvo a besoin de votre autorisation dans Accessibilité pour détecter ce raccourci.',

  // Introduction of the recording shortcut
  recordingShortcutIntro: {
    newFeature: 'Nouveau',
    title: 'Enregistrer depuis n’importe quelle app',
    titleDoubleTap: 'Appuyez deux fois sur {{key}} pour enregistrer',
    description: 'Inutile de passer d’abord à Orvo. Vous pouvez changer le raccourci dans les réglages.',
    stepEnable: 'Activez le raccourci',
    stepPrompt: 'Choisissez « {{button}} »',
    stepTurnOn: 'Activez Orvo dans la liste',
    enable: 'Activer',
    later: 'Pas maintenant',
    permissionTitle: 'Plus qu’une autorisation',
    permissionDescription:
      'Votre système demande si Orvo peut détecter le raccourci pendant que vous utilisez d’autres apps.',
    waiting: 'En attente de l’autorisation…',
    readyTitle: 'Tout est prêt',
    readyDescription: 'Appuyez sur le raccourci n’importe où pour enregistrer.',
    readyAutoClose: 'Cette fenêtre se ferme toute seule dans un instant',
    trayNote: 'Orvo reste dans la zone de notification pour que le raccourci fonctionne toujours.',
  },

  // AI
  speechModel: 'Modèle de reconnaissance vocale',
  speechModelSmall:
    'Sur cet appareil, un petit modèle transforme la parole en texte. Le grand fait moins d’erreurs ({{size}}).',
  speechModelLarge: 'Sur cet appareil, le grand modèle transforme la parole en texte.',
  autoSummarizeAfterRecording: 'Résumer après l’enregistrement',
  autoSummarizeAfterRecordingDescription: 'Orvo rédige le résumé tout seul à la fin d’un enregistrement',
  extraAiFeatures: 'Modèle pour les petites tâches',
  extraAiFeaturesDescription: 'Travaille en arrière-plan pendant que vous prenez des notes',
  extraAiFeaturesInclude: 'Utilisé pour',
  extraAiOff: 'Désactivé',
  extraAiOffDescription: 'Pas d’IA pour les petites tâches',
  futureFeatures: 'D’autres à venir',
  translation: 'Traduction',
  cloudModelsLoadFailed: 'Impossible de charger les modèles du cloud',
  openAiCompatibleApiUrl: 'Serveur compatible OpenAI',
  openAiCompatibleApiUrlDescription: 'L’adresse d’un serveur dont vous voulez utiliser les modèles',
  openAiCompatibleApiKey: 'Clé API',
  openAiCompatibleApiKeyDescription: 'Seulement si le serveur en demande une',
  openAiCompatibleApiError: 'Impossible de charger les modèles de ce serveur : {{error}}',

  // Codex
  codexDescription:
    'Utilisez dans Orvo les modèles de votre abonnement ChatGPT, grâce à l’outil Codex de cet ordinateur.',
  codexEnable: 'Utiliser les modèles Codex',
  codexEnableDescription: 'Ils apparaissent à côté des modèles d’Orvo',
  codexChecking: 'Vérification de Codex…',
  codexCheckFailed: 'Impossible de vérifier Codex',
  codexConnected: 'Connecté',
  codexSignedOut: 'Déconnecté',
  codexSignInTitle: 'Se connecter à Codex',
  codexSignInDescription:
    'Exécutez cette commande dans un terminal, connectez-vous avec votre compte ChatGPT, puis vérifiez de nouveau.',
  codexNotInstalled: 'Non installé',
  codexNotInstalledTitle: 'Installer Codex',
  codexNotInstalledDescription: 'Exécutez cette commande dans un terminal, puis vérifiez de nouveau.',
  codexRecheck: 'Vérifier de nouveau',
  codexUpdate: 'Mettre à jour',
  codexUpdateFailedTitle: 'Impossible de mettre Codex à jour',
  codexUpdateFailedDescription: 'Exécutez cette commande dans un terminal, puis vérifiez de nouveau.',
  codexWorkingDir: 'Dossier de travail',
  codexWorkingDirDescription: 'Là où Codex lit et écrit des fichiers pendant un chat',
  codexFullAccess: 'Accès complet',
  codexFullAccessWarning:
    'Codex peut modifier n’importe quel fichier de cet ordinateur et utiliser le réseau sans vous demander.',

  // Claude
  claudeDescription: 'Utilisez dans Orvo les modèles de votre abonnement Claude.',
  claudeEnable: 'Utiliser les modèles Claude',
  claudeEnableDescription: 'Ils apparaissent à côté des modèles d’Orvo',
  claudeChecking: 'Vérification de Claude…',
  claudeCheckFailed: 'Impossible de vérifier Claude',
  claudeConnected: 'Connecté',
  claudeSignedOut: 'Déconnecté',
  claudeSignInTitle: 'Se connecter à Claude',
  claudeSignInDescription: 'Votre navigateur s’ouvre et vous vous connectez avec votre abonnement Claude.',
  claudeSessionExpiredDescription:
    'Votre connexion à Claude a expiré. Reconnectez-vous pour continuer à utiliser ses modèles.',
  claudeSignInAction: 'Se connecter',
  claudeSigningIn: 'En attente de votre navigateur…',
  claudeNotInstalled: 'Non installé',
  claudeNotInstalledTitle: 'Installer Claude',
  claudeNotInstalledDescription: 'Installez Claude sur cet ordinateur, puis vérifiez de nouveau.',
  claudeRecheck: 'Vérifier de nouveau',
  claudeConnectorTitle: 'Utiliser vos notes dans Claude',
  claudeConnectorDescription:
    'Ajoutez le connecteur Orvo, et Claude pourra trouver et lire vos notes dans toutes les conversations.',
  claudeConnectorRequirement: 'Fonctionne avec les notes synchronisées avec votre compte Orvo.',
  claudeConnectorStepOpen: 'Cherchez Orvo dans le répertoire de connecteurs de Claude',
  claudeConnectorStepConnect: 'Connectez-le et identifiez-vous sur Orvo',
  claudeConnectorStepApprove: 'Autorisez l’accès à vos notes',
  claudeConnectorDirectoryAction: 'Ouvrir le répertoire de connecteurs',
  // An answer that Claude couldn't give
  claudeDisabled: 'Claude est désactivé. Activez-le dans les réglages ou choisissez un autre modèle.',
  claudeModelUnavailable: 'Votre abonnement Claude ne propose pas ce modèle. Choisissez-en un autre.',
  claudeRequestFailed: 'Claude n’a pas pu répondre. Réessayez.',

  // Agent apps
  agentAppsIntro: 'Les apps que vous autorisez peuvent chercher et lire vos notes Orvo sur cet ordinateur.',
  agentAppsAntigravityHint:
    'Antigravity demandera peut-être avant de lire vos notes. Choisissez d’autoriser.',
  agentAppsDevBuild: 'Une version de développement d’Orvo ne peut pas être reliée à d’autres apps.',
  agentAppsTemporaryLocation:
    'Orvo s’exécute depuis un emplacement temporaire. Installez-le d’abord, puis reliez vos apps.',
  agentAppsUsed: 'Dernière utilisation {{time}}',
  agentAppsAsksEachTime: 'Vous demande à chaque fois',
  agentAppsNotConnected:
    'Orvo n’a pas pu modifier la configuration de cette app. Désactivez puis réactivez l’interrupteur pour réessayer.',
  agentAppsNotInstalled: 'Non installée',
  agentAppsFailed: 'Connexion impossible',
  agentAppsOtherTitle: 'Relier une autre app',
  agentAppsOtherDescription: 'Toute app compatible avec MCP peut utiliser vos notes.',
  agentAppsOtherStep1: 'Ouvrez les réglages MCP de l’app',
  agentAppsOtherStep2: 'Ajoutez un serveur et collez ce texte',
  agentAppsOtherStep3: 'Enregistrez, puis redémarrez l’app',
  agentAppsCopy: 'Copier',
  agentAppsCopied: 'Copié',

  // Speaker profiles
  speakerProfilesDescription:
    'Orvo reconnaît les personnes à leur voix et les nomme dans vos transcriptions.',
  speakerProfilesEmpty:
    'Personne pour l’instant. Ajoutez quelqu’un ou nommez un locuteur dans une transcription.',
  speakerProfileAdd: 'Ajouter une personne',
  speakerProfileNamePlaceholder: 'Nom',
  speakerProfileOthers: 'Autres personnes',
  speakerProfilePrivacyNote: 'Les voix ne sont comparées que sur cet appareil.',
  speakerProfileMeBadge: 'Moi',
  speakerProfileMeEmptyHint: 'Indiquez votre nom dans une transcription, et Orvo connaîtra votre voix.',
  speakerProfileMeNamePlaceholder: 'Votre nom',
  speakerProfileStats: 'Enregistrements : {{count}} · {{minutes}} min',
  speakerProfileRename: 'Renommer',
  speakerProfileDelete: 'Supprimer',
  speakerProfileDeleteTitle: 'Supprimer cette personne ?',
  // The name may be empty, so it stands last.
  speakerProfileDeleteDescription:
    'Les noms restent dans vos transcriptions. Orvo ne reconnaîtra plus la voix de : {{name}}',
  speakerProfileRecordingCount: 'Enregistrements : {{count}}',
  speakerProfileManageRecordings: 'Enregistrements associés',
  speakerProfileLinkedRecordings: 'Enregistrements associés',
  speakerProfileLinkedRecordingsEmpty: 'Aucun enregistrement n’est associé à cette personne',
  speakerProfileMinutes: '{{count}} min',
  speakerProfileRemoveLink: 'Dissocier',
  speakerProfileVoiceMap: 'Carte des voix',
  speakerProfileVoiceMapTitle: 'Carte des voix',
  speakerProfileVoiceMapDescription:
    'Chaque point est une voix dans l’un de vos enregistrements. Les voix qui se ressemblent sont proches.',
  speakerProfileVoiceMapCaveat:
    'La carte simplifie ce qu’Orvo entend : prenez les distances comme un simple repère.',
  speakerProfileVoiceMapEmpty: 'Il n’y a pas encore assez de voix pour une carte.',
  speakerProfileVoiceMapProjection: 'Ici, seule la proximité compte, pas la direction',
  speakerProfileVoiceMapSimilarity: 'ressemblance {{value}}',
  speakerProfileVoiceMapSizeLegend: 'Plus le point est gros, plus la personne a parlé',
  speakerProfileVoiceMapSuggestLegend: 'Une ligne pointillée mène à la personne possible',
  speakerProfileVoiceMapUnassigned: 'Sans nom pour l’instant',
};
