/*
 * Holds the French wording for sharing notes and folders by link, from the question about moving
 * an item to the account up to the messages for a failed share. Buttons come in pairs with a
 * progress text, such as `create` with `creating` and `update` with `updating`, and `upToDate` and
 * `outOfDate` tell whether the link still matches the note. The English table is the pattern for
 * the keys and is imported as a type, so it isn't loaded from here.
 */
import type { Translation } from '../text-table.ts';
import type { enShare } from './en.ts';

/**
 * The order of placeholders may differ from English as long as their names stay the same: with
 * `processed` 3 and `total` 12, `folderProgress` reads "3 notes sur 12". In the plural the verb
 * and the participle change as well, from "1 note n’a pas pu y être incluse" to "3 notes n’ont pas
 * pu y être incluses". Apostrophes are the typographic ’, which can stand inside single quotes
 * without escaping; a straight one would end the string. The user is addressed as "vous".
 */
export const frShare: Translation<typeof enShare> = {
  // what is only on this device moves to an account before it is shared
  deviceShareTitle: 'Le déplacer d’abord dans votre compte ?',
  deviceShareDescription:
    'Cela n’existe que sur cet appareil. Une fois dans votre compte, vous pourrez le partager.',
  copy: 'Copier le lien',
  copySuccess: 'Lien copié',

  // everything the user shares
  myShares: {
    loading: 'Chargement de vos partages',
    title: 'Notes partagées',
    subtitle: 'Les notes et dossiers que vous partagez par lien',
    emptyTitle: 'Rien de partagé pour l’instant',
    emptyDescription: 'Les notes et dossiers que vous partagez apparaissent ici.',
    noteCount_one: '{{count}} note',
    noteCount_other: '{{count}} notes',
    loadError: 'Impossible de charger vos partages',
    openFailed: 'Impossible d’ouvrir le lien',
    visibilityChanged: 'Visibilité modifiée',
    visibilityUpdateFailed: 'Impossible de modifier la visibilité',
    moreActions: 'Plus',
    copyLink: 'Copier le lien',
    copied: 'Lien copié',
    copyFailed: 'Impossible de copier le lien',
    visibility: 'Visibilité',
    unlisted: 'Toute personne ayant le lien',
    public: 'Public',
    private: 'Vous seul',
    publicDescription: 'Tout le monde peut le trouver, même sans le lien',
    cancel: 'Annuler',
    apply: 'Appliquer',
  },

  // the dialogs that share a note or a folder
  dialog: {
    shareNote: 'Partager la note',
    shareFolder: 'Partager le dossier',
    loading: 'Préparation de la note…',
    noteMissing: 'Cette note n’est plus ici.',
    nothingToShare: 'Cette note n’a encore rien à partager.',
    contents: 'Ce que vous partagez',
    create: 'Créer un lien',
    creating: 'Création du lien…',
    update: 'Mettre à jour',
    updating: 'Mise à jour…',
    upToDate: 'Le lien montre la dernière version.',
    outOfDate: 'La note a changé depuis que vous l’avez partagée.',
    stopSharing: 'Ne plus partager',
    stopSharingTitle: 'Ne plus partager ce dossier ?',
    stopSharingDescription: 'Son lien et les liens de ses notes ne fonctionneront plus.',
    folderProgress: '{{processed}} notes sur {{total}}',
  },

  // parts of a note, by the codes that a share stores
  component: {
    transcript: 'Transcription',
    summary: 'Résumé',
    slides: 'Diapositives',
    meeting_notes: 'Note',
    memo: 'Mémo',
    audio: 'Enregistrement',
    slideAnnotations: 'Mémos et commentaires des diapositives',
  },
  errorCollectingData: 'Impossible de charger la note. Réessayez.',
  errorCreatingShare: 'Impossible de créer le lien. Réessayez.',
  errorUpdatingShare: 'Impossible de mettre le lien à jour. Réessayez.',
  errorSlidesUpload: 'La note est partagée, mais ses diapositives n’ont pas pu être envoyées.',
  errorAudioUpload: 'La note est partagée, mais son enregistrement n’a pas pu être envoyé.',
  errorImagesUpload: 'La note est partagée, mais ses images n’ont pas pu être envoyées.',
  folderSharePartialFail_one: 'Le dossier est partagé, mais {{count}} note n’a pas pu y être incluse.',
  folderSharePartialFail_other: 'Le dossier est partagé, mais {{count}} notes n’ont pas pu y être incluses.',

  // why a folder couldn't be shared, by error code
  folderError: {
    not_authenticated: 'Connectez-vous pour partager ce dossier.',
    folder_not_found: 'Ce dossier n’est plus ici.',
    no_data_to_share: 'Ce dossier n’a encore rien à partager.',
    network_error: 'Impossible de partager le dossier. Vérifiez votre connexion Internet et réessayez.',
  },
};
