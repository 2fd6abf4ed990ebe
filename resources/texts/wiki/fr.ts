/*
 * Supplies the French wording for the wiki screens, grouped in the same order as the English table
 * so that the two can be compared side by side. Nothing is computed here: the object is exported
 * as it stands, and the type-only imports leave no dependency on the English module at run time.
 * Its type is derived from the English table, so the keys are decided there, and a key renamed
 * there has to be renamed here too. Nested groups such as effort and failureReason keep their
 * inner keys in English as well, because only the values are meant to be read by people.
 */
import type { Translation } from '../text-table.ts';
import type { enWiki } from './en.ts';

/**
 * The interface addresses the reader as vous, but lintRequest and archiveRequest use the tu form
 * ("Cherche", "mets-le", "Enregistre") because they are worded as orders to the assistant. Slots
 * are matched by name, so they can stand where French needs them: 3 processed out of 12 gives "3
 * notes sur 12". Apostrophes are the curved ’, which lets the strings sit in single quotes; a
 * straight one would end the string unless escaped. In usageLimit, "son renouvellement" refers
 * back to the limit named in title, so action makes sense only when read after it. Wiki is
 * masculine here, as in "tout le wiki".
 */
export const frWiki: Translation<typeof enWiki> = {
  // start, and whether Codex is ready
  createWiki: 'Créer votre wiki',
  emptyDescription: 'Codex lit vos notes et en fait un wiki facile à parcourir et à interroger.',
  codexUnavailable: 'Codex n’est pas installé',
  installCodex: 'Installez Codex sur cet ordinateur, puis vérifiez de nouveau.',
  loginRequired: 'Se connecter à Codex',
  loginInstructions: 'Exécutez codex login dans un terminal et choisissez ChatGPT, puis vérifiez de nouveau.',
  codexDisabled: 'Codex est désactivé',
  openCodexSettings: 'Ouvrir les réglages de Codex',
  codexReady: 'Codex est prêt',
  refresh: 'Vérifier de nouveau',

  // building the wiki, and deleting it
  start: 'Commencer la construction',
  stop: 'Arrêter',
  resume: 'Continuer',
  purge: 'Supprimer le wiki',
  purgeConfirmTitle: 'Supprimer tout le wiki ?',
  purgeConfirmDescription:
    'Tous ses articles seront supprimés. Vos notes restent telles quelles. Cette action est irréversible.',
  purgeConfirmDescriptionActive:
    'La construction s’arrête et tous ses articles seront supprimés. Vos notes restent telles quelles. Cette action est irréversible.',
  purgeConfirmAction: 'Supprimer le wiki',
  purgeCancel: 'Annuler',
  purgeWorking: 'Suppression…',
  purgeFailed: 'Impossible de supprimer le wiki. Réessayez.',
  processing: 'Continuer la construction',

  // model and reasoning effort
  model: 'Modèle',
  modelPlaceholder: 'Choisir un modèle',
  modelUnavailable: '{{model}} n’est plus disponible. Choisissez un autre modèle.',
  chooseModelAgain: 'Choisissez de nouveau un modèle',
  effortLabel: 'Effort de réflexion',
  effortDefault: 'Par défaut',
  fastMode: 'Mode rapide',
  fastModeDescription: 'Construction plus rapide, mais votre limite Codex est atteinte plus tôt',
  effort: {
    none: 'Aucun',
    minimal: 'Minimal',
    low: 'Faible',
    medium: 'Moyen',
    high: 'Élevé',
    xhigh: 'Très élevé',
    max: 'Maximal',
    ultra: 'Ultra',
  },
  accountWarning: 'La construction du wiki compte dans la limite de votre abonnement ChatGPT.',

  // progress and failures
  activityEmptyTitle: 'Rien ne se passe pour l’instant',
  activityEmptyDescription: 'Une fois la construction commencée, vous pourrez voir Codex travailler ici.',
  keepOpen: 'Gardez Orvo ouvert jusqu’à ce que le wiki soit terminé.',
  processed: '{{processed}} notes sur {{total}}',
  failedNotes: 'Notes qui n’ont pas pu être ajoutées : {{count}}',
  failureShowNotes: 'Afficher les notes ({{count}})',
  failureMoreNotes: 'et {{count}} de plus',
  failureReason: {
    usageLimit: {
      title: 'Vous avez atteint votre limite Codex.',
      action: 'Continuez après son renouvellement.',
      actionWhenDone: 'Relancez la construction après son renouvellement.',
    },
    signIn: {
      title: 'Codex est déconnecté.',
      action: 'Reconnectez-vous, puis continuez.',
      actionWhenDone: 'Reconnectez-vous, puis relancez la construction.',
    },
    noModel: {
      title: 'Aucun modèle n’est choisi.',
      action: 'Choisissez un modèle, puis continuez.',
      actionWhenDone: 'Choisissez un modèle, puis relancez la construction.',
    },
    network: {
      title: 'Votre connexion Internet a été interrompue.',
      action: 'Vérifiez votre connexion, puis continuez.',
      actionWhenDone: 'Vérifiez votre connexion, puis relancez la construction.',
    },
    diskFull: {
      title: 'Votre disque est plein.',
      action: 'Libérez de l’espace, puis continuez.',
      actionWhenDone: 'Libérez de l’espace, puis relancez la construction.',
    },
  },
  eta: 'Encore environ {{time}}',
  agentActivity: 'Activité de Codex',

  // articles
  articles: 'Articles',
  selectFile: 'Choisir un article',
  loadingWiki: 'Chargement du wiki…',
  saved: 'Enregistré',
  saveFailed: 'Échec de l’enregistrement',
  saving: 'Enregistrement…',
  unsavedConflict: 'Cet article a été modifié pendant que vous y travailliez.',
  keepMine: 'Garder ma version',
  reload: 'Charger la nouvelle version',

  // tree, questions, and upkeep
  noFiles: 'Pas encore d’articles',
  askWiki: 'Interroger le wiki',
  askDescription: 'Orvo cherche la réponse dans votre wiki.',
  askPlaceholder: 'Interroger le wiki...',
  askWorking: 'Recherche dans le wiki…',
  askEmptyWiki: 'Créez d’abord votre wiki, puis demandez-lui ce que vous voulez.',
  askError: 'Aucune réponse reçue. Réessayez.',
  lint: 'Mettre le wiki en ordre',
  lintRequest:
    'Cherche dans le wiki les liens morts, les contradictions et les articles en double, et mets-le en ordre.',
  archive: 'Enregistrer dans le wiki',
  archiveRequest: 'Enregistre cette réponse dans le wiki.',
  updatingWiki: 'Mise à jour du wiki…',
  wikiJustUpdated: 'Le wiki vient d’être mis à jour',
  readingArticle: 'Ouverture : {{title}}…',
  noSuchFile: 'Cet article n’existe pas.',
  readFailed: 'Impossible d’ouvrir cet article.',
  lintWorking: 'Mise en ordre…',
  lintComplete: 'Wiki mis en ordre',
  lintFailed: 'Impossible de mettre le wiki en ordre',
  archiveWorking: 'Enregistrement dans le wiki…',
  suggestTopics: 'Quels sujets mon wiki couvre-t-il ?',
  suggestRecap: 'Quoi de neuf dans mon wiki cette semaine ?',
};
