/*
 * Holds the English wording of dialogs about leftover account data, earlier keywords, failed
 * starts, unsaved text and quitting during a recording. Each dialog is one nested group, and
 * enCommon spreads the groups in as top-level keys. The object also sets the shape for other
 * languages: the Spanish and French dialog tables take their type from it, so renaming a key here
 * changes what they are checked against. No text has a placeholder, so each string can be shown as
 * it stands.
 */
import type { TextTable } from '../text-table.ts';

/**
 * "as const" keeps the exact keys and literal strings in the type, and "satisfies" checks the
 * object against TextTable without widening it. Words such as title, cancel and failed may repeat
 * because each sits inside its own group. Group names have no such shelter: a later part of
 * enCommon with a localAccountData key would replace that whole group, not merge with it. Several
 * texts state behaviour, for example that quitting stops and saves the recording, or that the logs
 * hold email addresses, so the wording has to change together with that behaviour.
 */
export const enCoreDialogs = {
  // Local data of accounts that are signed out
  localAccountData: {
    title: 'Account data on this device',
    description:
      "Notes of accounts you've signed out of stay on this device. You can remove them here. Notes synced to the cloud stay in the cloud.",
    action: 'Remove from this device',
    removed: "The account's data was removed from this device",
    failed: "Couldn't remove the account's data. Notes that aren't synced yet may still be waiting.",
    confirm:
      "This removes the account's notes, recordings, and files from this device. Anything that isn't synced to the cloud is lost.",
    cancel: 'Cancel',
  },

  // Transcription keywords that an earlier version kept on the device
  legacyKeywordRecovery: {
    title: 'Bring back earlier keywords',
    restored: 'The earlier keywords are back',
    missing: 'There are no earlier keywords for this note',
    failed: "Couldn't bring back the earlier keywords",
    detail:
      'An earlier version of Orvo kept keywords for this note on this device. Import them only if they belong to this account.',
    account: 'Account',
    note: 'Note',
    device: 'This device',
    cancel: 'Cancel',
    import: 'Import',
  },

  // The dialog of a start that failed
  startupLogs: {
    title: "Orvo couldn't start",
    detail:
      'Your notes are still on this device. Start Orvo again, and send us the logs if it keeps happening.',
    disclosure:
      "The logs help us find the cause. They hold technical details and the email addresses you're signed in with.",
    close: 'Close',
    send: 'Send logs',
    update: 'Update Orvo',
    sent: 'The logs were sent. Thank you.',
    failed: "Couldn't send the logs",
    failureDetail: 'Check your internet connection, then start Orvo again to send them.',
    updatingTitle: 'Updating Orvo',
    updatingMessage: 'Installing the update…',
    updatingDetail: "Orvo will restart by itself when it's done.",
  },

  // The dialog of a start that can't open the stored sign-in
  authStorageStartup: {
    title: "Orvo can't open your sign-in",
    message: "Your accounts are stored on this device, but Orvo can't unlock them.",
    detail: "Unlock your system's password store and try again. Your notes aren't affected.",
    retry: 'Try again',
    close: 'Quit Orvo',
  },

  // Asked before quitting while a text isn't saved
  unsavedText: {
    message: "Some of your text couldn't be saved",
    detail: 'The disk may be full. Free up some space, or save the text as a file somewhere else.',
    saveAsFile: 'Save as a file…',
    quit: 'Quit without saving',
    signOut: 'Sign out without saving',
    goBack: 'Go back',
    untitled: 'Untitled note',
  },

  // Asked before quitting in the middle of a recording
  quitWhileRecording: {
    message: "You're still recording",
    detail: 'If you quit, Orvo stops the recording and saves it.',
    goOn: 'Keep recording',
    quit: 'Stop and quit',
  },
} as const satisfies TextTable;
