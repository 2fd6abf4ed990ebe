/*
 * Holds the English wording for the note dialog and the desktop download offer, and gives the
 * translations their shape.
 */
import type { TextTable } from '../text-table.ts';

/**
 * "as const" keeps the literal types, while "satisfies" checks the table without widening it to
 * TextTable. Renaming a key here changes the type that the translations are written against.
 */
export const enModal = {
  titleDefault: 'New note',
  locationLabel: 'Location',
  rootOption: 'Root (Top Level)',
  dateLabel: 'Date',
  changeDateTitle: 'Change Date',
  // The web build's offer of the desktop app
  webAppTitle: 'Download the Orvo app',
  webAppBody: 'Reading notes, recording and editing happen in the Orvo app.',
  webAppDownload: 'Get the app',
  webDownloadStartedTitle: 'Your download has started',
  webDownloadRetryPrompt: 'Download didn’t start?',
  webDownloadRetry: 'Try again',
  webDownloadMore: 'Other devices',
  webOfferContinue: 'Continue on the web',
  webDownloadMac: 'Download for macOS',
  webDownloadWindows: 'Download for Windows',
  webRequirementMac: 'Requires macOS 14.4+',
  webRequirementWindows: 'Intel 11th gen+ recommended, AMD in beta',
} as const satisfies TextTable;
