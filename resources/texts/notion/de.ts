/*
 * Holds the German wording for exporting a note to Notion, from connecting an account and picking
 * a parent page to the result or error, along with the headings written into the exported page.
 */
import type { Translation } from '../text-table.ts';
import type { enNotion } from './en.ts';

/**
 * Unlike the labels around them, the section texts end up in the user's Notion page, so a new
 * wording affects later exports and not pages already there. The names in double braces are
 * markers and stay in English: speaker 2 gives 'Sprecher 2'. The workspace name follows a colon
 * here, where the English sentence simply ends with it. Error keys are codes, so only their values
 * may be translated.
 */
export const deNotion: Translation<typeof enNotion> = {
  exportToNotion: 'Nach Notion exportieren',
  connect: {
    description: 'Verbinde Notion, um diese Notiz als Seite zu exportieren.',
    button: 'Notion verbinden',
    connecting: 'Im Browser fortfahren…',
    denied: 'Notion wurde nicht verbunden, weil der Zugriff verweigert wurde.',
    failed: 'Notion konnte nicht verbunden werden. Versuche es erneut.',
  },
  connectedTo: 'Mit Notion verbunden: {{workspace}}',
  disconnect: 'Trennen',
  page: {
    label: 'Unter dieser Seite ablegen',
    searchPlaceholder: 'Seiten suchen...',
    loading: 'Seiten werden geladen…',
    loadFailed: 'Deine Seiten konnten nicht geladen werden.',
    empty: 'Keine Seiten gefunden. Gib Orvo in Notion Zugriff auf eine Seite.',
    untitled: 'Ohne Titel',
  },
  contents: 'Was du exportierst',
  useTabs: 'Tabs für die Teile der Notiz verwenden',
  cancel: 'Abbrechen',
  export: 'Exportieren',
  exporting: 'Wird exportiert…',
  exportSuccess: 'Nach Notion exportiert',

  // headings inside the exported page
  section: {
    summary: 'Zusammenfassung',
    note: 'Notiz',
    transcript: 'Transkript',
    memo: 'Memo',
    slides: 'Folien',
    speaker: 'Sprecher {{number}}',
    slideFile: 'Folien',
    slideMemo: 'Notiz zu Folie {{number}}',
    slideComments: 'Kommentare zu Folie {{number}}',
  },

  // by error code
  error: {
    not_connected: 'Notion ist nicht mehr verbunden. Verbinde es erneut.',
    not_authenticated: 'Melde dich bei Orvo an, um nach Notion zu exportieren.',
    invalid_request: 'Notion hat diese Notiz nicht angenommen. Exportiere etwas weniger davon.',
    rate_limited: 'Notion ist ausgelastet. Versuche es gleich noch einmal.',
    no_content: 'In dieser Notiz gibt es noch nichts zu exportieren.',
    note_not_found: 'Diese Notiz gibt es hier nicht mehr.',
    network_error:
      'Die Notiz konnte nicht exportiert werden. Prüfe deine Internetverbindung und versuche es erneut.',
    generic: 'Die Notiz konnte nicht exportiert werden. Versuche es erneut.',
  },
};
