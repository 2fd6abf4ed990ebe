/*
 * Holds the German wording for sharing notes and folders by link and for managing what is already
 * shared. The texts follow the course of a share: moving a device-only item to the account,
 * preparing the note, creating or updating its link, and reporting what went wrong. Because the
 * imports are type-only, the English table serves as a compile-time pattern and isn't loaded from
 * here. The type is the same one that `LanguageTexts` asks for under `share`.
 */
import type { Translation } from '../text-table.ts';
import type { enShare } from './en.ts';

/**
 * Names in double braces must match `enShare` exactly, while their place in the sentence is free.
 * Keys ending in `_one` and `_other` are the singular and plural of one text, and in German the
 * verb changes along with the noun: "1 Notiz konnte nicht mit hinein", but "3 Notizen konnten
 * nicht mit hinein". The three upload errors describe a partial success, so they must keep saying
 * that the note is shared; otherwise the user may think that no link exists. The user is addressed
 * as "du" throughout.
 */
export const deShare: Translation<typeof enShare> = {
  // what is only on this device moves to an account before it is shared
  deviceShareTitle: 'Erst in dein Konto verschieben?',
  deviceShareDescription: 'Es liegt nur auf diesem Gerät. In deinem Konto kannst du es dann teilen.',
  copy: 'Link kopieren',
  copySuccess: 'Link kopiert',

  // everything the user shares
  myShares: {
    loading: 'Geteiltes wird geladen',
    title: 'Geteilte Notizen',
    subtitle: 'Notizen und Ordner, die du per Link teilst',
    emptyTitle: 'Noch nichts geteilt',
    emptyDescription: 'Hier erscheinen Notizen und Ordner, die du teilst.',
    noteCount_one: '{{count}} Notiz',
    noteCount_other: '{{count}} Notizen',
    loadError: 'Geteiltes konnte nicht geladen werden',
    openFailed: 'Der Link konnte nicht geöffnet werden',
    visibilityChanged: 'Sichtbarkeit geändert',
    visibilityUpdateFailed: 'Die Sichtbarkeit konnte nicht geändert werden',
    moreActions: 'Mehr',
    copyLink: 'Link kopieren',
    copied: 'Link kopiert',
    copyFailed: 'Der Link konnte nicht kopiert werden',
    visibility: 'Sichtbarkeit',
    unlisted: 'Alle mit dem Link',
    public: 'Öffentlich',
    private: 'Nur du',
    publicDescription: 'Alle können es finden, auch ohne den Link',
    cancel: 'Abbrechen',
    apply: 'Übernehmen',
  },

  // the dialogs that share a note or a folder
  dialog: {
    shareNote: 'Notiz teilen',
    shareFolder: 'Ordner teilen',
    loading: 'Notiz wird vorbereitet…',
    noteMissing: 'Diese Notiz gibt es hier nicht mehr.',
    nothingToShare: 'In dieser Notiz gibt es noch nichts zu teilen.',
    contents: 'Was du teilst',
    create: 'Link erstellen',
    creating: 'Link wird erstellt…',
    update: 'Aktualisieren',
    updating: 'Wird aktualisiert…',
    upToDate: 'Der Link zeigt die neueste Fassung.',
    outOfDate: 'Die Notiz hat sich geändert, seit du sie geteilt hast.',
    stopSharing: 'Nicht mehr teilen',
    stopSharingTitle: 'Diesen Ordner nicht mehr teilen?',
    stopSharingDescription: 'Sein Link und die Links zu seinen Notizen funktionieren dann nicht mehr.',
    folderProgress: '{{processed}} von {{total}} Notizen',
  },

  // parts of a note, by the codes that a share stores
  component: {
    transcript: 'Transkript',
    summary: 'Zusammenfassung',
    slides: 'Folien',
    meeting_notes: 'Notiz',
    memo: 'Memo',
    audio: 'Aufnahme',
    slideAnnotations: 'Notizen und Kommentare zu Folien',
  },
  errorCollectingData: 'Die Notiz konnte nicht geladen werden. Versuche es erneut.',
  errorCreatingShare: 'Der Link konnte nicht erstellt werden. Versuche es erneut.',
  errorUpdatingShare: 'Der Link konnte nicht aktualisiert werden. Versuche es erneut.',
  errorSlidesUpload: 'Die Notiz ist geteilt, aber ihre Folien konnten nicht hochgeladen werden.',
  errorAudioUpload: 'Die Notiz ist geteilt, aber ihre Aufnahme konnte nicht hochgeladen werden.',
  errorImagesUpload: 'Die Notiz ist geteilt, aber ihre Bilder konnten nicht hochgeladen werden.',
  folderSharePartialFail_one: 'Der Ordner ist geteilt, aber {{count}} Notiz konnte nicht mit hinein.',
  folderSharePartialFail_other: 'Der Ordner ist geteilt, aber {{count}} Notizen konnten nicht mit hinein.',

  // why a folder couldn't be shared, by error code
  folderError: {
    not_authenticated: 'Melde dich an, um diesen Ordner zu teilen.',
    folder_not_found: 'Diesen Ordner gibt es hier nicht mehr.',
    no_data_to_share: 'In diesem Ordner gibt es noch nichts zu teilen.',
    network_error:
      'Der Ordner konnte nicht geteilt werden. Prüfe deine Internetverbindung und versuche es erneut.',
  },
};
