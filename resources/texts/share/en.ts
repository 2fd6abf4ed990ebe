import type { TextTable } from '../text-table.ts';

/** Sharing notes and folders by link, and the list of what the user shares. */
export const enShare = {
  // what is only on this device moves to an account before it is shared
  deviceShareTitle: 'Move it to your account first?',
  deviceShareDescription: "It's only on this device. Once it's in your account, you can share it from there.",
  copy: 'Copy link',
  copySuccess: 'Link copied',

  // everything the user shares
  myShares: {
    loading: 'Loading what you share',
    title: 'Shared notes',
    subtitle: 'Notes and folders that you share by link',
    emptyTitle: 'Nothing shared yet',
    emptyDescription: 'Notes and folders that you share appear here.',
    noteCount_one: '{{count}} note',
    noteCount_other: '{{count}} notes',
    loadError: "Couldn't load what you share",
    openFailed: "Couldn't open the link",
    visibilityChanged: 'Visibility changed',
    visibilityUpdateFailed: "Couldn't change the visibility",
    moreActions: 'More',
    copyLink: 'Copy link',
    copied: 'Link copied',
    copyFailed: "Couldn't copy the link",
    visibility: 'Visibility',
    unlisted: 'Anyone with the link',
    public: 'Public',
    private: 'Only you',
    publicDescription: 'Anyone can find it, even without the link',
    cancel: 'Cancel',
    apply: 'Apply',
  },

  // the dialogs that share a note or a folder
  dialog: {
    shareNote: 'Share note',
    shareFolder: 'Share folder',
    loading: 'Getting the note ready…',
    noteMissing: 'This note is no longer here.',
    nothingToShare: 'This note has nothing to share yet.',
    contents: 'What to share',
    create: 'Create link',
    creating: 'Creating the link…',
    update: 'Update',
    updating: 'Updating…',
    upToDate: 'The link shows the latest version.',
    outOfDate: 'The note has changed since you shared it.',
    stopSharing: 'Stop sharing',
    stopSharingTitle: 'Stop sharing this folder?',
    stopSharingDescription: 'Its link and the links to its notes will no longer work.',
    folderProgress: '{{processed}} of {{total}} notes',
  },

  // parts of a note, by the codes that a share stores
  component: {
    transcript: 'Transcript',
    summary: 'Summary',
    slides: 'Slides',
    meeting_notes: 'Note',
    memo: 'Memo',
    audio: 'Recording',
    slideAnnotations: 'Slide memos and comments',
  },
  errorCollectingData: "Couldn't load the note. Try again.",
  errorCreatingShare: "Couldn't create the link. Try again.",
  errorUpdatingShare: "Couldn't update the link. Try again.",
  errorSlidesUpload: "The note is shared, but its slides couldn't be uploaded.",
  errorAudioUpload: "The note is shared, but its recording couldn't be uploaded.",
  errorImagesUpload: "The note is shared, but its images couldn't be uploaded.",
  folderSharePartialFail_one: "The folder is shared, but {{count}} note couldn't be included.",
  folderSharePartialFail_other: "The folder is shared, but {{count}} notes couldn't be included.",

  // why a folder couldn't be shared, by error code
  folderError: {
    not_authenticated: 'Sign in to share this folder.',
    folder_not_found: 'This folder is no longer here.',
    no_data_to_share: 'This folder has nothing to share yet.',
    network_error: "Couldn't share the folder. Check your internet connection and try again.",
  },
} as const satisfies TextTable;
