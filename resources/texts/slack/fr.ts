/*
 * Holds the French wording for sending a note to Slack: connecting, picking a channel, adding a
 * summary, and reporting success or failure. The keys match enSlack, whose type is what this table
 * is declared against; the import is erased when the code is compiled.
 */
import type { Translation } from '../text-table.ts';
import type { enSlack } from './en.ts';

/**
 * The user is addressed with "vous" here, unlike the Spanish and Italian Slack tables. Apostrophes
 * are the typographic ’, which is why texts such as "n’a pas été connecté" can stand in single
 * quotes without escaping; a straight apostrophe would end the string early. {{team}} must stay as
 * spelled: a team called Design gives "Connecté à Slack Design".
 */
export const frSlack: Translation<typeof enSlack> = {
  shareToSlack: 'Partager sur Slack',
  dialogTitle: 'Partager sur Slack',
  connect: {
    description: 'Connectez Slack pour envoyer cette note dans un canal.',
    button: 'Connecter Slack',
    connecting: 'Continuez dans votre navigateur…',
    denied: 'Slack n’a pas été connecté, car l’accès a été refusé.',
    failed: 'Impossible de connecter Slack. Réessayez.',
  },
  connectedTo: 'Connecté à Slack {{team}}',
  disconnect: 'Déconnecter',
  channel: {
    label: 'Canal',
    loading: 'Chargement des canaux…',
    loadFailed: 'Impossible de charger les canaux.',
    empty: 'Cet espace Slack n’a aucun canal où vous pouvez écrire.',
    placeholder: 'Choisir un canal',
    privateBadge: 'privé',
  },
  summary: {
    label: 'Résumé',
    regenerate: 'Réécrire',
    generating: 'Rédaction d’un résumé…',
    placeholder: 'Ajoutez quelques mots sur la note...',

    // why there is no summary; the message can be sent all the same
    noteNotFound: 'Cette note n’est plus ici.',
    noContent: 'Il n’y a encore rien à résumer dans cette note.',
    generationFailed: 'Impossible d’écrire un résumé. Vous pouvez en écrire un vous-même.',
    extraAiOff:
      'Les résumés par IA pour les messages sont désactivés dans les réglages. Vous pouvez en écrire un vous-même.',
    quotaExceeded:
      'Vous avez atteint votre limite d’utilisation de l’IA. Vous pouvez écrire un résumé vous-même.',
  },
  cancel: 'Annuler',
  send: 'Envoyer',
  sending: 'Envoi…',
  sendSuccess: 'Envoyé à Slack',
  error: {
    notInChannel: 'Orvo n’est pas encore dans ce canal. Ajoutez-y l’app Orvo dans Slack, puis réessayez.',
    notConnected: 'Slack n’est plus connecté. Connectez-le de nouveau.',
    channelNotFound: 'Ce canal n’existe plus. Choisissez-en un autre.',
    shareFailed: 'Impossible de créer un lien vers la note. Réessayez.',
    generic: 'Impossible d’envoyer la note à Slack. Réessayez.',
  },
};
