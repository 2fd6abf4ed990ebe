/*
 * Supplies the French wording for the chat interface, from the empty composer through answer
 * states, approvals and service connections to failure messages. It is plain data with no logic:
 * code that shows a text looks it up by key, and the keys are shared with the English table
 * through the type of enChat. Most values are fixed strings, while some carry double-brace slots
 * such as {{name}} or {{seconds}} that must be filled before display. Two nested groups hold the
 * texts for opening a link and for the controls around code, images, diagrams and tables. Both
 * imports are type-only, so loading this table doesn't load the English one.
 */
import type { Translation } from '../text-table.ts';
import type { enChat } from './en.ts';

/**
 * Slot names must stay exactly as written, since only the words around them are French: thoughtFor
 * with seconds = 12 reads "Réflexion de 12 s", and actionShowMore with count = 3 reads "En
 * afficher 3 de plus". Texts speaking to the user say "vous", but wikiArchiveRequest and
 * actionContinueAfterConnect say "tu", because they are worded as the user's own request to the
 * assistant. Curly apostrophes let the strings stay in single quotes without escapes.
 * apiCallKeyNeeded promises that the key stays on the device and goes only to {{host}}, so it has
 * to change if key handling does.
 */
export const frChat: Translation<typeof enChat> = {
  // chats and wiki chats
  title: 'Chat',
  newChat: 'Nouveau chat',
  newWikiChat: 'Nouveau chat avec le wiki',
  askWiki: 'Interroger le wiki',
  wikiChat: 'Chat avec le wiki',
  wikiMode: 'Wiki',
  wikiEmptyTitle: 'Que voulez-vous savoir ?',
  wikiEmptyDescription: 'Orvo répond à partir de votre wiki, qu’il a écrit d’après vos notes.',
  wikiPlaceholder: 'Interroger le wiki...',
  wikiArchive: 'Enregistrer dans le wiki',
  wikiArchiveRequest: 'Enregistre cette réponse dans le wiki.',

  // composer and empty chat
  placeholder: 'Posez une question sur vos notes...',
  emptyTitle: 'Que voulez-vous savoir ?',
  emptyDescription: 'Posez une question sur vos notes. Vous pouvez y joindre des notes et des images.',

  // states of an answer
  thinking: 'Réflexion…',
  wikiSearching: 'Recherche dans le wiki…',
  loadingConversation: 'Chargement du chat…',
  responseStopped: 'Réponse arrêtée',
  answerFinished: 'Réponse terminée',
  scrollToLatest: 'Aller au dernier message',
  wikiArchived: 'Enregistré dans le wiki',

  // what can be done with an answer or a chat
  copy: 'Copier',
  copied: 'Copié',
  regenerate: 'Répondre de nouveau',
  retry: 'Réessayer',
  delete: 'Supprimer',
  deleteConfirm: 'Supprimer ce chat ?',
  deleteConfirmDescription: 'Toute la conversation sera supprimée. Cette action est irréversible.',
  dismiss: 'Ignorer',

  // recent chats
  noRecentChats: 'Pas encore de chats',
  recentChats: 'Chats récents',
  justNow: 'À l’instant',

  // notes and images attached to a question
  attachNotes: 'Ajouter des notes',
  attachSearchPlaceholder: 'Rechercher des notes...',
  attachNoNotes: 'Aucune note trouvée',
  attachRemove: 'Retirer la note',
  imageRemove: 'Retirer l’image',
  imageEnlarge: 'Agrandir l’image',
  imagesUnsupportedModel: 'Ce modèle ne peut pas lire les images. Retirez-les ou choisissez un autre modèle.',
  attachFolder: 'Ajouter toutes les notes de ce dossier',
  detachFolder: 'Retirer toutes les notes de ce dossier',

  // models that can't use connected tools
  mcpUnsupportedModelHint: 'Ce modèle ne peut pas utiliser vos outils connectés.',
  mcpSwitchToOrvoModel: 'Passer au modèle d’Orvo',

  // approving what a chat wants to do, and connecting services
  toolDeny: 'Refuser',
  apiCallBody: 'Contenu de la requête',
  apiCallKeyNeeded:
    '{{name}} a besoin de votre clé API. Orvo la garde sur cet appareil et ne l’envoie qu’à {{host}}.',
  apiCallKeyPlaceholder: 'Clé API pour {{name}}',
  apiCallGetKey: 'Obtenir une clé API',
  apiCallSaveAndRun: 'Enregistrer et exécuter',
  apiCallKeySaveFailed: 'Impossible d’enregistrer la clé API. Vérifiez-la et réessayez.',
  apiKeyInMessage: 'Votre message contient une clé API. Retirez-la pour l’envoyer.',
  actionConnect: 'Connecter {{name}}',
  actionConnectShort: 'Connecter',
  actionStatusNeedsConnect: 'Non connecté',
  actionStatusNeedsSignIn: 'Identification requise',
  actionStatusSigningIn: 'Identification…',
  actionStatusConnected: 'Connecté',
  actionSignInWaiting: 'Continuez dans votre navigateur…',
  actionSignInReopen: 'Rouvrir le navigateur',
  actionCancel: 'Annuler',
  actionChooseService: 'Choisir un service à connecter',
  actionShowMore: 'En afficher {{count}} de plus',
  actionContinueAfterConnect: '{{name}} est maintenant connecté. Continue, s’il te plaît.',
  actionStatusDraft: 'Brouillon',
  actionOpenedGmail: 'Ouvert dans Gmail',
  actionOpenedCalendar: 'Ouvert dans Google Agenda',
  actionReopen: 'Ouvrir de nouveau',
  serviceGmail: 'Gmail',
  serviceGoogleCalendar: 'Google Agenda',
  draftBody: 'Contenu',
  actionStatusNeedsApproval: 'En attente de votre accord',
  actionStatusRunning: 'En cours…',
  actionStatusDone: 'Terminé',
  actionStatusDenied: 'Refusé',
  actionStatusFailed: 'Échec',
  approvalRunIn: 'Exécuter dans {{service}}',
  cliAllowTitle: 'Laisser Orvo utiliser {{program}} ?',
  cliAllowDescription:
    'Orvo exécute {{program}} sur cet ordinateur, avec votre accès aux fichiers et aux comptes.',
  cliAllowAndRun: 'Autoriser et exécuter',
  approvalSendSlack: 'Envoyer à Slack',
  approvalChannel: 'Canal',
  approvalMessage: 'Message',
  approvalFieldTitle: 'Titre',
  approvalFieldBody: 'Contenu',
  draftOpenGmail: 'Ouvrir dans Gmail',
  draftOpenCalendar: 'Ouvrir dans Google Agenda',
  toolOutputTooLarge: 'Le résultat était trop long pour être affiché.',

  // tools of the chat, and the notes an answer came from
  chatToolSearchNotes: 'Rechercher des notes',
  chatSources: 'Sources',
  chatSourceDeleted: 'Supprimée',
  chatToolListNotes: 'Lister les notes',
  chatToolReadNote: 'Lire une note',
  chatToolFindTools: 'Trouver des outils',
  chatToolFindConnections: 'Trouver des connexions',
  chatToolFindPlugins: 'Trouver des plugins',
  chatToolComposeGmail: 'Écrire un e-mail dans Gmail',
  chatToolComposeCalendarEvent: 'Écrire un événement dans Google Agenda',
  automationCreate: 'Créer une automatisation',
  chatToolSlackListChannels: 'Lister les canaux Slack',
  chatToolSlackShareNote: 'Partager une note sur Slack',
  toolDenied: 'Vous avez refusé.',

  // failures
  responseTooLarge: 'La réponse est devenue trop longue. Demandez-en une plus courte.',
  codexModelUnavailable: 'Votre compte Codex ne peut pas utiliser ce modèle. Choisissez-en un autre.',
  loadChatFailed: 'Impossible de charger ce chat.',
  loadChatsFailed: 'Impossible de charger vos chats.',
  createChatFailed: 'Impossible de commencer un nouveau chat.',
  deleteChatFailed: 'Impossible de supprimer ce chat.',
  updateChatFailed: 'Impossible de modifier ce chat.',
  legacyChatReadonly: 'Cet ancien chat ne peut qu’être lu. Commencez-en un nouveau pour continuer.',
  wikiBuilding: 'Le wiki est en cours de construction. Réessayez quand il sera terminé.',
  wikiBusy: 'Le wiki répond encore à une autre question. Réessayez dans un instant.',
  wikiModelMissing: 'Choisissez d’abord un modèle pour le wiki.',
  workspaceChatModelUnsupported:
    'Ce modèle ne peut pas répondre dans un chat d’espace de travail. Choisissez-en un autre.',
  responseFailed: 'Aucune réponse reçue. Réessayez.',
  responseFailedNetwork: 'Aucune réponse reçue. Vérifiez votre connexion Internet et réessayez.',

  // reasoning and sending
  thoughtBriefly: 'Brève réflexion',
  thoughtFor: 'Réflexion de {{seconds}} s',
  send: 'Envoyer',
  stop: 'Arrêter',

  // opening a link of an answer
  externalLink: {
    title: 'Ouvrir ce lien ?',
    description: 'Il mène à une page en dehors d’Orvo.',
    copy: 'Copier le lien',
    open: 'Ouvrir le lien',
    close: 'Fermer',
  },

  // code, files, diagrams, and tables inside an answer
  streamdown: {
    copyCode: 'Copier le code',
    downloadFile: 'Télécharger le fichier',
    downloadImage: 'Télécharger l’image',
    imageNotAvailable: 'Image non disponible',
    diagram: 'Diagramme',
    viewFullscreen: 'Afficher en plein écran',
    exitFullscreen: 'Quitter le plein écran',
    downloadDiagram: 'Télécharger le diagramme',
    downloadDiagramAs: 'Télécharger le diagramme au format {{format}}',
    copyTable: 'Copier le tableau',
    copyTableAs: 'Copier le tableau au format {{format}}',
    downloadTable: 'Télécharger le tableau',
    downloadTableAs: 'Télécharger le tableau au format {{format}}',
  },
};
