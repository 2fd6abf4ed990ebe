/*
 * Supplies the French wording for synchronisation, from its status and the reasons it stops to
 * recovering and comparing changes the server did not take. It also holds the texts for connected
 * services, saved files and the trash of deleted notes, so a settings label missing from the
 * settings table may be found here. The object has no logic and depends on the English table for
 * its type alone. Its flat keys end up in the combined French table, where they must not repeat a
 * key of another table; only the trash texts are shielded by a group of their own.
 */
import type { Translation } from '../text-table.ts';
import type { enSync } from './en-sync.ts';

/**
 * The texts keep apart actions that differ in what is lost. Pausing personal notes leaves team
 * notes syncing, while the syncDisconnectDelete texts announce an irreversible removal from the
 * cloud that spares the copies on the device; blurring the two could lead someone to delete data
 * by mistake. For the same reason syncRetryDelete names the deletion instead of saying just
 * "Réessayer". Counts stand after a colon or between neutral words to avoid plural forms: done 3
 * and total 12 give "3 sur 12", and days 1 gives "Jours restants : 1".
 */
export const frSync: Translation<typeof enSync> = {
  // Sync: heading and line of the status
  syncHeroTitle: 'Synchroniser vos notes',
  syncHeroSyncing: 'Synchronisation…',
  syncHeroClaiming: 'Mise en place de la synchronisation…',
  syncHeroReconnecting: 'Reconnexion…',
  syncHeroStalled: 'Des modifications sont en attente',
  syncHeroPaused: 'La synchronisation est en pause',
  syncHeroBlocked: 'La synchronisation est arrêtée',
  syncHeroDeleting: 'Suppression de vos données du cloud…',
  syncHeroDeletePending: 'Vos données du cloud ne sont pas encore supprimées',
  syncUpToDate: 'Tout est synchronisé',
  syncUpToDateSubtitle: 'Vos notes sont les mêmes sur tous vos appareils.',
  syncStartDescription: 'Gardez vos notes à jour sur chaque appareil où vous êtes connecté.',
  syncClaimingDescription: 'Les notes de cet appareil sont ajoutées à votre compte.',
  syncReconnecting:
    'Vous pouvez continuer à travailler. Les modifications seront synchronisées dès que vous serez de nouveau en ligne.',
  syncDeletingDescription: 'Les notes de cet appareil restent.',
  syncDeletePendingDescription: 'La suppression a été interrompue. Réessayez pour la terminer.',
  syncSyncingUploading: 'Envoi de vos dernières modifications',
  syncSyncingDownloading: 'Réception de vos derniers fichiers',
  syncStalledUploadDescription:
    'Des modifications n’ont pas pu être envoyées. Elles sont en sécurité sur cet appareil.',
  syncStalledDownloadDescription: 'Des modifications de vos autres appareils n’ont pas pu être reçues.',
  syncPillConnected: 'Connecté',
  syncPillReconnecting: 'Reconnexion',
  syncPillStalled: 'En attente',
  syncPillPaused: 'En pause',
  syncPillBlocked: 'Arrêté',

  // Sync: why it is paused or stopped
  syncError: 'Un problème est survenu pendant la synchronisation. Réessayez.',
  syncSignInRequired: 'Connectez-vous pour synchroniser vos notes.',
  syncDifferentUser:
    'Les notes de cet appareil appartiennent à un autre compte. Connectez-vous à ce compte pour les synchroniser.',
  syncBackendMismatch: 'Les notes de cet appareil ont été synchronisées avec un autre serveur.',
  syncVersionUnsupported: 'Mettez Orvo à jour pour continuer la synchronisation.',

  // Sync: the page
  syncPageSubtitle: 'Vos notes, dossiers et fichiers sur tous vos appareils',
  syncAccount: 'Compte',
  syncNone: 'Aucun',
  syncLastSynced: 'Dernière synchronisation',
  syncLastSyncedNever: 'Jamais',
  syncPendingUploads: 'En attente d’envoi',
  syncPendingUploadsCount: '{{count}}',
  syncProgressLabel: 'Fichiers vers cet appareil',
  syncProgressUploadingNotes: 'Notes vers votre compte',
  syncProgressUploadingFiles: 'Fichiers vers votre compte',
  syncProgressCount: '{{done}} sur {{total}}',
  syncStartAction: 'Démarrer la synchronisation',
  syncRetry: 'Réessayer',
  syncRetryDelete: 'Supprimer les données du cloud',
  syncPausePersonalAction: 'Ne plus synchroniser les notes personnelles',
  syncPausePersonalDescription:
    'Les modifications des notes personnelles restent sur cet appareil. Les notes d’équipe continuent d’être synchronisées.',
  syncPersonalOffTitle: 'Les notes personnelles ne sont pas synchronisées',
  syncDisconnectDeleteTitle: 'Arrêter la synchronisation et supprimer vos données du cloud ?',
  syncDisconnectDeleteDescription:
    'Vos notes et fichiers personnels sont supprimés du cloud et restent sur cet appareil. Cette action est irréversible.',
  syncDisconnectDeleteConfirm: 'Supprimer les données du cloud',
  syncDisconnectDeleteAction: 'Arrêter la synchronisation et supprimer les données du cloud',

  // Sync: changes that the server did not take
  syncExcludedChanges: 'Modifications non synchronisées : {{count}}',
  syncExcludedChangesDescription:
    'Elles sont conservées sur cet appareil : vous pouvez les regarder et les récupérer.',
  syncReviewChanges: 'Voir les modifications',
  syncReviewChangesDescription:
    'Ces modifications ont été faites sur cet appareil, mais elles ne sont pas dans votre compte.',
  syncNoExcludedChanges: 'Toutes les modifications ont été synchronisées',
  syncOlderChanges: 'Afficher les modifications plus anciennes',
  syncReadChangesFailed: 'Impossible de charger les modifications',
  syncRetryDescription: 'Vous pouvez aussi renvoyer toutes vos notes personnelles.',
  syncRetryPersonal: 'Renvoyer les notes personnelles',
  syncRetryQueued: 'Vos notes personnelles sont renvoyées.',
  syncRetryFailed: 'Impossible de renvoyer vos notes personnelles',
  syncRecoveryDescription:
    'Récupérez une modification sous forme de nouvelle note personnelle. Vos notes existantes restent telles quelles.',
  syncRecoveryCreate: 'Récupérer dans une note',
  syncRecoveryCreated: 'Une nouvelle note contient la modification.',
  syncRecoveryFailed: 'Impossible de récupérer la modification',
  syncRecoveryNoteTitle: 'Modification récupérée',

  // Sync: comparing such a change with the note
  syncCompareText: 'Comparer avec la note',
  syncRefreshComparison: 'Comparer de nouveau',
  syncCompareTitle: 'Titre',
  syncCompareBody: 'Texte',
  syncCompareSaved: 'Modification non synchronisée',
  syncCompareCurrent: 'Actuellement dans la note',
  syncCompareSame: 'Identique',
  syncCompareDifferent: 'Différent',
  syncCompareEmpty: 'Vide',
  syncCompareNoValue: 'Pas de texte',
  syncCompareOriginalUnavailable: 'La note a été supprimée depuis.',
  syncCompareLocalDescription: 'Comparaison avec la note de cet appareil.',
  syncCompareFailed: 'Impossible de comparer la modification',

  // Account and integrations
  settingsSignedOutDescription: 'Connectez-vous pour synchroniser vos notes et utiliser l’IA dans le cloud.',
  settingsIntegrations: 'Services connectés',
  settingsIntegrationsDescription: 'Slack, Notion et les autres services à qui vous envoyez des notes',
  settingsIntegrationsManage: 'Gérer',
  localAccountDataUnsent:
    'Une partie de ce compte n’existe que sur cet appareil. Reconnectez-vous à ce compte, puis synchronisez ou supprimez d’abord ces données.',
  settingsAutomations: 'Automatisations',

  // About
  savedFiles: 'Fichiers enregistrés',
  savedFilesDescription: 'Le dossier où Orvo conserve vos enregistrements et vos fichiers',
  openFolder: 'Ouvrir le dossier',
  play: 'Jouer',

  // Deleted notes
  noteTrash: {
    title: 'Notes supprimées',
    description:
      'Les notes supprimées restent quelque temps dans la corbeille avant de disparaître pour de bon.',
    show: 'Afficher',
    hide: 'Masquer',
    empty: 'La corbeille est vide',
    deletedOn: 'Supprimée le {{date}}',
    daysLeft: 'Jours restants : {{days}}',
    restore: 'Restaurer',
    deletePermanently: 'Supprimer définitivement',
    deleteConfirmTitle: 'Supprimer définitivement cette note ?',
    deleteConfirmDescription: 'La note, ses enregistrements et ses fichiers ne pourront plus être restaurés.',
    failed: 'Cela n’a pas fonctionné. Réessayez.',
  },
};
