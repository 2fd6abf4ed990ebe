/*
 * Gives the French wording for the dialogs defined in enCoreDialogs, from account data on the
 * device to the question asked before quitting a recording. Only the type of the English object is
 * imported, so no English text comes in from here at run time. The reader is addressed formally,
 * as vous, throughout, and a new text should keep to that so that one dialog doesn't mix two
 * tones.
 */
import type { Translation } from '../text-table.ts';
import type { enCoreDialogs } from './en-dialogs.ts';

/**
 * Apostrophes inside the texts are the curved character, as in "n’a pas pu". The strings stand in
 * single quotes, so a straight apostrophe would end the string early unless it is escaped. Elision
 * depends on the next word: the name gives "d’Orvo" in updatingTitle, and another name starting
 * with a consonant would need "de". In quitWhileRecording, detail uses "sauvegarde" for saving,
 * because "enregistrement" already means the recording in that sentence. In unsavedText, where no
 * recording is mentioned, saving is "enregistrer", and the quit and signOut labels share the same
 * "sans enregistrer" ending.
 */
export const frCoreDialogs: Translation<typeof enCoreDialogs> = {
  localAccountData: {
    title: 'Données de compte sur cet appareil',
    description:
      'Les notes des comptes dont vous vous êtes déconnecté restent sur cet appareil. Vous pouvez les supprimer ici. Les notes synchronisées restent dans le cloud.',
    action: 'Supprimer de cet appareil',
    removed: 'Les données du compte ont été supprimées de cet appareil',
    failed:
      'Impossible de supprimer les données du compte. Des notes attendent peut-être encore d’être synchronisées.',
    confirm:
      'Les notes, enregistrements et fichiers du compte seront supprimés de cet appareil. Ce qui n’est pas synchronisé avec le cloud sera perdu.',
    cancel: 'Annuler',
  },
  legacyKeywordRecovery: {
    title: 'Récupérer les anciens mots-clés',
    restored: 'Les anciens mots-clés ont été récupérés',
    missing: 'Cette note n’a pas d’anciens mots-clés',
    failed: 'Impossible de récupérer les anciens mots-clés',
    detail:
      'Une version précédente d’Orvo a enregistré sur cet appareil des mots-clés pour cette note. Importez-les uniquement s’ils appartiennent à ce compte.',
    account: 'Compte',
    note: 'Note',
    device: 'Cet appareil',
    cancel: 'Annuler',
    import: 'Importer',
  },
  startupLogs: {
    title: 'Orvo n’a pas pu démarrer',
    detail:
      'Vos notes sont toujours sur cet appareil. Redémarrez Orvo et envoyez-nous les journaux si le problème persiste.',
    disclosure:
      'Les journaux nous aident à trouver la cause. Ils contiennent des données techniques et les adresses e-mail avec lesquelles vous êtes connecté.',
    close: 'Fermer',
    send: 'Envoyer les journaux',
    update: 'Mettre Orvo à jour',
    sent: 'Les journaux ont été envoyés. Merci !',
    failed: 'Impossible d’envoyer les journaux',
    failureDetail: 'Vérifiez votre connexion, puis redémarrez Orvo pour les envoyer.',
    updatingTitle: 'Mise à jour d’Orvo',
    updatingMessage: 'Installation de la mise à jour…',
    updatingDetail: 'Orvo redémarrera ensuite tout seul.',
  },
  authStorageStartup: {
    title: 'Orvo ne peut pas ouvrir votre session',
    message: 'Vos comptes sont enregistrés sur cet appareil, mais Orvo ne peut pas les déverrouiller.',
    detail: 'Déverrouillez le trousseau de votre système, puis réessayez. Vos notes ne sont pas touchées.',
    retry: 'Réessayer',
    close: 'Quitter Orvo',
  },

  // Asked before quitting while a text isn't saved
  unsavedText: {
    message: 'Une partie de votre texte n’a pas pu être enregistrée',
    detail:
      'Le disque est peut-être plein. Libérez de l’espace ou enregistrez le texte dans un fichier ailleurs.',
    saveAsFile: 'Enregistrer dans un fichier…',
    quit: 'Quitter sans enregistrer',
    signOut: 'Se déconnecter sans enregistrer',
    goBack: 'Retour',
    untitled: 'Note sans titre',
  },
  quitWhileRecording: {
    message: 'L’enregistrement est en cours',
    detail: 'Si vous quittez, Orvo arrête l’enregistrement et le sauvegarde.',
    goOn: 'Continuer l’enregistrement',
    quit: 'Arrêter et quitter',
  },
};
