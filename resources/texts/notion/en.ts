import type { TextTable } from '../text-table.ts';

/** Exporting a note as a Notion page. */
export const enNotion = {
  exportToNotion: 'Export to Notion',
  connect: {
    description: 'Connect Notion to export this note as a page.',
    button: 'Connect Notion',
    connecting: 'Continue in your browser…',
    denied: "Notion wasn't connected because access was denied.",
    failed: "Couldn't connect Notion. Try again.",
  },
  connectedTo: 'Connected to Notion {{workspace}}',
  disconnect: 'Disconnect',
  page: {
    label: 'Export under this page',
    searchPlaceholder: 'Search pages...',
    loading: 'Loading pages…',
    loadFailed: "Couldn't load your pages.",
    empty: 'No pages found. Give Orvo access to a page in Notion.',
    untitled: 'Untitled',
  },
  contents: 'What to export',
  useTabs: 'Use tabs for the parts of the note',
  cancel: 'Cancel',
  export: 'Export',
  exporting: 'Exporting…',
  exportSuccess: 'Exported to Notion',

  // headings inside the exported page
  section: {
    summary: 'Summary',
    note: 'Note',
    transcript: 'Transcript',
    memo: 'Memo',
    slides: 'Slides',
    speaker: 'Speaker {{number}}',
    slideFile: 'Slides',
    slideMemo: 'Memo for slide {{number}}',
    slideComments: 'Comments on slide {{number}}',
  },

  // by error code
  error: {
    not_connected: 'Notion is no longer connected. Connect it again.',
    not_authenticated: 'Sign in to Orvo to export to Notion.',
    invalid_request: "Notion didn't accept this note. Try exporting less of it.",
    rate_limited: 'Notion is busy. Try again in a moment.',
    no_content: 'This note has nothing to export yet.',
    note_not_found: 'This note is no longer here.',
    network_error: "Couldn't export the note. Check your internet connection and try again.",
    generic: "Couldn't export the note. Try again.",
  },
} as const satisfies TextTable;
